/*
 * Reads an archive whole into memory, telling the progress at each piece, and then serves it as
 * base64 slices. `readChunk` needs a finished `download` of the same id; a second download of that
 * id replaces the first.
 */
import { base64Of } from '../../../src/kernel/text/base64';
import { standIn } from '../addresses';
import type { MakePlugin } from '../context';

/** Fetches a theme's archive outside the web view, and hands it over in pieces. */
export const skinZip: MakePlugin<'LmrSkinZip'> = ({ natives, tell }) => {
  const fetched = new Map<string, Blob>();
  return {
    async download({ url, id }) {
      const answer = await natives.fetch(standIn(url));
      // A missing header gives null and so a total of 0.
      const total = Number(answer.headers.get('Content-Length'));
      const pieces: Uint8Array<ArrayBuffer>[] = [];
      const reader = answer.body!.getReader();
      let loaded = 0;
      for (let piece = await reader.read(); piece.value; piece = await reader.read()) {
        pieces.push(piece.value);
        loaded += piece.value.length;
        tell('LmrSkinZip', 'progress', { id, loaded, total });
      }
      fetched.set(id, new Blob(pieces));
      return { http: answer.status, len: loaded };
    },
    async readChunk({ id, offset, max }) {
      const file = fetched.get(id);
      if (!file) throw new Error('no-pack');
      const piece = file.slice(offset, offset + max);
      // For a file of 10 bytes read with `max` 4, offsets 0 and 4 give 4 bytes each, and offset 8
      // gives 2 with `eof` 1.
      return { n: piece.size, b64: await base64Of(piece), eof: offset + max >= file.size ? 1 : 0 };
    },
  };
};
