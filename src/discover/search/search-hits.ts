/** How a hit looks, and what a tap on it does. */
import type { DiscoverContext } from '../../content/discover-context';
import { html, type Markup } from '../../kernel/html';
import { textOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkId, WorkTrack } from '../../kernel/work';
import { onIndexed } from '../indexed-rows';

export interface SearchHit {
  /**
   * May come as something other than a number, so `playHit` and `openHit` turn it into one and do
   * nothing when that gives zero.
   */
  id: WorkId;
  name?: string;
  kind?: string;
  duration_label?: string;
  /** The passage that holds the words. */
  snippet?: string;
}

/** Marks the first place where the words occur. */
export function highlightSearchName(text: string, query: string): Markup {
  // Signs with a meaning in patterns are escaped, so "c++" is looked for as typed and a lone "("
  // doesn't throw. A blank query finds nothing; as a pattern it would match the empty place at the
  // start.
  const words = query.trim().replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
  const found = words ? new RegExp(words, 'i').exec(text) : null;
  if (!found) return html`${text}`;
  // Cut by the length of what was found and taken from the text itself, so its own capitals stay:
  // "moon" in "Full Moon rise" gives "Full ", "Moon" and " rise".
  const [before, after] = [text.slice(0, found.index), text.slice(found.index + found[0].length)];
  return html`${before}<em class="search-hit-em">${found[0]}</em>${after}`;
}

const nameOf = (hit: SearchHit, query: string) => highlightSearchName(textOf(hit.name) || '未命名', query);

export function hitCard(hit: SearchHit, index: number, query: string): Markup {
  const [length, snippet] = [textOf(hit.duration_label), textOf(hit.snippet)];
  // A passage counts as text even where the kind doesn't say so.
  const isText = hit.kind === 'yuanwen' || snippet !== '';
  return html`<button class="search-hit${isText && ' search-content-item'}" type="button" data-hit="${index}"><span>${nameOf(hit, query)}</span>${
    length && html`<small>${length}</small>`
  }${snippet && html`<span class="search-snippet">${highlightSearchName(snippet, query)}</span>`}</button>`;
}

export const hitChip = (hit: SearchHit, index: number, query: string) =>
  html`<button class="lmr-chip" type="button" data-hit="${index}"><span>${nameOf(hit, query)}</span></button>`;

export const onHit = onIndexed('data-hit');

export const trackOf = ({ id, name }: SearchHit): WorkTrack => ({ id, title: textOf(name) });

/** The works that were found with it are its queue. */
export function playHit(app: DiscoverContext, hit: SearchHit, found: WorkTrack[]): void {
  const id = wholeNumber(hit.id);
  if (!id) return;
  // A copy without the works that have no id. The place is counted in this copy, and adding to it
  // below leaves the caller's list alone.
  const queue = found.filter(work => work.id);
  // Of a work that is listed twice, the last place is played: 5 in 5, 9, 5 gives 2.
  let index = queue.map(work => wholeNumber(work.id)).lastIndexOf(id);
  // A hit that isn't among the works goes to the end. `push` returns the new length, so after two
  // works it returns 3 and the index is 2.
  if (index < 0) index = queue.push({ id, title: '正在打开' }) - 1;
  void app.playQueue(queue, index);
}

export function openHit(app: DiscoverContext, hit: SearchHit, category: string): void {
  const id = wholeNumber(hit.id);
  // What the hit says of itself goes before the category it was listed under.
  const kind = hit.kind || category;
  if (!id) return;
  if (kind === 'user') return void window.switchToPersonalHomePage?.(id);
  if (kind === 'tingdan') return app.openPlaylistFromHome(id);
  app.leaveSearchPage();
  window.LmrHomeShell?.goToPage?.(kind);
  window.LmrHomeShell?.openCatalog?.(kind, id);
}
