/** All genres as chips, on a page that has a place for them. */

import { html, toElement } from '../kernel/html';
import { sentenceOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { byId, contentApi, type Hub } from './hub-box';
import type { Genre } from './page-openers';

interface Group {
  name: string;
  children: Genre[];
}

const FAILED = '加载失败';

/** Recorded works by genre id. */
type Counts = Record<string, number>;

/**
 * Turns an empty or unsuccessful answer into an error with the given sentence, so loadCategories
 * has one catch for both requests.
 */
async function ask<Answer>(file: string, failed: string): Promise<Answer> {
  const url = `${contentApi()}/${file}`;
  const answer = await window.LumoraNativeApp!.fetchJson<ServerAnswer & Answer>(url);
  if (!answer?.success) throw new Error(failed);
  return answer;
}

/** Without counts every genre shows; with them, those that have something to hear. */
function chipsOf({ children }: Group, counts: Counts | null, open: (genre: Genre) => void): HTMLElement[] {
  // With counts { 1: 12, 2: 0 }, genre 1 stays and 2 goes. A genre missing from the counts goes
  // too, since undefined > 0 is false.
  const heard = children.filter(({ id }) => !counts || counts[id]! > 0);
  return heard.map(genre => {
    const label = counts ? `${genre.name} (${counts[genre.id]})` : genre.name;
    const chip = toElement(html`<button class="cat-chip lmr-chip" type="button">${label}</button>`);
    chip.addEventListener('click', () => open(genre));
    return chip;
  });
}

/**
 * Starts the offline copy and the server's genres side by side, then asks for the counts. The copy
 * and the answers share counts and isFresh: paint reads the counts of the moment, and isFresh
 * settles which genres win.
 */
export async function loadCategories({ openCategoryList }: Pick<Hub, 'openCategoryList'>): Promise<void> {
  const place = byId('category-groups');
  if (!place) return;
  const store = window.LumoraOfflineStore;
  let counts: Counts | null = null;
  let isFresh = false;

  function tell(text: string): void {
    const line = byId('cat-status');
    if (line) line.textContent = text;
  }

  function paint(groups: Group[]): void {
    const sections = groups.map(group => {
      const section = toElement(html`
        <section class="cat-group">
          <h4 class="cat-group-title">${group.name}</h4>
          <div class="cat-grid lmr-chips"></div>
        </section>`);
      section.querySelector('.cat-grid')!.append(...chipsOf(group, counts, openCategoryList));
      return section;
    });
    // The whole place is replaced in one step, and groups left without a chip are dropped together
    // with their titles.
    place!.replaceChildren(...sections.filter(section => section.querySelector('.cat-chip')));
  }

  tell('加载中…');
  store?.getCategories().then(
    copy => {
      // A copy that arrives after the server's genres would paint old ones over them. If the
      // genres request has failed, isFresh is still false, so a late copy is shown and clears the
      // error.
      if (!copy?.groups || isFresh) return;
      counts = copy.counts as Counts | null;
      paint(copy.groups as Group[]);
      tell('');
    },
    () => {}, // The server tells the same.
  );
  try {
    const { groups = [] } = await ask<{ groups?: Group[] }>('categories.php', FAILED);
    isFresh = true;
    paint(groups);
    // Counts from the copy already stand on the fresh genres, so the line speaks of counting just
    // when there were none.
    if (!counts) tell('统计作品数…');
    const answer = await ask<{ counts?: Counts }>('category_counts.php', '作品数加载失败');
    counts = answer.counts ?? {};
    paint(groups);
    tell('');
    // A failed save is swallowed here; otherwise the catch below would report a loading error over
    // a finished page.
    await store?.setCategories({ groups, counts }).catch(() => {});
  } catch (error) {
    // What was painted before stays, and just the status line changes.
    tell(sentenceOf(error, FAILED));
  }
}
