import { flag, probe } from './probe';

declare global {
  interface Window {
    /** Lifts the visible composer above the keyboard. */
    __lmrApplyComposerLift?: (trigger: string) => void;
  }
}

/** When the field loses the focus the keyboard is still closing. */
const KEYBOARD_MS = 50;

/**
 * The phone's keyboard may cover the page instead of shrinking it. The page then keeps as much room at
 * its foot, so that the field stays in sight. The answer measures anew.
 */
export function liftAboveKeyboard(
  page: HTMLElement,
  composer: HTMLElement,
  probeName = 'work-comment.lift',
): (from: string) => void {
  let told = '';

  function apply(from: string): void {
    const focused = !page.hidden && composer.contains(document.activeElement);
    const lift = focused ? coveredHeight() : 0;
    page.style.paddingBottom = focused ? `${lift}px` : '';
    const reason = lift ? 'ok' : focused ? 'zero' : 'blur';
    if (page.hidden || told === reason + lift) return;
    told = reason + lift;
    const ime = window.LmrStatusBar?.imePx() ?? 0;
    probe(probeName, { reason, lift, ime, focused: flag(focused), from, key: `cmt-lift-${lift}` });
  }

  const view = window.visualViewport;
  view?.addEventListener('resize', () => apply('vv'));
  view?.addEventListener('scroll', () => apply('vvscroll'));
  window.addEventListener('resize', () => apply('win'));
  composer.addEventListener('focusin', () => apply('focus'));
  composer.addEventListener('focusout', () => setTimeout(() => apply('blur'), KEYBOARD_MS));
  const others = window.__lmrApplyComposerLift;
  window.__lmrApplyComposerLift = trigger => {
    apply(trigger || 'ime');
    others?.(trigger);
  };
  return apply;
}

function coveredHeight(): number {
  const view = window.visualViewport;
  const below = view ? window.innerHeight - view.height - view.offsetTop : 0;
  const keyboard = window.LmrStatusBar?.imePx() ?? 0;
  return Math.round(Math.max(0, below, keyboard));
}
