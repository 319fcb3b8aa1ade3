import { nativePlugin } from '../kernel/native-bridge';
import { bytesOfBase64 } from '../kernel/text/base64';
import type { WorkId } from '../kernel/work';

const HEAD_BYTES = 64;

/** In the shell the page can't read what lies on other hosts, but the phone can bring it. */
async function bytesAt(url: string, path: string): Promise<Uint8Array> {
  const files = nativePlugin('Files', 'download');
  if (!files) return new Uint8Array(await (await fetch(url)).arrayBuffer());
  try {
    await files.download({ url, path });
    return bytesOfBase64((await files.readBase64!({ path })).data);
  } finally {
    files.remove?.({ path }).catch(() => {});
  }
}

async function soundOf(id: WorkId, take_id: number): Promise<Uint8Array> {
  const url = await window.LumoraAudioAccess!.resolveFollowReadUrl({ id, take_id });
  const bytes = await bytesAt(url, `lumora-take-${take_id}`);
  // A server that has lost its sounds may send the same words for each. Only a sound begins with zeros among its bytes.
  if (!bytes.subarray(0, HEAD_BYTES).includes(0)) throw new Error('no-sound');
  return bytes;
}

/** Whether two of the user's recordings of a work are one that was sent twice. Nobody reads twice alike to the last bit. */
export async function isSameSound(workId: WorkId, one: number, other: number): Promise<boolean> {
  const [first, second] = await Promise.all([soundOf(workId, one), soundOf(workId, other)]);
  return first.length === second.length && first.every((byte, at) => byte === second[at]);
}
