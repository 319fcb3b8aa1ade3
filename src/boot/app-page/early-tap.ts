/** The bars are on the screen before the scripts have bound them. */
import { createLatest } from '../../kernel/request/latest';
import { onceAppStarted } from './once-app-started';

/** The last list binds these. */
const BARS = ':is(#bottom-nav, #home-category-nav) button';
/** Bound once the page is parsed. */
const TOP_BAR = '#lmr-header :is(a, button)';

/** Runs when all that waits for the parsed page has run. */
const onceParsed = (run: () => void) => addEventListener('DOMContentLoaded', run, { once: true });

/** Makes a tap that came too early again; of several the last one. */
export function keepEarlyTap(): void {
  const taps = createLatest();
  const keep = ({ target, isTrusted }: MouseEvent) => {
    const button = (target as Element).closest<HTMLElement>(`${BARS}, ${TOP_BAR}`);
    if (!button || !isTrusted) return;
    const isLast = taps.begin();
    // Each waits for itself, so that it keeps its turn with a tap on the first slide.
    const again = () => isLast() && button.click();
    if (button.matches(TOP_BAR)) onceParsed(again);
    else if (!window.LmrContentApp) onceAppStarted(again);
  };
  document.addEventListener('click', keep, true);
  onceParsed(() => document.removeEventListener('click', keep, true));
}
