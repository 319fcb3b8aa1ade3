import { html, type Markup } from './html';

export interface WorkRowFace {
  cover?: string;
  title?: string;
  /** The second line. */
  meta?: string;
  /** Stands at the row's end in place of the play mark. */
  end?: Markup;
}

/** What the button of a `work-row` holds. */
export function workRowFace({ cover, title, meta, end }: WorkRowFace): Markup {
  const thumb = cover
    ? html`<img class="work-thumb lmr-picture" src="${cover}" alt="" loading="lazy">`
    : html`<span class="work-thumb work-thumb--empty" aria-hidden="true"></span>`;
  return html`
    ${thumb}
    <span class="work-main">
      <span class="work-title">${title || '未命名'}</span>
      ${meta !== undefined && html`<span class="work-meta">${meta}</span>`}
    </span>
    ${end ?? html`<span class="work-play-icon" aria-hidden="true">▶</span>`}`;
}
