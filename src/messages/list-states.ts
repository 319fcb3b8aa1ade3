/** What stands in a list instead of rows. */
import { html, paint } from '../kernel/html';
import { retryButton } from '../kernel/retry-line';

/**
 * The status role lets a screen reader tell of the wait without breaking in.
 */
export function paintLoading(host: Element, text: string): void {
  paint(host, html`<div class="loading-state" role="status"><i class="lmr-spin"></i>${text}</div>`);
}

/**
 * The sign is hidden from screen readers, so only the text is read out.
 */
export function paintEmpty(host: Element, text: string, sign = '💬'): void {
  paint(
    host,
    html`<div class="empty-state"><span class="empty-icon" aria-hidden="true">${sign}</span><p class="empty-text">${text}</p></div>`,
  );
}

export function paintFailure(host: Element, text: string, retry: () => void): void {
  paint(
    host,
    html`<div class="error-state lmr-empty"><i class="lmr-i lmr-i-offline lmr-i--l" aria-hidden="true"></i><p role="alert">${text}</p></div>`,
  );
  // The button goes into the box painted just above, so the painting has to come first.
  host.firstElementChild!.append(retryButton(retry));
}
