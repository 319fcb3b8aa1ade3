/** The bars are on the screen before the last list has bound them. */
import { oncePageParsed } from '../../kernel/once-page-parsed';

const BARS = ':is(#bottom-nav, #home-category-nav) button';

/** Makes a tap that came too early again; of several the last one. */
export function keepEarlyTap(): void {
  let tapped: HTMLElement | null = null;
  const keep = ({ target }: MouseEvent) => {
    if (!window.LmrContentApp) tapped = (target as Element).closest<HTMLElement>(BARS) ?? tapped;
  };
  document.addEventListener('click', keep, true);
  oncePageParsed(() => {
    document.removeEventListener('click', keep, true);
    tapped?.click();
  });
}
