/** One listening list: its cover, who made it, and its works. */

import { watchAccount } from '../kernel/account';
import { element } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { renewRows } from '../kernel/renew-children';
import { createLatest } from '../kernel/request/latest';
import { sentenceOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { rowsOf } from '../kernel/text/ragged';
import { toast } from '../kernel/toast';
import { sameWork, type WorkId, type WorkTrack } from '../kernel/work';
import { demand, LOAD_FAILED, REFUSED } from './ask';
import { CHUNK, FIRST } from './page-sizes';
import { bindHero, clearHero, paintHero } from './playlist-hero';
import type { Playlist } from './playlists';
import { runOnTap } from './run-on-tap';
import { emptyRow, waitingRow, workRow } from './work-row';

interface PlaylistAnswer extends ServerAnswer {
  playlist: Playlist;
  items?: WorkTrack[];
  total?: number;
}

type Origin = 'library' | 'home';

/**
 * Serves as state and as identity: loadMore fills it in place, while openings and removals hand
 * show a new object.
 */
interface Shown {
  playlist: Playlist;
  /** The works fetched so far. */
  items: WorkTrack[];
  /**
   * Above items.length while there is more to load.
   */
  total: number;
  from: Origin;
}

/** A slower answer gets a page to arrive on. */
const PATIENCE_MS = 300;
const LAYER = 'playlist-detail';
const OPEN_CLASS = 'lmr-playlist-open';

const opening = createLatest();
/** Another opening is another object: that is how a late page of works knows that it is late. */
let shown: Shown | null = null;

const store = () => window.LumoraOfflineStore!;
const works = () => element('playlist-tracks')!;

async function fetchWorks(id: WorkId, offset: number, limit: number): Promise<PlaylistAnswer> {
  const query = new URLSearchParams({ id: String(id), offset: String(offset), per_page: String(limit) });
  const answer = await demand<PlaylistAnswer>(`api/library/playlist.php?${query}`, undefined, LOAD_FAILED);
  return { ...answer, items: rowsOf(answer.items) };
}

/** The phone's copy at once, then as the server has it. Never rejects. */
export async function openPlaylist(id: WorkId, { from = 'home' }: { from?: Origin } = {}): Promise<void> {
  if (!id) return;
  // Before the first wait, so that a newer opening also overtakes one that is still reading its
  // copy.
  const isCurrent = opening.begin();
  const report = (reason: string, n: number) =>
    probe('library.playlist.open', { reason, n, empty: n ? 0 : 1, key: `pl:${id}` });

  const copy = await store()
    .getPlaylistDetail(id)
    .catch(() => null);
  if (!isCurrent()) return;
  if (copy?.playlist) {
    const { playlist, items } = copy;
    // The total is the copy's own: with 20 stored works nothing more loads until the server's
    // total is known.
    show({ playlist, items: items.slice(0, FIRST), total: items.length, from });
  }
  // A list already on show stays there instead of giving way to the waiting page.
  const patience = setTimeout(() => isCurrent() && !shown && showWaiting(), PATIENCE_MS);
  let answer: PlaylistAnswer;
  try {
    answer = await fetchWorks(id, 0, FIRST);
  } catch (error) {
    if (!isCurrent()) return;
    report('http', 0);
    if (!shown) close();
    // With a copy of this very list on show the failure stays quiet; with another list or none the
    // user is told.
    if (!sameWork(shown?.playlist, { id })) toast(sentenceOf(error, '无法打开听单'));
    return;
  } finally {
    clearTimeout(patience);
  }
  if (!isCurrent()) return;
  // Without a total the first page counts as the whole list.
  const { playlist, items = [], total = items.length } = answer;
  const list = { playlist, items, total, from };
  show(list);
  report('ok', items.length);
  keepCopy(list);
}

/** The first page, for the next opening. */
function keepCopy({ playlist, items }: Shown): void {
  store()
    .setPlaylistDetail(playlist.id, { playlist, items: items.slice(0, FIRST) })
    .catch(() => {});
}

function showWaiting(): void {
  clearHero();
  works().replaceChildren(waitingRow());
  open();
}

function show(list: Shown): void {
  // Before the rows are made: workOf reads it to decide on the remove button.
  shown = list;
  renewRows(works(), list.items.length ? list.items.map(workOf) : [emptyRow('听单为空')]);
  open();
  paintHero(list.playlist);
  const scrollEl = works().parentElement!;
  window.LmrCatalogWorksScroll!.attach('playlist', {
    scrollEl,
    listEl: works(),
    rows: '.work-row',
    // Bound to this list and not to `shown`; each show attaches again with its own.
    hasMore: () => list.items.length < list.total,
    loadMore: () => loadMore(list),
  });
}

function mark(isOpen: boolean): void {
  document.documentElement.classList.toggle(OPEN_CLASS, isOpen);
  document.body.classList.toggle(OPEN_CLASS, isOpen);
}

function open(): void {
  // The server's answer replaces the copy on a page that is already open, and the reader's place
  // must hold.
  if (window.LmrLayers!.isOpen(LAYER)) return;
  works().parentElement!.scrollTop = 0;
  window.LmrLayers!.open({
    key: LAYER,
    kind: 'page',
    element: element('panel-playlist')!,
    show() {
      mark(true);
      window.LmrHomeShell?.onHomeTabHide?.();
    },
    hide() {
      // Makes openings under way stale, so that a late answer can't open the page again.
      opening.drop();
      shown = null;
      window.LmrCatalogWorksScroll!.detach('playlist');
      mark(false);
      if (document.body.classList.contains('lmr-tab-home')) window.LmrHomeShell?.onHomeTabShow?.();
    },
  });
}

const close = () => void window.LmrLayers!.close(LAYER);

/**
 * The offset is the number of works held: 20 ask for the chunk from 20 on, and 50 more make the
 * next offset 70.
 */
async function loadMore(list: Shown): Promise<void> {
  const offset = list.items.length;
  const key = `pl:${list.playlist.id}`;
  const report = (reason: string, n: number) =>
    probe('catalog.works.page', { reason, n, offset, limit: CHUNK, idle: 0, key });
  try {
    const { items = [], total = list.total } = await fetchWorks(list.playlist.id, offset, CHUNK);
    // Also drops a chunk asked for before a removal, since remove shows a new object; its offset
    // no longer fits the shorter list.
    if (list !== shown) return;
    list.items.push(...items);
    list.total = total;
    works().append(...items.map(workOf));
    report(items.length ? 'ok' : 'empty', items.length);
  } catch (error) {
    if (list !== shown) return;
    report('http', 0);
    toast(sentenceOf(error, '详情加载失败'));
  }
}

function workOf(work: WorkTrack): HTMLElement {
  const row = workRow(work, work.duration_label ?? '', () => playFrom(work));
  // A list opened from the home page gets no remove buttons, even for its maker.
  if (shown?.playlist.is_mine && shown.from === 'library') {
    const button = toElement(html`
      <button class="library-track-remove lmr-close" type="button" aria-label="从听单移除">×</button>`);
    runOnTap(button, () => remove(work));
    row.append(button);
  }
  return row;
}

/** Plays the works fetched so far, from the given one. */
function playFrom(work: WorkTrack | undefined): void {
  const { playlist, items } = shown!;
  // Play all on an empty list passes items[0], which is undefined.
  if (!work) return toast('听单为空');
  const source = { type: 'tingdan', playAll: true, id: playlist.id, name: playlist.name || '当前听单' };
  const index = items.findIndex(item => sameWork(item, work));
  // A copy, since loadMore goes on filling items.
  void window.LmrContentApp?.playQueue([...items], index, source);
}

/** The rows around it stay where they are. */
async function remove(work: WorkTrack): Promise<void> {
  // Kept from before the wait, in which the page may close or turn to another list.
  const { id } = shown!.playlist;
  const sameAccount = watchAccount();
  try {
    await window.LumoraLibrary!.changePlaylists('remove_track', { tingdan_id: id, track_id: work.id });
  } catch (error) {
    return sameAccount() ? toast(sentenceOf(error, REFUSED)) : undefined;
  }
  if (!sameAccount()) return;
  toast('已从听单移除');
  if (!shown || !sameWork(shown.playlist, { id })) return;
  // Filtered from what is shown now, so works that loadMore added during the wait stay.
  const items = shown.items.filter(item => !sameWork(item, work));
  show({ ...shown, items, total: shown.total - 1 });
  keepCopy(shown);
  // Tops up a first page that has run short: 19 works of 129 are under 20, so it is fetched again,
  // while 4 of 4 are all there is.
  if (items.length < Math.min(FIRST, shown.total)) await openPlaylist(id, { from: shown.from });
}

/** A list that is open shows what its last viewer may do with it, and may be their own. */
function forgetList(): void {
  // An opening that still waits without a page has no hide to drop it.
  opening.drop();
  close();
  clearHero();
  works().replaceChildren();
}

export function bindPlaylistPage(): void {
  // Without a `from` no account has been left, and the page stays as it is.
  onAccountChange(({ from }) => void (from && forgetList()));
  element('btn-playlist-back')!.addEventListener('click', close);
  element('btn-playlist-play-all')!.addEventListener('click', () => playFrom(shown!.items[0]));
  // Given as a function, because `shown` keeps being replaced.
  bindHero(() => shown?.playlist);
}
