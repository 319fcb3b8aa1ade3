/** Dialogs over the profile pages. Back reaches those that have an id. */

const openers = new WeakMap<HTMLElement, Element | null>();

export const modalStackKey = (modal: HTMLElement | null): string =>
  modal?.id ? `profile-modal:${modal.id}` : '';

/** The focus moves to the modal's first control, and returns when it closes. */
export function showModal(modal: HTMLElement | null): void {
  if (!modal) return;
  if (modal.hidden) openers.set(modal, document.activeElement);
  modal.hidden = false;
  modal.style.display = 'flex';
  modal.querySelector<HTMLElement>('button:enabled, input:enabled')?.focus({ preventScroll: true });
  const key = modalStackKey(modal);
  if (key && !window.LmrOverlayStack?.contains(key)) window.LmrOverlayStack?.push(key, () => conceal(modal));
}

export function hideModal(modal: HTMLElement | null): void {
  if (!modal) return;
  conceal(modal);
  const key = modalStackKey(modal);
  if (window.LmrOverlayStack?.contains(key)) window.LmrOverlayStack.discard(key);
}

function conceal(modal: HTMLElement): void {
  modal.hidden = true;
  modal.style.display = 'none';
  const opener = openers.get(modal);
  openers.delete(modal);
  if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
}
