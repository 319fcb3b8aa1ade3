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
  openCatalogFromList(kind: string, id: WorkId): void;
  closeCatalog(): void;
  isCatalogOpen(): boolean;
  showPlaying(track: WorkTrack | null): void;
}

/** What the panel shows. */
export interface Catalog {
  kind: string;
  id: WorkId;
  /** Null while nothing is known of it yet. */
  entity: Entity | null;
  items: WorkTrack[];
  /** Works that the server has; more are asked for while fewer are here. */
  total: number;
}

const FAILED = '详情加载失败';
const LATE = '详情超时';
const SLOW = '加载慢，正在重试…';
/** How long the page before stays while the next one is on its way. */
const PATIENCE_MS = 300;
const SLOW_MS = 8000;
const LIMIT_MS = 12_000;
const CLOSED: Catalog = { kind: '', id: 0, entity: null, items: [], total: 0 };

/** Each page of the panel is a layer of its own: Back leads out the way that led in. */
const layerAt = (depth: number) => (depth ? `home-catalog-${depth}` : 'home-catalog');

/** A page of the panel, and how far it was scrolled. */
interface Place extends Pick<Catalog, 'kind' | 'id'> {
  top: number;
}

export function createCatalogPanel(home: Home): CatalogPanel {
  const { ctx } = home.state;
  const panel = neededElement('panel-catalog');
  const scroll = panel.querySelector<HTMLElement>('.catalog-page-scroll')!;
  const list = neededElement('home-catalog-works');
  const skeleton = neededElement('home-catalog-loading');
  const slow = neededElement('home-catalog-slow');
  const retry = neededElement('home-catalog-retry');
  const latest = createLatest();
  const memory = createAnswerMemory<CatalogReply>('lmrCatalogCache:v1', { isPersonal: true });
  const view = createCatalogView(openChild);
  const recommend = createRecommendButton(home, () => catalog);
  let catalog = CLOSED;
  /** The page that is open, or on its way. */
  let wanted: Pick<Catalog, 'kind' | 'id'> = CLOSED;
  /** Where Back leads from a book's section or the like, the nearest last. */
  let before: Place[] = [];
  let isLoading = false;
  let lastReply: CatalogReply | undefined;
  /** Brings back the page that made room for one that is still on its way. */
  let putBack: (() => void) | undefined;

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
    if (isCatalogOpen()) return;
    window.LmrLayers!.open({
      key: layerAt(0),
      kind: 'page',
      element: panel,
      show: () => mark(true),
      hide: forget,
    });
  }

  /** One page back. */
  function leaveChild(): void {
    const last = before.pop();
    if (last && isCatalogOpen()) void open(last.kind, last.id, last.top);
  }

  function forget(): void {
    latest.drop();
    before = [];
    catalog = CLOSED;
    putBack = undefined;
    isLoading = false;
    window.LmrCatalogWorksScroll?.detach('catalog');
    recommend.sync();
    mark(false);
  }

  function say(text: string, again?: () => void): void {
    slow.textContent = text;
    slow.hidden = !text;
    retry.hidden = !again;
    retry.onclick = again ?? null;
  }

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

  function report(page: Pick<Catalog, 'kind' | 'id'>, offset: number, reply?: CatalogReply): void {
    const n = reply?.items?.length ?? 0;
    const kids = reply?.children?.length ?? 0;
    const reason = !reply ? 'http' : n || kids ? 'ok' : 'empty';
    const asked = { offset, limit: offset ? CHUNK : FIRST, idle: offset ? 0 : 1 };
    const told = { reason, n, kids, empty: n || kids ? 0 : 1, kind: page.kind, ...asked };
    probe(offset ? 'catalog.works.page' : 'home.catalog.load', { ...told, key: `${page.kind}:${page.id}` });
  }

  function bindPaging(): void {
    const state = catalog;
    window.LmrCatalogWorksScroll?.wireCatalog({ state, scrollEl: scroll, listEl: list, fetchMore: loadMore });
  }

  function paint({ kind, id }: Pick<Catalog, 'kind' | 'id'>, reply: CatalogReply): void {
    const { entity = { id }, items = [], pagination } = reply;
    const total = pagination?.total ?? items.length;
    catalog = { kind: reply.kind || kind, id: entity.id || id, entity, items, total };
    lastReply = reply;
    putBack = undefined;
    skeleton.hidden = true;
    view.paint(catalog.kind, reply);
    recommend.sync();
    bindPaging();
  }

  function clear(): void {
    const held = catalog;
    const top = scroll.scrollTop;
    if (held.entity) {
      putBack = () => {
        paint(held, { ...lastReply, items: held.items });
        scroll.scrollTop = top;
      };
    }
    catalog = CLOSED;
    view.clear('加载中…');
    recommend.sync();
    skeleton.hidden = false;
  }

  /** What is on screen stays until there is something better, or until it has taken too long. */
  async function open(kind: string, id: WorkId, top = 0): Promise<void> {
    const page = { kind, id };
    wanted = page;
    const isCurrent = latest.begin();
    const isWaiting = () => isCurrent() && isLoading;
    isLoading = true;
    openPanel();
    say('');
    let isShown = false;
    const show = (reply: CatalogReply) => {
      paint(page, reply);
      if (!isShown) scroll.scrollTop = top;
      isShown = true;
    };
    const known = memory.get(`${kind}:${id}`);
    if (known) show(known);
    else if (!catalog.entity) clear();
    else setTimeout(() => isWaiting() && clear(), PATIENCE_MS);
    setTimeout(() => isWaiting() && say(SLOW), SLOW_MS);
    try {
      await ask(addressOf(page, 0, FIRST)).show(reply => {
        if (!isCurrent()) return;
        say('');
        show(reply);
        memory.put(`${kind}:${id}`, reply);
        report(page, 0, reply);
      });
    } catch (error) {
      if (!isCurrent()) return;
      const isLate = (error as FetchError).code === 'LIST_TIMEOUT';
      ctx.toast(sentenceOf(error, FAILED));
      putBack?.();
      if (!catalog.entity) view.clear('详情');
      say(isLate ? LATE : FAILED, () => void open(kind, id));
      report(page, 0);
    }
    if (!isCurrent()) return;
    isLoading = false;
    skeleton.hidden = true;
  }

  async function loadMore(): Promise<void> {
    if (isLoading) return;
    const isCurrent = latest.begin();
    const offset = catalog.items.length;
    isLoading = true;
    try {
      const reply = await askOnce(addressOf(catalog, offset, CHUNK));
      if (!isCurrent()) return;
      const items = reply.items ?? [];
      catalog = { ...catalog, items: [...catalog.items, ...items] };
      view.append(items, catalog.entity!);
      bindPaging();
      report(catalog, offset, reply);
    } catch (error) {
      if (!isCurrent()) return;
      ctx.toast(sentenceOf(error, FAILED));
      report(catalog, offset);
    }
    isLoading = false;
  }

  function openChild(kind: string, id: WorkId): void {
    const { kind: from, id: fromId } = catalog;
    const last = before.at(-1);
    // A second tap may come before the first has led away.
    if (last?.kind !== from || last.id !== fromId) {
      before.push({ kind: from, id: fromId, top: scroll.scrollTop });
      window.LmrLayers!.open({ key: layerAt(before.length), kind: 'step', element: panel, hide: leaveChild });
    }
    void open(kind, id);
  }

  function closeCatalog(): void {
    before = [];
    window.LmrLayers!.close(layerAt(0));
  }

  function playAll(): void {
    const { kind, id, entity, items } = catalog;
    void window.LmrCatalogWorksScroll?.playCatalogAll({
      kind,
      id,
      entity,
      loaded: items,
      catalogGet: askOnce,
      catalogUrl: (_kind, _id, offset, limit) => addressOf(catalog, offset, limit),
      toast: ctx.toast,
      playQueue: ctx.playQueue,
    });
  }

  // Staff are offered more on it than others.
  onAccountChange(({ from }) => {
    if (!from || !isCatalogOpen()) return;
    const top = scroll.scrollTop;
    clear();
    putBack = undefined;
    void open(wanted.kind, wanted.id, top);
  });
  neededElement('home-catalog-back').addEventListener('click', () =>
    window.LmrLayers!.close(layerAt(before.length)),
  );
  neededElement('home-catalog-play-all').addEventListener('click', playAll);
  bindTaps(list, touched => {
    const id = touched.closest<HTMLElement>('.catalog-work-row')?.dataset['workId'];
    const index = catalog.items.findIndex(work => sameWork(work, { id }));
    const work = catalog.items[index];
    if (!id || !work) return null;
    if (touched.closest('.catalog-work-add')) {
      return { key: `add-${id}`, tap: () => window.LumoraLibrary?.showAddSheet(work.id, workLabel(work)) };
    }
    return {
      key: id,
      press: () => ctx.prefetchWork(work, { armEngine: 1, press: 1 }),
      tap: () => void ctx.playQueue(catalog.items, index),
    };
  });

  return {
    openCatalogFromList(kind, id) {
      if (!id || id === '0') return;
      closeCatalog();
      void open(kind, id);
    },
    closeCatalog,
    isCatalogOpen,
    showPlaying: view.showPlaying,
  };
}
