/** The host under which the server signs audio for the app. Here it is the server of the page itself. */
const STAND_IN_HOST = 'https://audio.lumora.invalid';

/** An address as it can really be fetched from here. */
export function standIn(url: string): string {
  return url.startsWith(`${STAND_IN_HOST}/`) ? url.slice(STAND_IN_HOST.length) : url;
}
