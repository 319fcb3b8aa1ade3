/** What the pages beside the recommendations load when they come into view, and when they are pulled down. */
import { neededElement } from '../kernel/element';
import { probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { sentenceOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { createSharedRuns } from '../kernel/request/shared-runs';
import { retryLine } from '../kernel/retry-line';
import type { WorkId } from '../kernel/work';
import { browseCard, nothingHere } from './browse-card';
import { type Group, type Named, paintGroups, paintNames } from './directory-view';
import { askHome } from './home-requests';
import type { Home, PageId } from './home-state';
import { createAnswerMemory } from './page-memory';

export interface DirectoryPages {
  /** Loads what is not there yet. */
  visit(page: LatePage): void;
  /** Loads it anew. */
  refresh(page: LatePage): Promise<void>;
}

type LatePage = Exclude<PageId, 'recommend'>;
/**
 * The video page has no grid here; its own shell loads it.
 */
type GridPage = Exclude<LatePage, 'video'>;
type Directory = Exclude<GridPage, 'tingdan'>;

const GRID_PAGES: readonly GridPage[] = ['genre', 'author', 'collection', 'type', 'ancient', 'tingdan'];

interface DirectoryReply extends ServerAnswer {
  groups?: Group[];
  /** Types come without groups. */
  items?: Named[];
}

interface ListsReply extends ServerAnswer {
  items?: { id: WorkId; name?: string; subtitle?: string; count?: number; cover_url?: string }[];
}

const LIMIT_MS = 12_000;
const FAILED = '目录加载失败';
const LISTS_FAILED = '听单加载失败';
const LISTS = 'kind=playlists&page=1&per_page=60';
const LIST_COVER = '/avafav/default_tingdan.png';

export function createDirectoryPages(home: Home): DirectoryPages {
  // `loaded` belongs to the home state and is changed in place; a page marked there is not asked
  // for again by a visit, only by a pull.
  const { ctx, loaded } = home.state;
  /** What the directories show, to leave alone what hasn't changed. */
  const shown = new Map<Directory, string>();
  const once = createSharedRuns<void>();
  const memory = createAnswerMemory<DirectoryReply>('lmrDirCache:v2');
  const grids = Object.fromEntries(
    GRID_PAGES.map(page => [page, neededElement(`home-${page}-grid`)]),
  ) as Record<GridPage, HTMLElement>;

  neededElement('home-btn-my-library').addEventListener('click', () => ctx.openLibrary());

  const ask = <T extends ServerAnswer>(query: string, failed: string) =>
    askHome<T>(`${ctx.api}/catalog.php?${query}`, { pri: 2, failed, timeoutMs: LIMIT_MS });

  function paintDirectory(kind: Directory, reply: DirectoryReply): void {
    // The whole answer is compared as text. When the server repeats what memory has already
    // painted, the grid is left alone, with its open group. Returning before the loading line is
    // hidden does no harm, as the paint that stored this text has hidden it.
    const text = JSON.stringify([reply.groups, reply.items]);
    if (shown.get(kind) === text) return;
    shown.set(kind, text);
    home.tabs.hideLoading(`home-${kind}-loading`);
    const grid = grids[kind];
    const open = (id: WorkId) => home.catalog.openCatalogFromList(kind, id);
    const n =
      kind === 'type'
        ? paintNames(grid, reply.items ?? [], open)
        : paintGroups(grid, reply.groups ?? [], open, kind === 'collection');
    if (kind !== 'type' && kind !== 'collection') return;
    probe(`dir.${kind}-list`, { reason: n ? 'ok' : 'empty', n, hid: n ? 0 : 1, key: kind });
  }

  function paintLists({ items = [] }: ListsReply): void {
    // Without a subtitle the card tells the count, so 12 gives "12 首", while 0 or no count gives
    // an empty line.
    const cards = items.map(({ id, name, subtitle, count, cover_url }) =>
      browseCard({
        target: `tingdan-${id}`,
        title: name || '听单',
        meta: subtitle || (count ? `${count} 首` : ''),
        picture: cover_url || home.tabs.absMedia(LIST_COVER),
        sign: '♫',
        open: () => (id ? ctx.openPlaylist(id) : ctx.openLibrary()),
      }),
    );
    home.tabs.hideLoading('home-tingdan-loading');
    // An empty answer still puts an element into the grid, so a later failure finds something
    // there and leaves it.
    renewChildren(grids.tingdan, cards.length ? cards : [nothingHere()]);
  }

  function tellFailure(page: GridPage, reason: string): void {
    const grid = grids[page];
    const line = `home-${page}-loading`;
    home.tabs.hideLoading(line);
    ctx.toast(reason);
    // What it shows already stays.
    if (grid.childElementCount) return;
    // The grid is emptied first because the retry line counts as content: if it stayed, a second
    // failure would take it for something worth keeping. The page isn't marked as loaded, so the
    // visit asks again.
    const again = () => {
      grid.replaceChildren();
      neededElement(line).hidden = false;
      visit(page);
    };
    grid.replaceChildren(retryLine(reason, again));
  }

  /**
   * Asks for a page's content, once at a time; who comes later waits for the same answer. When that fails,
   * the next visit asks again, and who has pulled hears of it although the page shows something.
   */
  async function load<T extends ServerAnswer>(
    page: GridPage,
    query: string,
    failed: string,
    paint: (reply: T) => void,
    isPulled = false,
  ): Promise<void> {
    // Painting comes before the mark, so a reply that can't be painted leaves the page open for
    // another try. Waiting for `fresh` as well lets its failure reject the run even when `show`
    // has already painted something.
    const renew = async () => {
      const answer = ask<T>(query, failed);
      await answer.show(reply => {
        paint(reply);
        loaded[page] = true;
      });
      await answer.fresh;
    };
    // The catch stands outside the shared run, so each caller judges the failure for itself: a
    // pull that joined a visit's request tells of it, while the visit stays silent if the page is
    // loaded. The promise of `load` therefore resolves after a failed request too.
    try {
      await once(page, renew);
    } catch (error) {
      if (isPulled || !loaded[page]) tellFailure(page, sentenceOf(error, failed));
    }
  }

  function loadDirectory(kind: Directory, isPulled?: boolean): Promise<void> {
    // Stored only after it has been painted, so an answer that makes painting throw is not kept
    // for the next start.
    const paint = (reply: DirectoryReply) => {
      paintDirectory(kind, reply);
      memory.put(kind, reply);
    };
    return load(kind, `kind=${kind}`, FAILED, paint, isPulled);
  }

  /** The page as the user has seen it last, and then as it is now. */
  function visitDirectory(kind: Directory): void {
    if (loaded[kind]) return;
    const known = memory.get(kind);
    if (known) {
      paintDirectory(kind, known);
      // Set before the request below goes out, so that its failure doesn't disturb a page that
      // already shows remembered names.
      loaded[kind] = true;
    }
    void loadDirectory(kind);
  }

  const loadLists = (isPulled?: boolean) => load('tingdan', LISTS, LISTS_FAILED, paintLists, isPulled);

  /** The recommendations at the top of the page. */
  function loadTopStrip(page: GridPage): void {
    // Genres, collections and types have no strip request of their own here; a visit to one of
    // them loads all three.
    if (page === 'author' || page === 'tingdan') void home.strips.load(page);
    else if (page === 'ancient') void home.guji.loadAncientGujiRec();
    else void home.strips.loadGroups();
  }

  function visit(page: LatePage): void {
    if (page === 'video') {
      if (!loaded.video) window.LmrHomeVideoShell?.loadVideoFeed(true);
      return;
    }
    if (page !== 'tingdan') visitDirectory(page);
    else if (!loaded.tingdan) void loadLists();
    // Runs on every visit, even when the grid is loaded and nothing else is asked for.
    loadTopStrip(page);
  }

  return {
    visit,
    async refresh(page) {
      if (page === 'video') return window.LmrHomeVideoShell?.loadVideoFeed(true);
      loadTopStrip(page);
      // Only the grid's answer is waited for; the strip above loads beside it and doesn't hold up
      // the end of the pull.
      await (page === 'tingdan' ? loadLists(true) : loadDirectory(page, true));
    },
  };
}
