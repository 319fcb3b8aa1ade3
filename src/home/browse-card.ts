import { html, toElement } from '../kernel/html';

export interface BrowseCard {
  /** What it opens. Cards that look alike are told apart by it when a page renews them. */
  target: string;
  title: string;
  meta?: string;
  picture?: string;
  /** What stands in for a missing picture. */
  sign: string;
  open(): void;
}

/** A picture with a title and a line, for whatever opens a page of its own. */
export function browseCard({ target, title, meta, picture, sign, open }: BrowseCard): HTMLElement {
  const card = toElement(html`
    <button class="home-browse-card" type="button" data-target="${target}">
      <div class="home-browse-icon" aria-hidden="true">
        ${picture ? html`<img class="lmr-picture" src="${picture}" alt="" loading="lazy">` : sign}
      </div>
      <div class="home-browse-title">${title}</div>
      ${meta && html`<div class="home-browse-meta">${meta}</div>`}
    </button>`);
  card.addEventListener('click', open);
  return card;
}

export const nothingHere = (): HTMLElement => toElement(html`<p class="home-empty-inline">暂无内容</p>`);
