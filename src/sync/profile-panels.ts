/** The pages that lie over the profile tab one at a time, with one entry of the back stack between them. */
import { element } from '../kernel/element';

export interface ProfileOverlayController {
  /** False when the page has no such panel. */
  open(panelId: string, onOpen?: () => void): boolean;
  /** With `skipNav` the caller takes care of what shows next. */
  close(skipNav?: boolean): void;
  isOpen(): boolean;
  currentId(): string | null;
  bindClose(buttonId: string): void;
}

declare global {
  interface Window {
    LmrProfileOverlay?: { create(): ProfileOverlayController };
  }
}

const KEY = 'profile-overlay';
const OPEN_CLASS = 'lmr-profile-overlay-open';

function createController(): ProfileOverlayController {
  let openId: string | null = null;

  function hide(): void {
    if (!openId) return;
    document.getElementById(openId)!.hidden = true;
    openId = null;
    document.body.classList.remove(OPEN_CLASS);
  }

  function close(skipNav = false): void {
    if (!openId) return;
    const stack = window.LmrOverlayStack!;
    if (!skipNav && stack.contains(KEY)) return void stack.closeUntil(KEY);
    hide();
    stack.discard(KEY);
  }

  return {
    open(panelId, onOpen) {
      hide();
      const panel = element(panelId);
      if (!panel) return false;
      openId = panelId;
      panel.hidden = false;
      document.body.classList.add(OPEN_CLASS);
      window.LmrOverlayStack!.push(KEY, hide);
      onOpen?.();
      return true;
    },
    close,
    isOpen: () => openId !== null,
    currentId: () => openId,
    bindClose: buttonId => element(buttonId)?.addEventListener('click', () => close()),
  };
}

export function installProfilePanels(): void {
  window.LmrProfileOverlay = { create: createController };
}
