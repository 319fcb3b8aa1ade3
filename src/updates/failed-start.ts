/** Runs in the page's head, so it holds even when every other script of an update is broken. */
import { removeStored, writeText } from '../kernel/storage/storage';
import { ENTRY_META_KEY } from '../kernel/storage/stored-keys';
import { isRunningFromOtaDir, PACKAGE_ENTRY } from './places';
import { FAILED_START_KEY, NEED_RELOAD_KEY } from './records';

/** Opens the package's page, which undoes the update. */
export function undoUpdate(): void {
  for (const key of [ENTRY_META_KEY, NEED_RELOAD_KEY]) removeStored(key, 'session');
  writeText(FAILED_START_KEY, '1', 'session');
  location.replace(`/${PACKAGE_ENTRY}`);
}

/** False on a page that no update has brought. */
export function leaveBrokenCopy(): boolean {
  if (!isRunningFromOtaDir()) return false;
  undoUpdate();
  return true;
}
