/** The page of an author, a genre, a type, a collection or a book, over whatever was open before. */

import { neededElement } from '../kernel/element';
import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import type { FetchError } from '../kernel/request/abort-fetch';
import { createLatest } from '../kernel/request/latest';
import { sentenceOf } from '../kernel/request/message-of';
import { sameWork, type WorkId, type WorkTrack } from '../kernel/work';
import { CHUNK, FIRST } from '../sync/page-sizes';
import { createRecommendButton } from './catalog-recommend-button';
import { type CatalogReply, createCatalogView, type Entity, workLabel } from './catalog-view';
import { askHome } from './home-requests';
import type { Home } from './home-state';
import { createAnswerMemory } from './page-memory';
import { bindTaps } from './recommend-taps';

export interface CatalogPanel {
  /**
   * Starts a new trail of pages, so whatever the panel held before is closed first. An id that is
   * empty, 0 or '0' is ignored.
   */
  openCatalogFromList(kind: string, id: WorkId): void;
  closeCatalog(): void;
  isCatalogOpen(): boolean;
  showPlaying(track: WorkTrack | null): void;
}

/** One page of the panel. */
export interface Catalog {
  kind: string;
  id: WorkId;
  /** Null while nothing is known of it yet. */
  entity: Entity | null;
  /**
   * Its length is the offset of the next chunk, so it has to hold the works from the first one on
   * without gaps.
   */
  items: WorkTrack[];
  /** Works that the server has; more are asked for while fewer are here. */
  total: number;
}

interface Page extends Catalog {
  /** How far it was scrolled when it left the screen. */
  top: number;
  /**
   * Kept so that the page can be painted again with its children when Back returns to it.
   */
  reply?: CatalogReply;
}

const FAILED = '详情加载失败';
const LATE = '详情超时';
const SLOW = '加载慢，正在重试…';
/** How long the page before stays while the next one is on its way. */
const PATIENCE_MS = 300;
/**
 * Has to stay below LIMIT_MS, the timeout handed to the request, or loading would end before the
 * hint could appear.
 */
const SLOW_MS = 8000;
const LIMIT_MS = 12_000;

const newPage = (kind: string, id: WorkId): Page => ({ kind, id, entity: null, items: [], total: 0, top: 0 });
/**
 * Stands in while no page is on screen: its empty kind hides the recommend button and its empty
 * list matches no tap. It is one shared object, so nothing may be written to it.
 */
const CLOSED = newPage('', 0);

/** Each page of the panel is a layer of its own: Back leads out the way that led in. */
const layerAt = (depth: number) => (depth ? `home-catalog-${depth}` : 'home-catalog');

/**
 * Wires the panel and returns its handles. load() brings a page from the trail in `pages` to the
 * screen in `shown`; the hide callbacks of the layers, leaveChild() and forget(), lead back out.
 */
export function createCatalogPanel(home: Home): CatalogPanel {
  const { ctx } = home.state;
  const panel = neededElement('panel-catalog');
  const scroll = panel.querySelector<HTMLElement>('.catalog-page-scroll')!;
  const list = neededElement('home-catalog-works');
  const skeleton = neededElement('home-catalog-loading');
  const slow = neededElement('home-catalog-slow');
  const retry = neededElement('home-catalog-retry');
  // load() and loadMore() share this guard, and after each await they ask isCurrent() before they
  // touch any state.
  const latest = createLatest();
  const memory = createAnswerMemory<CatalogReply>('lmrCatalogCache:v1', { isPersonal: true });
  const view = createCatalogView(openChild);
  const recommend = createRecommendButton(home, () => shown ?? CLOSED);
  /** The open page is the last. Back leads to the one before it. */
  let pages: Page[] = [];
  /** What is on screen. The page before stays there until the open one has come or takes too long. */
  let shown: Page | undefined;
  // Covers the first answer as well as further chunks. It holds back loadMore() but not load(),
  // since a newly opened page may take over from a request that still runs.
  let isLoading = false;

  const isCatalogOpen = () => window.LmrLayers!.isOpen(layerAt(0));

  function mark(isOpen: boolean): void {
    document.body.classList.toggle('lmr-catalog-open', isOpen);
    document.documentElement.classList.toggle('lmr-catalog-open', isOpen);
    if (isOpen) home.slideshow.stopSlideshow();
    else if (!neededElement('panel-home').hidden) {
      home.tabs.showNav(true);
      if (home.tabs.activePage() === 'recommend') home.slideshow.startSlideshow();
    }
  }

  function openPanel(): void {
    // load() calls this for children and retries too, while the bottom layer may be opened only
    // once.
    if (isCatalogOpen()) return;
    window.LmrLayers!.open({
      key: layerAt(0),
      kind: 'page',
      element: panel,
      show: () => mark(true),
      hide: forget,
    });
  }

  /** One page back, to where it was left. */
  function leaveChild(): void {
    pages.pop();
    const page = pages.at(-1);
    // closeCatalog() empties the trail before it closes the layer, so a child that is hidden on
    // that way finds no page here and neither loads nor paints.
    if (!page || !isCatalogOpen()) return;
    // An account change takes the entity from every open page, so the page before may have to be
    // loaded anew.
    if (!page.entity) return void load(page);
    // The child that was left may still be loading; its answer, its slow hint and its retry button
    // must not reach this page.
    stopLoading();
    say('');
    show(page);
  }

  function stopLoading(): void {
    latest.drop();
    // Has to be reset here, because a request that is no longer current returns before it would do
    // so itself.
    isLoading = false;
  }

  function forget(): void {
    stopLoading();
    pages = [];
    // Must go before recommend.sync(), which then reads CLOSED and hides the button.
    shown = undefined;
    window.LmrCatalogWorksScroll?.detach('catalog');
    recommend.sync();
    mark(false);
  }

  function say(text: string, again?: () => void): void {
    slow.textContent = text;
    slow.hidden = !text;
    retry.hidden = !again;
    // Assigned rather than added as a listener, so a retry left from an earlier failure is
    // replaced or removed and one click starts one load.
    retry.onclick = again ?? null;
  }

  // Counts in works, not in pages: kind author, id 7, offset 40 and limit 20 ask for 20 works
  // after the first 40.
  function addressOf({ kind, id }: Pick<Catalog, 'kind' | 'id'>, offset: number, limit: number): string {
    const query = new URLSearchParams({
      kind,
      id: String(id),
      offset: String(offset),
      per_page: String(limit),
    });
    return `${ctx.api}/catalog.php?${query}`;
  }

  const ask = (url: string) => askHome<CatalogReply>(url, { pri: 2, failed: FAILED, timeoutMs: LIMIT_MS });

  /** One answer, be it the one that was kept: a list must not grow twice. */
  const askOnce = (url: string) => ask(url).first();

  // Offset 0 stands for the first load, any other for a further chunk. Without a reply the reason
  // is 'http'. A reply with no works but 3 children still counts as 'ok', because either is enough
  // to fill a page.
  function report(page: Pick<Catalog, 'kind' | 'id'>, offset: number, reply?: CatalogReply): void {
    const n = reply?.items?.length ?? 0;
    const kids = reply?.children?.length ?? 0;
    const reason = !reply ? 'http' : n || kids ? 'ok' : 'empty';
    const asked = { offset, limit: offset ? CHUNK : FIRST, idle: offset ? 0 : 1 };
    const told = { reason, n, kids, empty: n || kids ? 0 : 1, kind: page.kind, ...asked };
    probe(offset ? 'catalog.works.page' : 'home.catalog.load', { ...told, key: `${page.kind}:${page.id}` });
  }

  function show(page: Page): void {
    const isNew = shown !== page;
    // The scroll position has to be read before paint() changes the list. When a fresh answer
    // repaints the same page, this and the scrolling below are skipped, so the reader stays in
    // place.
    if (isNew) leaveScreen();
    shown = page;
    skeleton.hidden = true;
    // The reply holds the first chunk only; the page's own list may have grown since and takes its
    // place.
    view.paint(page.kind, { ...page.reply, items: page.items });
    recommend.sync();
    const wiring = { state: page, scrollEl: scroll, listEl: list, fetchMore: loadMore };
    window.LmrCatalogWorksScroll?.wireCatalog(wiring);
    if (isNew) scroll.scrollTop = page.top;
  }

  function leaveScreen(): void {
    if (shown) shown.top = scroll.scrollTop;
    shown = undefined;
  }

  function take(page: Page, reply: CatalogReply): void {
    // Without an entity in the answer the page gets one that holds just its id, so it counts as
    // known when Back returns to it.
    const { kind = page.kind, entity = { id: page.id }, items = [], pagination } = reply;
    // Without a total the works that came are taken for all there are: 20 items and no pagination
    // give 20.
    const total = pagination?.total ?? items.length;
    Object.assign(page, { kind: kind || page.kind, id: entity.id || page.id, entity, items, total, reply });
    show(page);
  }

  function clear(): void {
    leaveScreen();
    view.clear('加载中…');
    recommend.sync();
    skeleton.hidden = false;
  }

  /** What is on screen stays until there is something better, or until it has taken too long. */
  async function load(page: Page): Promise<void> {
    const isCurrent = latest.begin();
    // Both parts are needed: a later load sets isLoading again, and a finished one may still be
    // the current one.
    const isWaiting = () => isCurrent() && isLoading;
    const name = `${page.kind}:${page.id}`;
    isLoading = true;
    openPanel();
    say('');
    const known = memory.get(name);
    // A kept answer is painted at once, though the request still runs. An empty screen shows the
    // skeleton at once, and otherwise the page before stays for PATIENCE_MS.
    if (known) take(page, known);
    else if (!shown) clear();
    else setTimeout(() => isWaiting() && clear(), PATIENCE_MS);
    setTimeout(() => isWaiting() && say(SLOW), SLOW_MS);
    try {
      // The callback sets the page whole instead of adding to it, so it can run for a kept answer
      // and again for a fresh one.
      await ask(addressOf(page, 0, FIRST)).show(reply => {
        if (!isCurrent()) return;
        say('');
        take(page, reply);
        memory.put(name, reply);
        report(page, 0, reply);
      });
    } catch (error) {
      if (!isCurrent()) return;
      const isLate = (error as FetchError).code === 'LIST_TIMEOUT';
      ctx.toast(sentenceOf(error, FAILED));
      // The nearest page that is known returns if the screen was cleared meanwhile. If something
      // still stands there, it is left alone.
      const last = pages.filter(({ entity }) => entity).at(-1);
      if (!shown && last) show(last);
      else if (!shown) view.clear('详情');
      // The retry loads the same page object, so the trail and its layers stay as they are.
      say(isLate ? LATE : FAILED, () => void load(page));
      report(page, 0);
    }
    if (!isCurrent()) return;
    isLoading = false;
    skeleton.hidden = true;
  }

  async function loadMore(): Promise<void> {
    const page = shown;
    // This also holds while load() shows a kept answer and awaits the fresh one, which would
    // replace the list and lose the chunk just added.
    if (isLoading || !page) return;
    const isCurrent = latest.begin();
    const offset = page.items.length;
    isLoading = true;
    try {
      const reply = await askOnce(addressOf(page, offset, CHUNK));
      if (!isCurrent()) return;
      const items = reply.items ?? [];
      // A new array, because the first one still belongs to the page's reply and pushing into it
      // would lengthen that as well.
      page.items = [...page.items, ...items];
      // A page on screen has an entity: each call of show() comes from take() or after a check for
      // one.
      view.append(items, page.entity!);
      report(page, offset, reply);
    } catch (error) {
      if (!isCurrent()) return;
      ctx.toast(sentenceOf(error, FAILED));
      report(page, offset);
    }
    isLoading = false;
  }

  // With A and B in the trail and B still loading, a tap that opens C makes it A and C without a
  // further layer, so one step back leads to A.
  function openChild(kind: string, id: WorkId): void {
    const page = newPage(kind, id);
    // A second tap may come before the first has led away.
    if (shown === pages.at(-1)) {
      // Read before the push, so the number in the key is the index that the new page gets: the
      // first child is 1. The back button counts on this.
      const key = layerAt(pages.length);
      pages.push(page);
      window.LmrLayers!.open({ key, kind: 'step', element: panel, hide: leaveChild });
    } else pages.splice(-1, 1, page);
    void load(page);
  }

  function closeCatalog(): void {
    pages = [];
    window.LmrLayers!.close(layerAt(0));
  }

  function playAll(): void {
    if (!shown) return;
    const { kind, id, entity, items } = shown;
    void window.LmrCatalogWorksScroll?.playCatalogAll({
      kind,
      id,
      entity,
      loaded: items,
      catalogGet: askOnce,
      // Keeps to the kind and id of the page on which playing began, even if another page is shown
      // by the time more works are asked for.
      catalogUrl: (_kind, _id, offset, limit) => addressOf({ kind, id }, offset, limit),
      toast: ctx.toast,
      playQueue: ctx.playQueue,
    });
  }

  // Staff are offered more on it than others.
  onAccountChange(({ from }) => {
    const page = pages.at(-1);
    if (!from || !page) return;
    // Comes before the entities are dropped, as a page on screen must have one. Without them
    // load() cannot fall back to what the former account was shown.
    clear();
    for (const known of pages) known.entity = null;
    void load(page);
  });
  // Closes the top layer only. With three pages open that is number 2, which leads to the second
  // page; with one page it is the bottom layer, and the panel closes.
  neededElement('home-catalog-back').addEventListener('click', () =>
    window.LmrLayers!.close(layerAt(pages.length - 1)),
  );
  neededElement('home-catalog-play-all').addEventListener('click', playAll);
  bindTaps(list, touched => {
    const id = touched.closest<HTMLElement>('.catalog-work-row')?.dataset['workId'];
    const { items } = shown ?? CLOSED;
    const index = items.findIndex(other => sameWork(other, { id }));
    const work = items[index];
    // A row whose work is not in the list gives index -1 and thus no work, so the touch does
    // nothing.
    if (!id || !work) return null;
    // Has to be asked before the row's own tap, since this button lies inside the row. Its
    // separate key tells the two taps apart.
    if (touched.closest('.catalog-work-add')) {
      return { key: `add-${id}`, tap: () => window.LumoraLibrary?.showAddSheet(work.id, workLabel(work)) };
    }
    return {
      key: id,
      press: () => ctx.prefetchWork(work, { armEngine: 1, press: 1 }),
      // The player gets the works loaded so far and starts at the one that was touched.
      tap: () => void ctx.playQueue(items, index),
    };
  });

  return {
    openCatalogFromList(kind, id) {
      if (!id || id === '0') return;
      // Has to come before the new page is set, because closing empties `pages`.
      closeCatalog();
      const page = newPage(kind, id);
      pages = [page];
      void load(page);
    },
    closeCatalog,
    isCatalogOpen,
    showPlaying: view.showPlaying,
  };
}
