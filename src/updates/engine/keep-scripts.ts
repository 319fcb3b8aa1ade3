/** A promotion replaces the folder under a page that runs from it. That page must not load scripts of the new copy. */
import { isRunningFromOtaDir } from '../places';
import { CURRENT_DIR, filesIn, hasPage, readBytes } from './folders';

/** Fails to load, which is better than loading the wrong edition. */
const UNREADABLE = '';

async function inMemory(file: string): Promise<string> {
  const bytes = await readBytes(file).catch(() => null);
  return bytes ? URL.createObjectURL(new Blob([bytes], { type: 'text/javascript' })) : UNREADABLE;
}

/** Only before the first promotion does the folder hold this page's edition. */
export async function keepOwnScripts(): Promise<void> {
  if (window.__lmrKeptScripts || !isRunningFromOtaDir() || !(await hasPage(CURRENT_DIR))) return;
  const pathOf = (address: string) => new URL(address, location.href).pathname;
  const loaded = [...document.scripts].map(({ src }) => pathOf(src));
  const kept = new Map<string, string>();
  for (const file of await filesIn(CURRENT_DIR)) {
    const path = pathOf(file.slice(CURRENT_DIR.length + 1));
    if (path.endsWith('.js') && !loaded.includes(path)) kept.set(path, await inMemory(file));
  }
  window.__lmrKeptScripts = kept;
}
