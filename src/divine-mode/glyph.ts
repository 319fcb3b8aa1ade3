import { html } from '../kernel/html';

/** One of the "fa-" signs of the page's style sheet. */
export const glyph = (name: string, turn = 0) =>
  html`<i class="fa fa-${name}" aria-hidden="true" style="transform: rotate(${turn}deg)"></i>`;
