import { html, toElement } from '../kernel/html';
import { type WorkRowFace, workRowFace } from '../kernel/work-row';

/** Rows are painted anew with each answer, so a row knows only its place and its list does the listening. */
export function indexedRow(index: number, face: WorkRowFace): HTMLElement {
  return toElement(html`
    <li class="work-row"><button class="work-row-btn" type="button" data-rank-idx="${index}">${workRowFace(face)}</button></li>`);
}

/** Gives the function that listens to the rows which carry their place in that attribute. */
export function onIndexed(attribute: string) {
  return (list: Element, type: 'click' | 'pointerdown', run: (index: number) => void): void =>
    list.addEventListener(type, ({ target }) => {
      const row = (target as Element).closest(`[${attribute}]`);
      if (row) run(Number(row.getAttribute(attribute)));
    });
}

export const onRow = onIndexed('data-rank-idx');
