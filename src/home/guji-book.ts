/** The face of an old book: blue cloth, stitched spine, and a label with its name. */

import { html, toElement } from '../kernel/html';
import { pause } from '../kernel/pause';
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkId } from '../kernel/work';

export interface BookRow {
  id: WorkId;
  name?: string;
  /** The book that a section belongs to. */
  parent_name?: string;
  /** 2: a book, 3: a section of one. Some answers call it `level`. */
  jibie?: number | string;
  level?: number | string;
}

const SPINE = '/images/zhuangding.png';
const SEAL = '/images/yinzhang.png';
const FACE = '15px "江西拙楷"';
const SAMPLE = '的';
const PATIENCE_MS = 1500;

export const levelOf = ({ jibie, level }: Partial<BookRow>) => wholeNumber(jibie ?? level);

/** What stands on the label: the name, and for a section its book's name beside it. Empty: no book. */
export function bookNames(row: BookRow): string[] {
  const name = row.name?.trim() ?? '';
  const parent = row.parent_name?.trim() ?? '';
  const level = levelOf(row);
  if (!name || (level !== 2 && level !== 3)) return [];
  return level === 3 && parent ? [name, parent] : [name];
}

export function dottedTitle(row: BookRow): string {
  const [name = row.name?.trim() ?? '', parent] = bookNames(row);
  return parent ? `${parent}·${name}` : name;
}

const asset = (path: string) => window.resolveZanferAsset!(path);

/** A book that opens, or one to look at. Null for what is no book. */
export function bookElement(row: BookRow, open?: () => void): HTMLElement | null {
  const names = bookNames(row);
  if (!names.length) return null;
  const isSection = names.length > 1;
  const label = names.map((name, index) => {
    const place = isSection ? ` name--l${2 - index}` : '';
    return html`<span class="name${place}" title="${name}">${name}</span>`;
  });
  const inside = html`
    <span class="name-boxwai${isSection ? ' name-boxwai--dual' : ''}">
      <span class="name-box">
        <img class="floating-img" src="${asset(SEAL)}" alt="">
        <span class="home-guji-names">${label}</span>
      </span>
    </span>`;
  const book = toElement(
    open
      ? html`<button class="lmr-guji-book" type="button">${inside}</button>`
      : html`<div class="lmr-guji-book">${inside}</div>`,
  );
  book.dataset['gujiId'] = String(row.id);
  book.style.setProperty('--lmr-guji-spine', `url(${JSON.stringify(asset(SPINE))})`);
  if (open) book.addEventListener('click', open);
  return book;
}

function clipName(element: HTMLElement): void {
  const name = [...element.title];
  const write = (length: number) => {
    element.textContent = length < name.length ? `${name.slice(0, length).join('')}…` : element.title;
  };
  const fits = () => element.scrollHeight <= element.clientHeight + 1;
  // Writing the same text would make the browser lay out the page again, for each book.
  if (element.textContent !== element.title) write(name.length);
  if (!element.clientHeight || fits()) return;
  let shortest = 1;
  let longest = name.length - 1;
  while (shortest < longest) {
    const middle = Math.ceil((shortest + longest) / 2);
    write(middle);
    if (fits()) shortest = middle;
    else longest = middle - 1;
  }
  write(shortest);
}

/** Cuts the names that are longer than their label. It takes books that are laid out. */
export function clipBookNames(books: Element): void {
  books.querySelectorAll<HTMLElement>('.home-guji-names > .name').forEach(clipName);
}

/** Settles when the books can show their brush face and seal, or when that takes too long. */
export async function bookFaceReady(): Promise<void> {
  const seal = new Image();
  seal.src = asset(SEAL);
  const ready = Promise.allSettled([document.fonts.load(FACE, SAMPLE), seal.decode()]);
  await Promise.race([ready, pause(PATIENCE_MS)]);
}
