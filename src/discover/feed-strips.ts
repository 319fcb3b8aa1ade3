/** Below the ranks: new works, listening lists and collections. A strip with nothing to show is hidden. */
import type { DiscoverContext } from '../content/discover-context';
import { cover, forYouRow } from '../home/work-cell';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { flag, probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { createSharedRuns } from '../kernel/request/shared-runs';
import { rowsOf, textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';
import { sameWork, type WorkId, type WorkTrack } from '../kernel/work';
import { coverFacts } from './cover-facts';
import { openEntity } from './rank-entities';
import { apiUrl, listOf, loadBlock } from './requests';

interface DiscoverFeedCard {
  id: WorkId;
  title?: string;
  name?: string;
  subtitle?: string;
  count?: number;
  cover_url?: string;
  catalogKind?: string;
}

interface DiscoverFeed {
  daily: WorkTrack[];
  playlists: DiscoverFeedCard[];
  collections: DiscoverFeedCard[];
}

type Strip = keyof DiscoverFeed;

/**
 * With ten columns of three, the strip shows at most 30 works.
 */
const ROWS = 3;
const MOST_COLUMNS = 10;

const scrollerOf = (strip: Strip) => neededElement(`discover-feed-${strip}-scroller`);

/** Only whole columns are shown. */
export function dailyColumns(works: WorkTrack[]): WorkTrack[][] {
  const columns: WorkTrack[][] = [];
  for (let at = 0; at < works.length && columns.length < MOST_COLUMNS; at += ROWS) {
    // The cut comes before the filter, so a work without an id costs its whole column and later
    // works don't move up to fill the gap: ids 1, 2, 0, 4, 5, 6 give one column, 4, 5, 6.
    const rows = works.slice(at, at + ROWS).filter(work => work?.id);
    if (rows.length === ROWS) columns.push(rows);
  }
  return columns;
}

function columnOf(works: WorkTrack[]): HTMLElement {
  const column = toElement(html`<div class="home-foryou-group"></div>`);
  column.append(...works.map(work => forYouRow(work, '诵')));
  return column;
}

function discoverFeedCard(strip: Strip, item: DiscoverFeedCard): HTMLElement {
  const isList = strip === 'playlists';
  const count = wholeNumber(item.count);
  // A subtitle wins over the count. With neither, or with a count of zero, the text is empty and
  // the line is left out of the card.
  const description = textOf(item.subtitle) || (count ? `${count} 首` : '');
  const card = toElement(html`
    <button class="home-work-item" type="button">
      ${isList && html`<div class="home-work-image">${cover(textOf(item.cover_url), '听', true)}</div>`}
      <div class="home-work-content">
        <div class="home-work-title">${textOf(item.title) || textOf(item.name) || '未命名'}</div>
        ${description && html`<div class="home-work-desc">${description}</div>`}
      </div>
      <span class="home-work-play" aria-hidden="true"><span class="home-work-eq"><b></b><b></b><b></b></span></span>
    </button>`);
  // The click listener reads the id back from this attribute, so the names here and in listen have
  // to agree.
  card.dataset[isList ? 'tingdanId' : 'cid'] = String(item.id);
  return card;
}

function fill(strip: Strip, children: HTMLElement[]): number {
  renewChildren(scrollerOf(strip), children);
  neededElement(`discover-feed-${strip}`).hidden = children.length === 0;
  return children.length;
}

function openCollection(item: DiscoverFeedCard): void {
  openEntity('heji', item);
  // Measured straight after the opening, so the probe tells what the user has in front of them at
  // that moment.
  const panel = neededElement('panel-catalog');
  const { reason, position, top, width, height, botVis } = coverFacts(panel);
  const shown = flag(!panel.hidden);
  const box = { catPos: position, catVis: shown, catT: top, catH: height, catW: width, botVis };
  const told = { blocks: shown, n: shown, empty: flag(!shown), reason };
  probe('discover.feed', { via: 'overlay', ...told, ...box, key: `col-${item.id}` });
}

/** Gives the function that loads them. */
export function createFeedStrips(app: DiscoverContext): () => Promise<void> {
  const once = createSharedRuns<void>();
  // What is on screen now. The listeners look up the tapped item here, so it has to match the
  // painted cards.
  let feed: DiscoverFeed = { daily: [], playlists: [], collections: [] };

  function paint(answer: Partial<DiscoverFeed>, failure?: { reason: string; url: string }): void {
    const columns = dailyColumns(listOf(answer.daily));
    const cardsOf = (rows?: DiscoverFeedCard[]) => rowsOf(rows).filter(({ id }) => id);
    // Replaced before the strips are filled, so a new card finds its item as soon as it can be
    // tapped. The daily list is taken from the columns and so holds just the works that are shown.
    feed = {
      daily: columns.flat(),
      playlists: cardsOf(answer.playlists),
      collections: cardsOf(answer.collections),
    };
    const groups = fill('daily', columns.map(columnOf));
    const [playlists, collections] = (['playlists', 'collections'] as const).map(strip =>
      fill(
        strip,
        feed[strip].map(item => discoverFeedCard(strip, item)),
      ),
    );
    const blocks = [groups, playlists, collections].filter(Boolean).length;
    // Here groups counts columns, so four of them are reported as 12 daily works, while blocks
    // counts the strips that have something to show.
    const counts = { blocks, n: blocks, daily: groups * ROWS, groups, playlists, collections };
    // The failure is spread last, so its reason replaces the plain "empty" that a failed load
    // would otherwise be reported with.
    const outcome = { empty: flag(!blocks), reason: blocks ? 'ok' : 'empty', ...failure };
    probe('discover.feed', { ...counts, ...outcome, key: 'feed' });
  }

  function listen<S extends Strip>(
    strip: S,
    type: string,
    run: (item: DiscoverFeed[S][number]) => unknown,
  ): void {
    // Listens on the scroller, which stays while its cards are renewed, so binding once is enough.
    // A tap beside a button yields no id.
    scrollerOf(strip).addEventListener(type, ({ target }) => {
      const { workId, tingdanId, cid } = (target as Element).closest('button')?.dataset ?? {};
      // An id from the dataset is a string even where the server sent a number, so the comparison
      // is left to sameWork.
      const item = feed[strip].find(other => sameWork(other, { id: workId ?? tingdanId ?? cid }));
      if (item) run(item);
    });
  }
  // A press comes before its click, which gives the work a head start on loading.
  listen('daily', 'pointerdown', work => app.prefetchWork(work));
  listen('daily', 'click', work => app.playHomeWork(work));
  listen('playlists', 'click', ({ id }) => app.openPlaylistFromHome(id));
  listen('collections', 'click', openCollection);

  return () => {
    const url = apiUrl('discover/feed.php');
    // A failure is painted as an answer without rows: it empties and hides the three strips,
    // including what an earlier load had shown.
    return once(url, () => loadBlock<DiscoverFeed>(url, 1, paint, () => paint({}, { reason: 'http', url })));
  };
}
