import { html, toElement } from '../../kernel/html';

/** Stands where nothing could be loaded: why, and a key to try again. */
export function retryLine(reason: string, retry: () => void): HTMLElement {
  const line = toElement(html`
    <div class="lmr-empty">${reason}<button class="btn-ghost btn-sm" type="button">重试</button></div>`);
  line.querySelector('button')!.addEventListener('click', retry);
  return line;
}
