/** Whether this start comes to something. If it doesn't, the update is undone. */
import { onNative } from '../../kernel/native-bridge';
import { readText, removeStored } from '../../kernel/storage/storage';
import { leaveBrokenCopy } from '../../updates/failed-start';
import { FIRST_PAGE_KEY, forgetStarts } from '../../updates/start-count';

/** By then the late scripts have run too, and the page has asked for its next update. */
const PROVEN_MS = 15_000;

function hasStarted(): boolean {
  const hasShell = window.LumoraNativeApp && window.LmrInShell && window.LmrNativeOta;
  return Boolean(hasShell && window.LmrContentApp && window.LmrHomeShell?.hasStarted);
}

/** Who leaves the app in the middle of its start has not met a broken one. */
function forgetWhenLeft(): void {
  const check = () => document.hidden && void forgetStarts();
  document.addEventListener('visibilitychange', check);
  // Told first: who swipes the app away at once may end it before the page is hidden.
  onNative('Lifecycle', 'pause', forgetStarts);
  addEventListener('pagehide', () => {
    document.removeEventListener('visibilitychange', check);
    removeStored(FIRST_PAGE_KEY, 'session');
  });
  check();
}

export function watchStart(): void {
  // By now all scripts have run, however slow the phone, and the last of them has built the home page.
  addEventListener('load', () => {
    if (hasStarted()) setTimeout(forgetStarts, PROVEN_MS);
    else leaveBrokenCopy();
  });
  // A page that loads itself anew, again and again, is left by the user too in the end.
  if (readText(FIRST_PAGE_KEY, '', 'session')) forgetWhenLeft();
}
