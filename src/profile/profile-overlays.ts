/**
 * The pages that lie over the profile tab. One named "profile-account" has the panel
 * "profile-account-overlay" and the back button "profile-account-close".
 */
import { element } from '../kernel/element';
import { concealLayer, FIRST_CONTROL, revealLayer } from '../native/layers/take-focus';

const OPEN_CLASS = 'lmr-profile-overlay-open';
/** A closed page keeps none of them. */
const SECRETS = 'input[type="password"], input[autocomplete="one-time-code"]';

const panelOf = (name: string) => document.getElementById(`${name}-overlay`);

export function isOverlayOpen(name: string): boolean {
  return panelOf(name)?.hidden === false;
}

export function holdProfileOverlayBody(): void {
  document.body.classList.add(OPEN_CLASS);
}

/** The app's bars come back with the last page that closes. */
export function releaseProfileOverlayBody(): void {
  if (!document.querySelector('.profile-overlay:not([hidden])')) document.body.classList.remove(OPEN_CLASS);
}

/** Hides the page alone: what the back stack runs when it has closed the entry itself. */
export function hideOverlay(name: string): void {
  const panel = panelOf(name);
  if (panel) concealLayer(panel);
  for (const secret of panel?.querySelectorAll<HTMLInputElement>(SECRETS) ?? []) secret.value = '';
  releaseProfileOverlayBody();
}

export function showOverlay(name: string, closer = () => hideOverlay(name)): void {
  const panel = panelOf(name);
  if (!panel) return;
  revealLayer(panel, FIRST_CONTROL);
  holdProfileOverlayBody();
  window.LmrOverlayStack!.push(name, closer);
}

/** Goes back from the page, as its back button does, and from all that was opened from it. */
export function closeOverlay(name: string): void {
  if (!window.LmrOverlayStack!.closeUntil(name)) hideOverlay(name);
}

export function bindBackButton(name: string): void {
  element(`${name}-close`)?.addEventListener('click', () => closeOverlay(name));
}

/** A tap on the element opens the page; `onOpen` fills it. */
export function bindOverlay(openerId: string, name: string, onOpen?: () => void): void {
  bindBackButton(name);
  element(openerId)?.addEventListener('click', () => {
    showOverlay(name);
    onOpen?.();
  });
}
