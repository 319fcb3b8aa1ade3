/** While a dialog is open nothing behind it can be tapped, focused or read aloud, and Tab stays inside. */
import type { LayerKind } from './layers';

declare global {
  interface Window {
    /** Called whenever a layer comes or goes. */
    syncLumoraModalLayerInert?: () => void;
  }
}

const DIALOGS: LayerKind[] = ['dialog', 'offer', 'demand'];
const FOCUSABLE = `a[href], button:not(:disabled), select:not(:disabled), textarea:not(:disabled),
  input:not(:disabled):not([type="hidden"]), [tabindex]:not([tabindex="-1"])`;

/**
 * Answers only for the kinds in DIALOGS. With a layer of another kind on top, or none, cycleTab
 * does nothing and Tab moves on as the browser has it.
 */
function topDialog(): HTMLElement | undefined {
  const top = window.LmrLayers!.top();
  return top && DIALOGS.includes(top.kind) ? top.element : undefined;
}

function isVisible(element: HTMLElement): boolean {
  if (element.checkVisibility)
    return element.checkVisibility({ checkOpacity: true, checkVisibilityCSS: true });
  return getComputedStyle(element).visibility !== 'hidden' && element.getClientRects().length > 0;
}

/**
 * Goes by the top layer of whatever kind, not just by dialogs. A layer inside the app leaves the
 * app active, for inert on an ancestor would disable the layer too.
 */
function syncLock(): void {
  const app = document.getElementById('app');
  const layer = window.LmrLayers!.top()?.element;
  app?.toggleAttribute('inert', layer !== undefined && !app.contains(layer));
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
  // Between the ends the browser moves the focus by itself. A dialog without visible stops gets
  // past this line, so Tab is swallowed there instead of leading out.
  if (first && !leaves) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}

export function installModalFocusTrap(): void {
  window.syncLumoraModalLayerInert = syncLock;
  document.addEventListener('keydown', cycleTab);
}
