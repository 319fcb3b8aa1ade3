/** The bars are on the screen before the last list has bound them. */
import { createLatest } from '../../kernel/request/latest';
import { onceAppStarted } from './once-app-started';

const BARS = ':is(#bottom-nav, #home-category-nav) button';

/** Makes a tap that came too early again; of several the last one. */
export function keepEarlyTap(): void {
  const taps = createLatest();
  const keep = ({ target }: MouseEvent) => {
    const button = (target as Element).closest<HTMLElement>(BARS);
    if (!button) return;
    const isLast = taps.begin();
    // Each waits for itself, so that it keeps its turn with a tap on the first slide.
    onceAppStarted(() => isLast() && button.click());
  };
  document.addEventListener('click', keep, true);
  onceAppStarted(() => document.removeEventListener('click', keep, true));
}
