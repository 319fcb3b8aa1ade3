/*
 * Drives the playlist sheet from the outside, by taps, scrolls and player events, against a fake
 * server that cuts windows out of a shelf of sixty works. A test mostly starts the server, opens
 * the sheet on a work and then reads the rows, the requests sent and the window globals that say
 * what playback goes on with. Those globals and the markup are set up afresh before each test,
 * because the sheet shares them with the player. Several tests measure rows and pages, so they
 * need a browser that does layout. Where an expectation follows a tap without a wait, that the
 * effect is immediate is part of the test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Answer, fakeServer, noNetwork } from '../../../test/fake-server';
import { mountMarkup } from '../../../test/page';
import { QUIET_APP } from '../../../test/quiet-app';
import { emitPageEvent, onPageEvent } from '../../kernel/page-events';
import type { WorkTrack } from '../../kernel/work';
import { installFetchLane } from '../../lanes/fetch-lane';
import { installLayers } from '../../native/layers/overlay-stack';
import { plays } from '../../sync/list-storage';
import { snapshotOf } from '../../sync/user-lists';
import { installPlayBinding } from '../core/address/play-url-binding';
import type { PlayerCore } from '../core/player-core';
import { setUpPlayer } from '../core/player-fixture';
import { installPlayerSheets } from '../sheets/player-sheets';
import { installCatalogIndex } from './catalog-index';
import { createMiniBar, type MiniBar } from './mini-player-bar';
import { OWN_LISTS } from './playlist-tabs';

/** A shelf of the catalogue with sixty works, and an author who wrote the first two. */
const SHELF: WorkTrack[] = Array.from({ length: 60 }, (_, i) => ({
  id: i + 1,
  title: `第${i + 1}篇`,
  cid: 3,
}));
/**
 * Work 30 has more than ten neighbours on either side, so the first window around it is whole:
 * works 20 to 40, which makes 21 rows.
 */
const WORK = SHELF[29]!;
const AUTHOR = { zid: 7, author_name: '王维' };

let core: PlayerCore;
let bar: MiniBar;
const onPlayQueue = vi.fn(async () => true);
const $ = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const page = (tab: string) => $(`.mini-queue-page[data-tab="${tab}"]`);
const titles = (tab: string) =>
  Array.from(page(tab).querySelectorAll('.mini-queue-item-title'), node => node.textContent);
const tapTab = (tab: string) => $(`.mini-queue-tab[data-tab="${tab}"]`).click();

/**
 * Answers as the catalogue does, with ids one above their index. Around work 30, `at` is 29 and
 * the slice 19 to 40 gives works 20 to 40. Before work 20 the slice would start at -1, so it is
 * held at 0 and gives the 19 works that are left. After work 40 it gives works 41 to 60.
 */
function shelfWindow(url: string): Answer {
  const query = new URL(url).searchParams;
  const at = Number(query.get('around_id') ?? query.get('anchor_id')) - 1;
  const [from, to] = { before: [at - 20, at], after: [at + 1, at + 21] }[query.get('dir') ?? ''] ?? [
    at - 10,
    at + 11,
  ];
  // An author's first window holds both works already, so a request for more in either direction
  // gets an empty list.
  const ofAuthor = query.has('dir') ? [] : SHELF.slice(0, 2);
  const works = query.has('zid') ? ofAuthor : SHELF.slice(Math.max(0, from!), to);
  return { success: true, items: works };
}

/**
 * Routes that a test passes are spread last and so replace the default of the same name.
 */
const server = (routes: Record<string, Answer | (() => Answer | Promise<Answer>)> = {}) =>
  fakeServer({
    'works.php': ({ url }) => shelfWindow(url),
    'history.php': { success: true, items: [SHELF[4]!, SHELF[5]!] },
    'favorites.php': { success: true, items: [SHELF[7]!, SHELF[8]!] },
    ...routes,
  });

beforeEach(async () => {
  await mountMarkup('player-shell/mini/mini-player.html');
  await mountMarkup('player-shell/full/full-player.html');
  document.body.className = '';
  // These outlive a test on `window`. A chosen tab left over from the last one would change where
  // the next sheet opens.
  for (const name of ['__lmrUserQueueTab', '__lmrUserQueueItems', '__LMR_TINGDAN__'] as const) {
    delete window[name];
  }
  ({ core } = setUpPlayer());
  window.LMR_CONTENT_CONFIG = {
    contentApiBase: `${location.origin}/api/content`,
    mediaBase: 'https://m.example',
  } as Window['LMR_CONTENT_CONFIG'];
  window.LumoraNativeApp = {
    ...QUIET_APP,
    // The user is signed in, because rows of the own lists are taken from the phone's store for
    // members only.
    currentUser: () => ({ logged_in: true, id: 1 }),
    fetchJson: async (path: string) => (await fetch(`/${path}`)).json(),
  } as unknown as Window['LumoraNativeApp'];
  installFetchLane();
  installPlayBinding();
  installLayers();
  onPlayQueue.mockClear();
  installPlayerSheets();
  bar = createMiniBar({ core, images: {}, sleepTimer: null, onExpand() {}, onPlayQueue });
});

/**
 * Emits the event alone and hands the core no queue. A test that depends on the queue submits one
 * itself.
 */
const play = (track: WorkTrack) => core.emit('trackchange', track);

/**
 * The class comes some time after `openQueue` returns, so the helper waits for it before a test
 * looks at the sheet.
 */
async function open(track: WorkTrack = WORK): Promise<void> {
  play(track);
  bar.openQueue();
  await vi.waitFor(() => expect($('#mini-queue-sheet').classList).toContain('is-open'));
}

/** How far the row of what plays is from the middle of its page. */
function offCentre(tab: string): number {
  // In viewport coordinates a row at top 300 with height 40 has its middle at 320. A page at top
  // 100 with height 440 has it there too, which makes the distance 0.
  const middle = (element: Element) => {
    const { top, height } = element.getBoundingClientRect();
    return top + height / 2;
  };
  return Math.abs(middle(page(tab).querySelector('.is-active')!) - middle(page(tab)));
}

test('the sheet opens on the shelf of the work, with the work in its middle', async () => {
  server();
  await open();
  await vi.waitFor(() => expect(titles('genre')).toHaveLength(21));
  expect(page('genre').querySelector('.is-active')!.textContent).toContain('第30篇');
  expect(offCentre('genre')).toBeLessThan(2);

  // The rows begin with work 20, so index 11 is work 31, the one after what plays. The whole
  // window is handed on with that index, not the single row.
  page('genre').querySelectorAll<HTMLElement>('.mini-queue-item')[11]!.click();
  const source = { keepTingdan: true, listPick: true };
  expect(onPlayQueue).toHaveBeenCalledWith(SHELF.slice(19, 40), 11, source);
  expect([window.__lmrUserQueueTab, window.__lmrUserQueueItems?.length]).toEqual(['genre', 21]);
});

test('a work that was stored without its shelves has them all the same, also without a network', async () => {
  // The genre's name stands in the stored index only. The sheet is opened with a snapshot made
  // from an id and a title, so the name on the tab has to come from storage.
  const items = Object.fromEntries(SHELF.map(work => [work.id, { ...work, genre_name: '诗' }]));
  const index = { since: '', items, order: Object.keys(items) };
  localStorage.setItem('lmr_catalog_index_v1', JSON.stringify(index));
  onTestFinished(() => localStorage.removeItem('lmr_catalog_index_v1'));
  // Seconds later it asks for changes, which would reach another test.
  vi.useFakeTimers();
  installCatalogIndex();
  vi.useRealTimers();
  // Without this route no server can supply the shelf, and the 21 rows counted below must come
  // from the phone.
  server({ 'works.php': noNetwork });
  await open(snapshotOf({ id: WORK.id, title: WORK.title! }));
  expect($('.mini-queue-tab.is-active').textContent).toBe('诗');
  expect(titles('genre')).toHaveLength(21);
});

test('what plays is looked for on other shelves, until the user chooses a list', async () => {
  server();
  // The history on the fake server holds works 5 and 6 but not work 30, so the search has to move
  // on to the genre.
  window.__lmrUserQueueTab = 'history';
  await open();
  await vi.waitFor(() => expect($('.mini-queue-tab.is-active').dataset['tab']).toBe('genre'));
  await vi.waitFor(() => expect(titles('genre')).toHaveLength(21));

  // The favourites lack work 30 as well. The tap ends the search, so the sheet stays here instead
  // of sliding back to a shelf that has it.
  tapTab('favorite');
  await vi.waitFor(() => expect(titles('favorite')).toEqual(['第8篇', '第9篇']));
  expect($('.mini-queue-tab.is-active').dataset['tab']).toBe('favorite');
  expect(window.__lmrUserQueueItems).toEqual([SHELF[7], SHELF[8]]);
});

test('a shelf grows at the end that the user comes near, and stays where it is', async () => {
  const sent = server();
  await open();
  await vi.waitFor(() => expect(titles('genre')).toHaveLength(21));
  // Close to the upper end, which makes the page ask for what comes before work 20. The 19 works
  // found there and the 21 on show make 40.
  page('genre').scrollTop = 20;
  const place = () => {
    const row = page('genre').querySelector('[data-id="22"]')!;
    return row.getBoundingClientRect().top - page('genre').getBoundingClientRect().top;
  };
  // Measured before the answer can arrive. Nineteen rows are then put in above row 22, and without
  // a correction of the scroll position it would be pushed down by their height.
  const before = place();
  await vi.waitFor(() => expect(titles('genre')).toHaveLength(40));
  expect(titles('genre')[0]).toBe('第1篇');
  expect(place()).toBeCloseTo(before, 0);

  window.__lmrUserQueueTab = 'genre';
  bar.closeQueue(true);
  // Work 40 is now the last row of the chosen list. The sheet is closed, yet the shelf must grow
  // to 60, or playback would have nothing to go on with.
  play(SHELF[39]!);
  await vi.waitFor(() => expect(window.__lmrUserQueueItems).toHaveLength(60));
  // One request went out for each end of the shelf, which shows that neither was asked for twice.
  expect(sent.filter(({ url }) => url.includes('anchor_id'))).toHaveLength(2);
});

test('plays that the phone knows show at once, and stay without a network', async () => {
  // The history can't be reached at all, while the favourites are answered with a failure that has
  // no text. The page then falls back on its own sentence.
  server({ 'history.php': noNetwork, 'favorites.php': { success: false, message: '' } });
  plays().write([{ ...SHELF[1]!, playback_url: '', played_at: 1 }]);
  await open();
  tapTab('history');
  // No wait here: the stored play must be on show as soon as the tap is done. The pause after it
  // gives the failed request time to do harm.
  expect(titles('history')).toEqual(['第2篇']);
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(titles('history')).toEqual(['第2篇']);

  window.__lmrUserQueueItems = SHELF;
  tapTab('favorite');
  await vi.waitFor(() => expect(page('favorite').textContent).toContain('收藏加载失败'));
  // `toBe` compares identity. A list that failed to load must leave the queue of the earlier
  // choice as it is, not put an empty or copied one in its place.
  expect(window.__lmrUserQueueItems).toBe(SHELF);
  server();
  page('favorite').querySelector('button')!.click();
  await vi.waitFor(() => expect(titles('favorite')).toHaveLength(2));
});

// The three answers end differently: a message that speaks of signing in becomes an empty list
// with an invitation, an empty success gets the list's own words for empty, and a technical
// message is replaced by a sentence for the user.
test.each([
  ['a guest', { success: false, message: '请先登录' }, '登录后查看收藏'],
  ['nobody', { success: true, items: [] }, '暂无收藏'],
  ['who meets a broken server', { success: false, message: 'HTTP 500' }, '收藏加载失败'],
])('%s has no favourites', async (_who, answer, text) => {
  server({ 'favorites.php': answer });
  await open();
  tapTab('favorite');
  await vi.waitFor(() => expect(page('favorite').textContent).toContain(text));
});

test('an own recording plays as the work that it is a reading of', async () => {
  // The row's own id is 90, the recording's, while the work it reads is 5. The queue must carry id
  // 5 and the plain title, with 90 kept as `take_id`.
  const take = { id: 90, take_id: 90, work_id: 5, title: '第5篇 · 跟读', work_title: '第5篇' };
  server({ 'list.php': { success: true, items: [take] }, 'mine.php': { success: true, items: [] } });
  await open();
  tapTab('myread');
  await vi.waitFor(() => expect(titles('myread')).toHaveLength(1));
  const work = { id: 5, title: '第5篇', take_id: 90 };
  expect(window.__lmrUserQueueItems).toEqual([expect.objectContaining(work)]);
  page('myread').querySelector<HTMLElement>('.mini-queue-item')!.click();
  expect(onPlayQueue).toHaveBeenCalledWith([expect.objectContaining(work)], 0, {
    from: 'myread',
    listPick: true,
  });
  // The recording is chosen on the core apart from the queue, which by itself names only the work.
  expect(core._myReadTakeId).toBe(90);
});

test('a recording is offered to the square from its row once', async () => {
  const apply = vi.fn(() => ({ success: true, reason: 'ok', status: 'pending' }));
  server({
    'apply.php': apply,
    'list.php': { success: true, items: [{ id: 90, take_id: 90, work_id: 5, title: '第5篇' }] },
    'mine.php': { success: true, items: [] },
  });
  const told: string[] = [];
  onPageEvent('lmr-toast', text => void told.push(String(text)));
  await open();
  tapTab('myread');
  await vi.waitFor(() => expect(titles('myread')).toHaveLength(1));
  const key = $('.mini-queue-share');
  // The second tap falls before the answer to the first and must not send another request.
  for (let tap = 0; tap < 2; tap++) key.click();
  await vi.waitFor(() => expect(key.textContent).toBe('审核中'));
  key.click();
  // Three taps make two messages and one request: the third tap, after the answer, only tells the
  // status again.
  await vi.waitFor(() => expect(told).toEqual(['审核中', '审核中']));
  expect(apply).toHaveBeenCalledOnce();
});

test('a listening list comes first, and a new work on another shelf replaces the old rows', async () => {
  server();
  window.__LMR_TINGDAN__ = { id: 4, name: '晨读', items: SHELF.slice(0, 3) };
  window.__LMR_TINGDAN_FOCUS = 1;
  await open(SHELF[1]);
  expect($('.mini-queue-tab.is-active').textContent).toBe('晨读');
  expect(titles('tingdan')).toHaveLength(3);
  tapTab('genre');
  // Work 2 stands near the start of the shelf. Its window would run from -9 to 12, is cut to 0 to
  // 12 and so has 12 rows in place of 21.
  await vi.waitFor(() => expect(titles('genre')).toHaveLength(12));

  bar.closeQueue(true);
  // With `cid` 0 the work has no genre shelf any more, only that of its author. The sheet is
  // closed, so the old page may go at once.
  play({ ...SHELF[0]!, cid: 0, ...AUTHOR });
  await vi.waitFor(() => expect(page('genre')).toBeNull());
  bar.openQueue();
  await vi.waitFor(() => expect(titles('author')).toEqual(['第1篇', '第2篇']));
});

test('a closed sheet does nothing until the work sounds', async () => {
  const sent = server();
  // The core wants to play but nothing sounds yet, and this is the state in which the closed sheet
  // holds back.
  core._wantPlaying = true;
  play(WORK);
  await new Promise(resolve => setTimeout(resolve, 50));
  expect([$('#mini-queue-tabs').childElementCount, sent.length]).toEqual([0, 0]);
  // Giving up the wish to play and telling of it ends the wait too, so the rows are loaded
  // although nothing ever sounded.
  core._wantPlaying = false;
  core.emit('playstate', false);
  await vi.waitFor(() => expect(titles('genre')).toHaveLength(21));
});

test('the sheet covers its key from the first tap on, and nothing once it slides away', async () => {
  server();
  play(WORK);
  // A hidden element has an empty rectangle at the origin, so the bar must be on show before the
  // place of its key is measured.
  $('#mini-player').hidden = false;
  const key = $('#mini-playlist');
  const { x, y } = key.getBoundingClientRect();
  const isCovered = () => document.elementsFromPoint(x + 10, y + 10).includes($('#mini-queue-overlay'));
  key.click();
  // Checked right after the tap, before the sheet counts as open: a quick second tap must meet the
  // overlay and not what lies under it.
  expect(isCovered()).toBe(true);
  await vi.waitFor(() => expect($('#mini-queue-sheet').classList).toContain('is-open'));
  key.click();
  expect(isCovered()).toBe(false);
});

test('opened again while it slides away, the sheet stays', async () => {
  server();
  await open();
  bar.closeQueue();
  bar.openQueue();
  // Long enough for anything the abandoned close has left pending to run. If it still hid the
  // sheet, that would show here.
  await new Promise(resolve => setTimeout(resolve, 450));
  expect($('#mini-queue-sheet').hidden).toBe(false);
  expect(window.LmrOverlayStack!.contains('mini-queue')).toBe(true);

  window.LmrOverlayStack!.closeTop();
  await vi.waitFor(() => expect($('#mini-queue-sheet').hidden).toBe(true));
  expect(document.body.classList).not.toContain('lmr-mini-queue-open');
});

test('playback keeps its way through the history, though each play reorders that', async () => {
  let history = SHELF.slice(0, 3);
  server({ 'history.php': () => ({ success: true, items: history }) });
  await open(SHELF[0]);
  tapTab('history');
  await vi.waitFor(() => expect(titles('history')).toHaveLength(3));
  // The core gets the rows of the history as its queue. From then on both have the ids 1, 2, 3, by
  // which `followRows` knows that this history is being played.
  core.submitQueue(window.__lmrUserQueueItems!, 1);
  history = [SHELF[1]!, SHELF[0]!, SHELF[2]!];
  play(SHELF[1]!);
  await vi.waitFor(() => expect(titles('history')[0]).toBe('第2篇'));
  // The page shows 2, 1, 3 by now, but the queue keeps 1, 2, 3. In the new order work 1 would
  // follow work 2 once more.
  expect(window.__lmrUserQueueItems!.map(({ id }) => id)).toEqual([1, 2, 3]);
});

test.each([
  ['genre', WORK, SHELF[25]!],
  ['history', SHELF[0]!, SHELF[1]!],
])('who reads further down in the %s stays there when the next work begins', async (tab, now, next) => {
  let history = SHELF.slice(0, 40);
  server({ 'history.php': () => ({ success: true, items: history }) });
  await open(now);
  tapTab(tab);
  await vi.waitFor(() => expect(page(tab).querySelector('.is-active')).not.toBeNull());
  const settled = () => new Promise(resolve => setTimeout(resolve, 100));
  await settled();
  // The browser cuts this down to the lowest position there is, far from the row that plays.
  page(tab).scrollTop = 10_000;
  await settled();
  const topOf = (row: Element) => row.getBoundingClientRect().top - page(tab).getBoundingClientRect().top;
  // The first row that begins below the upper edge of the page stands for what the user is
  // reading.
  const read = [...page(tab).children].find(row => topOf(row) > 0)!;
  const place = topOf(read);

  // The next work moves to the top, as a play does in a real history, so the rows change above the
  // one being read.
  history = [next, ...history.filter(work => work !== next)];
  play(next);
  await vi.waitFor(() => expect(page(tab).querySelector('.is-active')!.textContent).toContain(next.title));
  if (tab === 'history') await vi.waitFor(() => expect(titles(tab)[0]).toBe(next.title));
  await settled();
  // The same element is measured again. It has to survive the renewal of the rows, since one taken
  // out of the document would have an empty rectangle.
  expect(topOf(read)).toBeCloseTo(place, 0);
});

test('the list that somebody reads stays when a work of another author begins, until the sheet opens anew', async () => {
  server();
  const poem = { ...SHELF[1]!, ...AUTHOR };
  const other = { ...SHELF[40]!, zid: 8, author_name: '李白' };
  const names = () => Array.from($('#mini-queue-tabs').children, tab => tab.textContent);
  await open(poem);
  tapTab('author');
  await vi.waitFor(() => expect(titles('author')).toEqual(['第1篇', '第2篇']));
  play(other);
  await new Promise(resolve => setTimeout(resolve, 100));
  // Tapping the tab counts as reading, so neither the tabs nor the rows follow the work of the
  // other author.
  expect([names().at(-1), titles('author')]).toEqual(['王维', ['第1篇', '第2篇']]);
  expect(page('author').querySelector('.is-active')).toBeNull();
  tapTab('genre');
  // The shelves are still those of work 2, whose window starts at work 1. Around work 41 it would
  // start at work 31.
  await vi.waitFor(() => expect(titles('genre')[0]).toBe('第1篇'));

  bar.closeQueue(true);
  bar.openQueue();
  expect(names().at(-1)).toBe('李白');
});

test.each(Object.keys(OWN_LISTS))('the %s of an account that has left does not play on', async tab => {
  // Works 3 and 4 get the recordings 93 and 94. The default history and favourites have two rows
  // as well, so one count fits each of the lists.
  const takes = SHELF.slice(2, 4).map(work => ({ ...work, take_id: 90 + Number(work.id) }));
  server({ 'list.php': { success: true, items: takes }, 'mine.php': { success: true, items: [] } });
  await open(SHELF[0]);
  tapTab(tab);
  await vi.waitFor(() => expect(window.__lmrUserQueueItems).toHaveLength(2));
  core.stateSource('myRead');
  await core.setPlaybackSource('myRead', { takeId: 5 });
  const pause = vi.spyOn(core, 'pause');
  // The lists can't be loaded again after the change, so nothing refills the queue behind the
  // expectations.
  server({ 'history.php': noNetwork, 'favorites.php': noNetwork, 'list.php': noNetwork });
  emitPageEvent('lmr-account-changed', { from: 1, to: 0 });
  expect(window.__lmrUserQueueItems).toEqual([]);
  expect(core.getPlaybackSource()).toBe('work');
  expect(pause, 'its recording falls silent').toHaveBeenCalled();
});

test.each([
  ['the next account does not find', 1, false],
  ['who signs in still has', 0, true],
])('%s the listening list that was chosen before', async (_, from, isThere) => {
  server();
  window.__LMR_TINGDAN__ = { id: 4, name: '晨读', items: SHELF.slice(0, 3) };
  await open(SHELF[1]);
  tapTab('tingdan');
  // Only `from` differs in what matters. With 1 an account leaves and its listening list goes with
  // it; with 0 a guest signs in and keeps both the tab and the queue.
  emitPageEvent('lmr-account-changed', { from, to: 2 });
  const isListed = $('#mini-queue-tabs').textContent.includes('晨读');
  expect([isListed, (window.__lmrUserQueueItems ?? []).length > 0]).toEqual([isThere, isThere]);
});
