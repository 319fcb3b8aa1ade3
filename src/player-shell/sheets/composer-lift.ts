import { flag, probe } from '../../kernel/probe';

declare global {
  interface Window {
    /** Lifts the visible composer above the keyboard. */
    __lmrApplyComposerLift?: (trigger: string) => void;
  }
}

/**
 * The phone's keyboard may cover the page instead of shrinking it. The page then keeps as much room at
 * its foot, so that the field stays in sight.
 */
export function liftAboveKeyboard(
  page: HTMLElement,
  composer: HTMLElement,
  probeName = 'work-comment.lift',
): void {
  let told = '';

  function apply(): void {
    const focused = !page.hidden && composer.contains(document.activeElement);
    const lift = focused ? coveredHeight() : 0;
    page.style.paddingBottom = focused ? `${lift}px` : '';
    const reason = lift ? 'ok' : focused ? 'zero' : 'blur';
    if (page.hidden || told === reason + lift) return;
    told = reason + lift;
    const ime = window.LmrStatusBar?.imePx() ?? 0;
    probe(probeName, { reason, lift, ime, focused: flag(focused), key: `cmt-lift-${lift}` });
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
