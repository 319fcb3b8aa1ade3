/** A double tap opens a layer, and must not choose something on it, or close it again. */
import { html, toElement } from '../../kernel/html';

/** By then the slowest sheet has come to rest, too. */
const DOUBLE_TAP_MS = 450;

let shield: HTMLElement | undefined;
let timer = 0;

function build(): HTMLElement {
  const element = toElement(html`
    <div aria-hidden="true" style="position: fixed; inset: 0; z-index: var(--lmr-z-shield)"></div>`);
  // A tap beside a field would close the keyboard.
  element.addEventListener('mousedown', event => event.preventDefault());
  return element;
}

export function shieldFromTaps(): void {
  shield ??= build();
  document.body.append(shield);
  clearTimeout(timer);
  timer = window.setTimeout(() => shield!.remove(), DOUBLE_TAP_MS);
}
