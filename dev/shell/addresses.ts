import { AUDIO_HOST } from '../server/audio-host';

/** An address as it can really be fetched from here: the host of sounds is the server of the page itself. */
export function standIn(url: string): string {
  return url.startsWith(`${AUDIO_HOST}/`) ? url.slice(AUDIO_HOST.length) : url;
}
