/** A double tap opens a layer, and must not choose something on it, or close it again. */
import { html, toElement } from '../../kernel/html';

/** By then the slowest sheet has come to rest, too. */
const DOUBLE_TAP_MS = 450;

let shield: HTMLElement | undefined;
let timer = 0;

export function shieldFromTaps(): void {
  shield ??= toElement(html`
    <div aria-hidden="true" style="position: fixed; inset: 0; z-index: var(--lmr-z-shield)"></div>`);
  document.body.append(shield);
  clearTimeout(timer);
  timer = window.setTimeout(() => shield!.remove(), DOUBLE_TAP_MS);
}
