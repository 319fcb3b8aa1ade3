import { nativePlugin } from './native-bridge';
import { pause } from './pause';
import { bytesOfBase64 } from './text/base64';

/** Letters decoded at a time; four of them make three bytes. */
const PIECE = 2 ** 18;

/** Some megabytes. Decoded in one go they would hold up the page that has just appeared. */
async function decodeFont(base64: string): Promise<Blob> {
  // Phones may break the text into lines.
  const letters = base64.replace(/\s+/g, '');
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  for (let at = 0; at < letters.length; at += PIECE) {
    pieces.push(bytesOfBase64(letters.slice(at, at + PIECE)));
    await pause(0);
  }
  return new Blob(pieces, { type: 'font/ttf' });
}

/** An object URL of a font that came with the shell. */
export async function readPackagedFont(name: string): Promise<string> {
  const answer = await nativePlugin('LumoraStatusBar', 'readBundledFont')?.readBundledFont({ name });
  if (!answer?.b64) throw new Error('The shell has no font to give');
  return URL.createObjectURL(await decodeFont(answer.b64));
}
