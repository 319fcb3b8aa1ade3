/** How the playlist sheet shows a work, a recording, and that there is none. */
import { watchAccount } from '../../kernel/account';
import { html, toElement } from '../../kernel/html';
import { createSharedRuns } from '../../kernel/request/shared-runs';
import { toast } from '../../kernel/toast';
import {
  applySquareShare,
  paintSquareShareBtn,
  type SquareStates,
  squareShareToast,
} from '../../sync/square-share';
import type { SheetRow } from './catalog-window';

const CURRENT = '▶';

const offers = createSharedRuns<void>();

export const takeIdOf = ({ take_id, id }: SheetRow) => take_id || id;

/** Marks the row that plays; the others show their number. */
export function markRow(element: Element, index: number, isCurrent: boolean): void {
  element.classList.toggle('is-active', isCurrent);
  element.firstElementChild!.textContent = isCurrent ? CURRENT : String(index + 1);
}

/** As a new row is. */
export function unmarkRow(element: Element): void {
  element.classList.remove('is-active');
  element.firstElementChild!.replaceChildren();
}

export function workRow(row: SheetRow): HTMLElement {
  const { title, full_title, artist, author_name, duration_label } = row;
  const meta = artist || author_name || duration_label;
  return toElement(html`
    <li class="mini-queue-item" data-id="${row.id}">
      <span class="mini-queue-item-num"></span>
      <button class="mini-queue-item-main" type="button">
        <span class="mini-queue-item-title">${title || full_title || '未命名'}</span>
        ${meta && html`<span class="mini-queue-item-meta">${meta}</span>`}
      </button>
    </li>`);
}

/** One of the user's recordings, with the button that offers it to the square once it is known how it stands there. */
export function recordingRow(row: SheetRow, squares: SquareStates | undefined): HTMLElement {
  const element = workRow(row);
  element.dataset['take'] = String(takeIdOf(row));
  if (!squares) return element;
  const button = toElement(html`<button class="mini-queue-share btn-ghost btn-sm" type="button"></button>`);
  const { status, reason } = squares[takeIdOf(row)] ?? {};
  paintSquareShareBtn(button, status, reason);
  element.append(button);
  return element;
}

/** A second tap before the answer is the first one's. */
export function offerToSquare(button: HTMLElement, row: SheetRow, squares: SquareStates): Promise<void> {
  const take = takeIdOf(row);
  return offers(String(take), async () => {
    const sameAccount = watchAccount();
    const answer = await applySquareShare(take, squares[take]?.status);
    if (!sameAccount()) return;
    const { status } = answer;
    if (status) {
      squares[take] = { status, reason: '' };
      paintSquareShareBtn(button, status);
    }
    toast(squareShareToast(answer));
  });
}

/** Stands in place of rows; after a failure with a way to try again. */
export function notice(text: string, kind?: 'waiting' | 'failed'): HTMLElement {
  return toElement(html`
    <li class="mini-queue-empty">
      ${kind === 'waiting' && html`<span class="lmr-spin" aria-hidden="true"></span>`}${text}
      ${kind === 'failed' && html`<button class="mini-queue-retry btn-ghost btn-sm" type="button">重试</button>`}
    </li>`);
}
