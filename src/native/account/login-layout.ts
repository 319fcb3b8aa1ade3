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

/** True while the dialog has only the space above the keyboard. */
function liftAboveKeyboard(dialog: HTMLElement, open: boolean): boolean {
  const view = window.visualViewport;
  const top = Math.round(view?.offsetTop ?? 0);
  const height = Math.round(view?.height ?? 0);
  const covered = open && view !== null && window.innerHeight - height - top >= KEYBOARD_PX;
  dialog.style.top = covered ? `${top}px` : '';
  dialog.style.height = covered ? `${height}px` : '';
  dialog.style.bottom = covered ? 'auto' : '';
  return covered;
}

export function createLoginLayout(dialog: HTMLElement, box: HTMLElement, isOpen: () => boolean): LoginLayout {
  const login = element('loginForm')!;
  const quick = element('quickRegisterForm')!;
  /** Older pages have links in their place. */
  const tabs = element('loginTabs');
  let locked = 0;

  function setHeight(height: string): void {
    for (const name of ['height', 'minHeight', 'maxHeight'] as const) box.style[name] = height;
  }

  /** The height of whichever of the two forms is the higher. Only signing in has tabs. */
  function measure(): number {
    const parts = tabs ? [login, tabs, quick] : [login, quick];
    const before = parts.map(part => part.hidden);
    const heights = [true, false].map(showLogin => {
      for (const part of parts) part.hidden = (part === quick) === showLogin;
      return box.offsetHeight;
    });
    parts.forEach((part, i) => {
      part.hidden = before[i]!;
    });
    return Math.max(...heights);
  }

  function apply(): void {
    const lifted = liftAboveKeyboard(dialog, isOpen());
    const paired = isOpen() && !(login.hidden && quick.hidden);
    if (lifted || !paired) return setHeight('');
    if (!locked) {
      setHeight('');
      locked = measure();
    }
    if (locked) setHeight(`${locked}px`);
    else requestAnimationFrame(apply);
  }

  window.visualViewport?.addEventListener('resize', apply);
  window.visualViewport?.addEventListener('scroll', apply);
  window.addEventListener('resize', apply);

  return {
    apply,
    forget() {
      locked = 0;
    },
  };
}
