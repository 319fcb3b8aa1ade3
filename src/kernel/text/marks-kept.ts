import { html, type Markup } from '../html';

/** Signs that never begin a line. */
export const HANGS = /[，。,．；;、：:！？!?”’」』》）)…]/;
const MARKED = new RegExp(`(.${HANGS.source}+)`, 'u');

/** Text for a block that breaks at its phrases. One that is longer than the line would else be broken before its mark, too. */
export const marksKept = (text: string): Markup =>
  html`${text.split(MARKED).map((part, at) => (at % 2 ? html`<span class="lmr-marked">${part}</span>` : part))}`;
