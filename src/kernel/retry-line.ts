import { html, toElement } from './html';

export function retryButton(retry: () => unknown): HTMLElement {
  const button = toElement(html`<button class="list-retry btn-ghost btn-sm" type="button">重试</button>`);
  button.addEventListener('click', () => void retry());
  return button;
}

/** Stands where nothing could be loaded: why, and a button to try again. */
export function retryLine(reason: string, retry: () => unknown): HTMLElement {
  const line = toElement(html`<div class="lmr-empty">${reason}</div>`);
  line.append(retryButton(retry));
  return line;
}
