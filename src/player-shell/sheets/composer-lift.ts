/**
 * The phone's keyboard may cover the page instead of shrinking it. The page then keeps as much room at
 * its foot, so that the field stays in sight.
 */
export function liftAboveKeyboard(page: HTMLElement, composer: HTMLElement): void {
  function apply(): void {
    const focused = !page.hidden && composer.contains(document.activeElement);
    page.style.paddingBottom = focused ? `${coveredHeight()}px` : '';
  }

  const view = window.visualViewport;
  view?.addEventListener('resize', apply);
  view?.addEventListener('scroll', apply);
  composer.addEventListener('focusin', apply);
  composer.addEventListener('focusout', () => setTimeout(apply));
  const others = window.__lmrApplyComposerLift;
  window.__lmrApplyComposerLift = trigger => {
    apply();
    others?.(trigger);
  };
}

function coveredHeight(): number {
  const view = window.visualViewport;
  const below = view ? window.innerHeight - view.height - view.offsetTop : 0;
  const keyboard = window.LmrStatusBar?.imePx() ?? 0;
  return Math.round(Math.max(0, below, keyboard));
}
