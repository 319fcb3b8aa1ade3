/** The only markup that the server writes for the page is the behaviour log. This script loads with that sheet. */
import DOMPurify from 'dompurify';

declare global {
  interface Window {
    /** Text markup, tables, lists, pictures and links; nothing that could run code. */
    __lmrCleanMarkup?: (markup: string) => DocumentFragment;
  }
}

const ALLOWED_TAGS =
  `a b blockquote br caption code dd div dl dt em h1 h2 h3 h4 h5 h6 hr i img li ol p pre s small span
  strong sub sup table tbody td tfoot th thead time tr u ul`.split(/\s+/);
const ALLOWED_ATTR = ['href', 'class', 'src', 'alt', 'colspan', 'rowspan'];

export function installCleanMarkup(): void {
  window.__lmrCleanMarkup = markup =>
    DOMPurify.sanitize(markup, {
      ALLOWED_TAGS,
      ALLOWED_ATTR,
      ALLOW_DATA_ATTR: false,
      RETURN_DOM_FRAGMENT: true,
    }) ?? new DocumentFragment();
}
