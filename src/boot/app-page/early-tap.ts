/** The bars are on the screen before the scripts have bound them. */

import { onceAppStarted } from '../../kernel/once-app-started';
import { createLatest } from '../../kernel/request/latest';

/** The last list binds these. */
const BARS = ':is(#bottom-nav, #home-category-nav) button';
/** Bound once the page is parsed. */
const TOP_BAR = '#lmr-header :is(a, button)';

/** Runs when all that waits for the parsed page has run. */
const onceParsed = (run: () => void) => addEventListener('DOMContentLoaded', run, { once: true });

/** Makes a tap that came too early again; of several the last one. */
export function keepEarlyTap(): void {
  const taps = createLatest();
  const keep = (event: MouseEvent) => {
    const control = (event.target as Element).closest<HTMLElement>('a, button, input');
    if (!control || !event.isTrusted) return;
    // Also one that answers by itself, as the search box does: who has gone on means the tap before it no more.
    const isLast = taps.begin();
    // Each waits for itself, so that it keeps its turn with a tap on the first slide.
    const again = () => isLast() && control.click();
    if (control.matches(TOP_BAR)) {
      // The logo's link would leave an entry in the history.
      event.preventDefault();
      onceParsed(again);
    } else if (control.matches(BARS) && !window.LmrContentApp) onceAppStarted(again);
  };
  document.addEventListener('click', keep, true);
  onceParsed(() => document.removeEventListener('click', keep, true));
}
