/** Keeps the login dialog above the keyboard, and as high in quick registration as in signing in. */
import { element } from '../../kernel/element';

export interface LoginLayout {
  /** After any change of what is shown. */
  apply(): void;
  /** The next opening measures anew. */
  forget(): void;
}

/** What is missing below is a keyboard from this height on; less is a bar of the system. */
const KEYBOARD_PX = 80;

/** While a keyboard covers the page, the dialog has only the space above it. */
function liftAboveKeyboard(dialog: HTMLElement, open: boolean): void {
  const view = window.visualViewport;
  const top = Math.round(view?.offsetTop ?? 0);
  const height = Math.round(view?.height ?? 0);
  const covered = open && view !== null && window.innerHeight - height - top >= KEYBOARD_PX;
  dialog.style.top = covered ? `${top}px` : '';
  dialog.style.height = covered ? `${height}px` : '';
  dialog.style.bottom = covered ? 'auto' : '';
}

export function createLoginLayout(dialog: HTMLElement, box: HTMLElement, isOpen: () => boolean): LoginLayout {
  const login = element('loginForm')!;
  const quick = element('quickRegisterForm')!;
  /** Older pages have links in their place. */
  const tabs = element('loginTabs');
  let locked = 0;

  /** The height of whichever of the two forms is the higher, also in a window too low for it. Only signing in has tabs. */
  function measure(): number {
    box.style.maxHeight = 'none';
    const parts = tabs ? [login, tabs, quick] : [login, quick];
    const before = parts.map(part => part.hidden);
    const heights = [true, false].map(showLogin => {
      for (const part of parts) part.hidden = (part === quick) === showLogin;
      return box.offsetHeight;
    });
    parts.forEach((part, i) => {
      part.hidden = before[i]!;
    });
    box.style.maxHeight = '';
    return Math.max(...heights);
  }

  function apply(): void {
    liftAboveKeyboard(dialog, isOpen());
    const paired = isOpen() && !(login.hidden && quick.hidden);
    if (paired) locked ||= measure();
    // The style sheet keeps it within the window.
    box.style.height = paired && locked ? `${locked}px` : '';
    if (paired && !locked) requestAnimationFrame(apply);
  }

  function onResize(): void {
    apply();
    // A keyboard takes the room from below, where the field may be that it came for.
    const { activeElement } = document;
    if (box.contains(activeElement)) activeElement!.scrollIntoView({ block: 'nearest' });
  }

  window.visualViewport?.addEventListener('resize', onResize);
  window.visualViewport?.addEventListener('scroll', apply);
  window.addEventListener('resize', onResize);

  return {
    apply,
    forget() {
      locked = 0;
    },
  };
}
