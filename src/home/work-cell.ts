/*
 * Builds the elements for works on the home page: a grid cell and a slimmer row, each with its
 * cover or a letter. The work's id goes into the dataset instead of a tap handler, so whoever
 * listens on the list can tell what was touched. The mark for the playing work is put on a
 * finished cell, which therefore need not be drawn again when play starts or stops. The covers of
 * grid cells report to the probe whether they loaded.
 */
import { html, type Markup, toElement } from '../kernel/html';
import { probe } from '../kernel/probe';
import { coverSource, type WorkTrack } from '../kernel/work';

/** A cover, or a letter on a plain ground where there is none. */
export function cover(url: string | undefined, glyph: string, lazy = false): Markup {
  // An empty address counts as no cover, just like a missing one.
  if (!url) {
    return html`<div class="home-work-cover home-work-cover--grad" aria-hidden="true">${glyph}</div>`;
  }
  return html`<img class="home-work-cover lmr-picture" src="${coverSource(url)}" alt="" loading="${lazy ? 'lazy' : 'eager'}">`;
}

/**
 * A rec_text replaces all the rest. Otherwise only the parts that exist are joined: without a
 * genre it reads "artist · duration", with no doubled dot.
 */
export const detailsOfCell = ({ rec_text, artist, genre_name, duration_label }: WorkTrack): string =>
  rec_text || [artist, genre_name, duration_label].filter(Boolean).join(' · ');

export function reportCover({ type, target }: Event): void {
  // Only the last 40 characters are logged, so a long address loses its front and keeps its file
  // name's end.
  const key = (target as HTMLImageElement).src.slice(-40);
  probe('cover.load', { reason: type === 'load' ? 'ok' : 'error', key });
}

/** Marks the work that sounds. Its badge gets the moving bars, which no other cell has to carry. */
export function markCell(cell: Element, playing: boolean): void {
  cell.classList.toggle('is-playing', playing);
  const badge = cell.querySelector('.home-work-play');
  // The bars stay in the badge when play stops, and only the class goes. A second start finds them
  // there and adds no others.
  if (!playing || badge?.firstElementChild) return;
  badge?.append(toElement(html`<span class="home-work-eq"><b></b><b></b><b></b></span>`));
}

/** A work in the grid. What a tap does, the grid decides. */
export function workCell(work: WorkTrack): HTMLElement {
  const text = detailsOfCell(work);
  const cell = toElement(html`
    <button class="home-work-item" type="button">
      <div class="home-work-image">${cover(work.cover_url, 'L')}</div>
      <div class="home-work-content">
        <div class="home-work-title">${work.title || '未命名'}</div>
        ${text && html`<div class="home-work-desc">${text}</div>`}
      </div>
      <span class="home-work-play" aria-hidden="true"></span>
    </button>`);
  if (work.id) cell.dataset['workId'] = String(work.id);
  // Load and error arrive in a later task, so listeners added right after the image is made still
  // hear them. A cell with a letter has no img, and nothing is added.
  for (const type of ['load', 'error']) cell.querySelector('img')?.addEventListener(type, reportCover);
  return cell;
}

/** A work in a column of three. */
export function forYouRow({ id, title, artist, cover_url }: WorkTrack, glyph: string): HTMLElement {
  const picture = cover_url
    ? html`<img class="home-foryou-cover lmr-picture" src="${coverSource(cover_url)}" alt="" loading="lazy">`
    : html`<span class="home-foryou-cover home-foryou-cover--grad" aria-hidden="true">${glyph}</span>`;
  const row = toElement(html`
    <button class="home-foryou-row" type="button">
      ${picture}
      <span class="home-foryou-meta">
        <span class="home-foryou-name">${title || '未命名'}</span>
        <span class="home-foryou-artist">${artist}</span>
      </span>
      <span class="home-foryou-play" aria-hidden="true"></span>
    </button>`);
  row.dataset['workId'] = String(id);
  return row;
}
