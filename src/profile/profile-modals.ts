/** Dialogs over the profile pages. Back reaches those that have an id. */
import { concealLayer, FIRST_CONTROL, revealLayer } from '../native/layers/take-focus';
import { holdProfileOverlayBody, releaseProfileOverlayBody } from './profile-overlays';

export const modalStackKey = (modal: HTMLElement | null): string =>
  modal?.id ? `profile-modal:${modal.id}` : '';

const fillsScreen = (modal: HTMLElement) => modal.classList.contains('profile-overlay');

/** The focus moves to the modal's first control, and returns when it closes. */
export function showModal(modal: HTMLElement | null): void {
  if (!modal) return;
  modal.style.display = 'flex';
  revealLayer(modal, FIRST_CONTROL);
  if (fillsScreen(modal)) holdProfileOverlayBody();
  const key = modalStackKey(modal);
  if (key && !window.LmrOverlayStack!.contains(key)) window.LmrOverlayStack!.push(key, () => conceal(modal));
}

export function hideModal(modal: HTMLElement | null): void {
  if (!modal) return;
  conceal(modal);
  const key = modalStackKey(modal);
  if (window.LmrOverlayStack!.contains(key)) window.LmrOverlayStack!.discard(key);
}

function conceal(modal: HTMLElement): void {
  concealLayer(modal);
  modal.style.display = 'none';
  if (fillsScreen(modal)) releaseProfileOverlayBody();
}

/** Nothing that the first paint left showing stays over the profile. What the user has opened meanwhile does. */
export function sealClosedOverlays(): void {
  const isOnStack = (key: string) => window.LmrOverlayStack!.contains(key);
  for (const layer of document.querySelectorAll<HTMLElement>('.profile-overlay, .lmr-profile-modal')) {
    if ([layer.id, layer.id.replace(/-overlay$/, ''), modalStackKey(layer)].some(isOnStack)) continue;
    layer.hidden = true;
    layer.style.removeProperty('display');
  }
  releaseProfileOverlayBody();
  const login = document.getElementById('loginModal');
  if (!login || isOnStack('login')) return;
  login.hidden = true;
  login.classList.remove('show');
  login.setAttribute('aria-hidden', 'true');
  document.getElementById('quickRegisterForm')?.setAttribute('hidden', '');
}
