/** What the lists of the staff pages share: loading, ragged rows, and buttons that act on a row once. */

import { html, type Markup, paint } from '../../kernel/html';
import { isPlainObject } from '../../kernel/is-plain-object';
import { onAccountChange } from '../../kernel/page-events';
import { renewRows } from '../../kernel/renew-children';
import { createLatest } from '../../kernel/request/latest';
import { messageOf } from '../../kernel/request/message-of';
import { rowsOf, textOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';
import { bindOverlay, closeOverlay } from '../../native/layers/profile-pages';
import { apiGet } from '../profile-data';

/** A record of the server's, of which nothing is taken on trust. */
export type Row = Record<string, unknown>;

export interface ListSource {
  path(): string;
  loading: Markup;
  /** Throws when the answer is a refusal. */
  draw(answer: Row): Markup;
  /** The rows are in the page. */
  drawn?(): void;
  /** `wasRefused`: an answer came, and `draw` threw. */
  failed(reason: string, wasRefused: boolean): Markup;
  /** Empties what belongs to the list but stands outside it. */
  clear?(): void;
}

export interface StaffList {
  load(): Promise<void>;
  /**
   * Sends a change to one row, whose buttons rest meanwhile. `heard` gets the answer, or the error in the
   * form of a refusal, and says whether to load the list again.
   */
  act(id: number, send: () => Promise<unknown>, heard: (answer: Row) => boolean): Promise<void>;
}

export const LOADING = '加载中…';
export const READ_FAILED = '读取失败';

export const refusalOf = (answer: Row): Error => new Error(textOf(answer['message']) || READ_FAILED);

/** The rows of a good answer. */
export function itemsOf(answer: Row): Row[] {
  if (answer['success'] !== true || !Array.isArray(answer['items'])) throw refusalOf(answer);
  return rowsOf(answer['items']);
}

export function createStaffList(target: HTMLElement, source: ListSource): StaffList {
  const latest = createLatest();
  /** Rows with a change under way. A list that is drawn anew meanwhile must not wake their buttons. */
  let busy = new Set<number>();
  let request: Promise<unknown> = Promise.resolve();

  function setResting(id: number, resting: boolean): void {
    for (const button of target.querySelectorAll<HTMLButtonElement>(`button[data-id="${id}"]`)) {
      button.disabled = resting;
    }
  }

  /** The rows stay until the answer is here, so the reader keeps their place in a long list. */
  async function redraw(after?: Promise<unknown>): Promise<void> {
    const isCurrent = latest.begin();
    let answer: unknown;
    try {
      if (after) await after.catch(() => {});
      if (!isCurrent()) return;
      request = apiGet(source.path());
      answer = await request;
      if (!isCurrent()) return;
      const drawn = target.cloneNode() as HTMLElement;
      paint(drawn, source.draw(isPlainObject(answer) ? answer : {}));
      // A button at rest must not make its row look like another.
      for (const { dataset } of target.querySelectorAll<HTMLElement>('button[data-id]:disabled')) {
        setResting(wholeNumber(dataset['id']), false);
      }
      renewRows(target, [...drawn.children]);
      source.drawn?.();
      for (const id of busy) setResting(id, true);
    } catch (error) {
      if (!isCurrent()) return;
      source.clear?.();
      paint(target, source.failed(messageOf(error) || 'fail', answer !== undefined));
    }
  }

  onAccountChange(() => {
    latest.drop();
    busy = new Set();
    request = Promise.resolve();
    source.clear?.();
    target.replaceChildren();
  });

  return {
    load() {
      source.clear?.();
      paint(target, source.loading);
      return redraw();
    },
    async act(id, send, heard) {
      const mine = busy;
      if (mine.has(id)) return;
      mine.add(id);
      setResting(id, true);
      const answer = await send().catch(error => ({ message: messageOf(error), unanswered: true }));
      // Another account has come meanwhile.
      if (mine !== busy) return;
      mine.delete(id);
      // The lane would join a load from before the change, so that one ends first.
      if (heard(isPlainObject(answer) ? answer : {})) await redraw(request);
      else setResting(id, false);
    },
  };
}

/** Hears the taps on buttons that name their row in `data-id`. */
export function onRowButton(list: HTMLElement, run: (id: number, button: HTMLElement) => unknown): void {
  list.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button[data-id]');
    if (button) run(wholeNumber(button.dataset['id']), button);
  });
}

/** Like any profile page, but it doesn't stay open for the next account. */
export function bindStaffPage(openerId: string, page: string, onOpen?: () => unknown): void {
  bindOverlay(openerId, page, onOpen);
  onAccountChange(() => {
    closeOverlay(page);
  });
}

export const cells = (...values: unknown[]): Markup =>
  html`${values.map(value => html`<td>${textOf(value)}</td>`)}`;

export const messageRow = (columns: number, text: string): Markup =>
  html`<tr><td class="lmr-table__note" colspan="${columns}">${text}</td></tr>`;
