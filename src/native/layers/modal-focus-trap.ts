/** While a dialog is open nothing behind it can be tapped, focused or read aloud, and Tab stays inside. */
import { oncePageParsed } from '../../kernel/once-page-parsed';

declare global {
  interface Window {
    /** For layers that open or close otherwise than by the attributes of the dialogs. */
    syncLumoraModalLayerInert?: () => void;
  }
}

/** The topmost first. */
const DIALOGS = [
  'loginAgreeDialog',
  'logoutConfirmDialog',
  'loginModal',
  'confirmDialogOverlay',
  'userBehaviorOverlay',
  'follow-list-overlay',
];
/** They lock the page, but the focus stays free. */
const MENUS = ['sleep-timer-menu', 'sleep-timer-custom-picker'];
const FOCUSABLE = `a[href], button:not(:disabled), select:not(:disabled), textarea:not(:disabled),
  input:not(:disabled):not([type="hidden"]), [tabindex]:not([tabindex="-1"])`;

function isShown(element: HTMLElement | null): element is HTMLElement {
  if (!element?.classList.contains('show') || element.hidden) return false;
  const { display, visibility } = getComputedStyle(element);
  return display !== 'none' && visibility !== 'hidden';
}

function topDialog(): HTMLElement | undefined {
  const top = window.LmrLayers!.top();
  if (top && ['dialog', 'offer', 'demand'].includes(top.kind)) return top.element;
  return DIALOGS.map(id => document.getElementById(id)).find(isShown);
}

function isVisible(element: HTMLElement): boolean {
  if (element.checkVisibility)
    return element.checkVisibility({ checkOpacity: true, checkVisibilityCSS: true });
  return getComputedStyle(element).visibility !== 'hidden' && element.getClientRects().length > 0;
}

function syncLock(): void {
  const app = document.getElementById('app');
  if (!app) return;
  const layer = window.LmrLayers!.top()?.element;
  const isBelow = layer !== undefined && !app.contains(layer);
  const menuOpen = MENUS.some(id => document.getElementById(id)?.classList.contains('is-open'));
  app.toggleAttribute(
    'inert',
    isBelow || menuOpen || DIALOGS.some(id => isShown(document.getElementById(id))),
  );
}

function cycleTab(event: KeyboardEvent): void {
  const dialog = event.key === 'Tab' && topDialog();
  if (!dialog) return;
  const stops = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isVisible);
  const first = stops[0];
  const last = stops.at(-1);
  const { activeElement } = document;
  const leaves = event.shiftKey
    ? activeElement === first || !dialog.contains(activeElement)
    : activeElement === last;
  if (first && !leaves) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}

export function installModalFocusTrap(): void {
  window.syncLumoraModalLayerInert = syncLock;
  document.addEventListener('keydown', cycleTab);
  oncePageParsed(() => {
    syncLock();
    const watcher = new MutationObserver(syncLock);
    for (const id of DIALOGS) {
      const dialog = document.getElementById(id);
      if (dialog) watcher.observe(dialog, { attributeFilter: ['class', 'hidden', 'aria-hidden'] });
    }
  });
}
