/*
 * Carries out the bridge's file calls on the data folder, converting between text, base64 and
 * blobs on the way. Downloads go through the phone's own fetch and are stored whole.
 */
import { base64Of } from '../../../src/kernel/text/base64';
import { standIn } from '../addresses';
import type { MakePlugin } from '../context';
import {
  fromBase64,
  isFolder,
  listFolder,
  makeFolder,
  movePath,
  readFile,
  removePath,
  toUri,
  writeFile,
} from '../data-folder';

export const files: MakePlugin<'Files'> = ({ natives }) => ({
  readText: async ({ path }) => ({ data: await (await readFile(path)).text() }),
  readBase64: async ({ path }) => ({ data: await base64Of(await readFile(path)) }),
  // The presence of the `text` field decides, whatever it holds; without it the content is taken
  // as base64.
  async write(file) {
    await writeFile(file.path, 'text' in file ? file.text : fromBase64(file.base64));
    return { uri: toUri(file.path) };
  },
  makeFolder: ({ path }) => makeFolder(path),
  remove: ({ path }) => removePath(path),
  list: async ({ path }) => ({ entries: await listFolder(path) }),
  copy: async ({ from, to }) => writeFile(to, await readFile(from)),
  rename: ({ from, to }) => movePath(from, to),
  // Whatever isn't a folder is read as a file to learn its size, so a missing path ends in the
  // error of that reading.
  async stat({ path }) {
    if (await isFolder(path)) return { size: 0, type: 'folder' };
    return { size: (await readFile(path)).size, type: 'file' };
  },
  uri: async ({ path }) => ({ uri: toUri(path) }),
  async download({ url, path, headers }) {
    const answer = await natives.fetch(standIn(url), { headers });
    // fetch resolves for an HTTP error too; without this check the body of a 404 would be saved as
    // the file.
    if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
    const content = await answer.blob();
    await writeFile(path, content);
    return { path, size: content.size };
  },
});
