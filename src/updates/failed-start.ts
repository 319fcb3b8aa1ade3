/** Runs in the page's head, so it holds even when every other script of an update is broken. */
import { removeStored, writeText } from '../kernel/storage/storage';
import { ENTRY_META_KEY } from '../kernel/storage/stored-keys';
import { isRunningFromOtaDir, PACKAGE_ENTRY } from './places';
import { FAILED_START_KEY, NEED_RELOAD_KEY } from './records';
import { FIRST_PAGE_KEY } from './start-count';

/** Opens the package's page, which undoes the update. */
export function undoUpdate(): void {
  // Who leaves that page before it is through finds the same copy, and its count.
  for (const key of [ENTRY_META_KEY, NEED_RELOAD_KEY, FIRST_PAGE_KEY]) removeStored(key, 'session');
  writeText(FAILED_START_KEY, '1', 'session');
  location.replace(`/${PACKAGE_ENTRY}`);
}

/** False on a page that no update has brought. */
export function leaveBrokenCopy(): boolean {
  if (!isRunningFromOtaDir()) return false;
  undoUpdate();
  return true;
}
