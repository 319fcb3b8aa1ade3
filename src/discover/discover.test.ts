/*
 * Checks the discover pages against their own markup and a faked server, and the helpers for
 * ranks, columns and search marks by plain input and output. For the lists, the square, the search
 * and the browse page, hubWithList first builds a document and a hub with the late pages already
 * installed. A test then calls the hub or clicks a button, and polls the document until the answer
 * has been painted. Several tests hold an answer back or change it midway, because the order of
 * arrival is what they are about.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { fakeServer, type SentRequest } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { type Hub, startingState } from '../content/hub-box';
import { pageOpeners } from '../content/page-openers';
import { onPageEvent } from '../kernel/page-events';
import { createLatest } from '../kernel/request/latest';
import { requestJson } from '../kernel/request/request';
import type { WorkTrack } from '../kernel/work';
import { PageAnswer } from '../lanes/page-answer';
import { installDiscoverPages } from './discover-pages';
import { installDiscoverTab } from './discover-tab';
import { dailyColumns } from './feed-strips';
import { rankRows } from './rank-pages';
import { highlightSearchName } from './search/search-hits';
import { playSquareShare } from './square-play';

test('a rank skips what it cannot show, and keeps the numbers of the rest', () => {
  // The number comes from the place in the answer, not from a count of the rows shown: null and
  // the empty object are dropped, yet the last row is still 4. Its name, the number 7, serves as
  // the title because title is null.
  const items = [
    { id: 1, title: '春晓', artist: '孟浩然', collection_name: '唐诗' },
    null,
    {},
    { id: '4', title: null, name: 7, author_name: '李白', cover_url: null },
  ];
  const rows = rankRows('works', items as never).map(({ title, meta }) => [title, meta]);
  expect(rows).toEqual([
    ['1.春晓', '孟浩然 · 唐诗'],
    ['4.7', '李白'],
  ]);
});

// Seven ids are cut into 1, 2, 0, then 4, 5, 6, then 7. The first group loses its 0 and the last
// has one work, so just the middle one is whole.
test.each([
  [[1, 2], []],
  [[1, 2, 0, 4, 5, 6, 7], [[4, 5, 6]]],
])('of the new works %j only whole columns show', (ids, columns) => {
  expect(dailyColumns(ids.map(id => ({ id }))).map(works => works.map(({ id }) => id))).toEqual(columns);
});

// The match ignores case but keeps the letters as written, and marks the first hit alone. Signs
// such as the bracket and the dot count as plain characters, and angle brackets are escaped inside
// the mark as well as outside it.
test.each([
  ['xABy ab', 'ab', 'x<em class="search-hit-em">AB</em>y ab'],
  ['<b>(1%', '(1%', '&lt;b&gt;<em class="search-hit-em">(1%</em>'],
  ['<b>', '<b>', '<em class="search-hit-em">&lt;b&gt;</em>'],
  ['明月', '.', '明月'],
])('in %s the words %s are marked as text', (text, query, marked) => {
  expect(highlightSearchName(text, query).text).toBe(marked);
});

async function hubWithList() {
  const parts = ['content/header', 'discover/discover', 'discover/search/search'];
  await Promise.all(parts.map(name => mountMarkup(`${name}.html`)));
  vi.stubGlobal('LMR_CONTENT_CONFIG', { apiBase: '', contentApiBase: '/content', contentScriptBase: '' });
  vi.stubGlobal('__lmrScripts', new Map([['discover-pages.js', Promise.resolve()]]));
  vi.stubGlobal('LumoraNativeApp', { fetchJson: requestJson });
  // This lane never calls the starter it is given, so whatever goes through it is neither fetched
  // nor painted. A test that needs those answers puts another lane in its place.
  vi.stubGlobal('LmrFetchLane', { run: () => ({ show: async () => {} }) });
  onTestFinished(() => void vi.unstubAllGlobals());
  const played: WorkTrack[] = [];
  const hub = {
    state: startingState(),
    player: { submitQueue: vi.fn(), wishes: createLatest() },
    switchTab: vi.fn(),
    playQueue: vi.fn(),
    // Reads the state at the moment of the tap, so what lands in played depends on the items the
    // list has left there.
    playFromList: (index: number) => played.push(hub.state.items[index]!),
  } as unknown as Hub;
  // The order matters: installing the tab creates the globals, attaching records the hub on them,
  // and the late pages then overwrite the waiting functions. Were the pages installed before the
  // assignment, the waiting functions would win.
  installDiscoverTab();
  Object.assign(
    hub,
    pageOpeners(hub),
    window.LmrDiscoverRank!.attach(hub),
    window.LmrDiscoverWorkList!.attach(hub),
  );
  installDiscoverPages();
  return { hub, played };
}

const textAt = (id: string) => document.getElementById(id)!.textContent;

test("an author's list stays theirs when the list before answers late, and plays the row that was tapped", async () => {
  const { hub, played } = await hubWithList();
  let answerGenre = (_: object) => {};
  fakeServer({
    'cid=3': () => new Promise(resolve => (answerGenre = resolve)),
    'zid=12': { success: true, items: [{ id: 8, title: '静夜思' }], pagination: { total: 1 } },
  });
  hub.openCategoryList({ id: 3, name: '宋词' });
  hub.openAuthorList({ id: 12, name: '李白' });
  await expect.poll(() => textAt('list-status')).toBe('共 1 篇');
  answerGenre({ success: true, items: [{ id: 9, title: '雨霖铃' }] });
  // That nothing happens can't be polled for, so the late answer gets a moment to do its damage
  // before the row is tapped.
  await new Promise(resolve => setTimeout(resolve, 100));

  // Another room has replaced the shared items. The tap can play work 8 only if the list puts its
  // own rows back before it calls playFromList.
  hub.state.items = [{ id: 99 }];
  document.querySelector<HTMLElement>('#works-list button')!.click();
  expect(played.map(({ id }) => id)).toEqual([8]);

  document.getElementById('btn-discover-play-all')!.click();
  const list = { type: 'tingdan', playAll: true, id: 'discover-12', name: '李白' };
  await vi.waitFor(() => expect(hub.playQueue).toHaveBeenCalledWith([{ id: 8, title: '静夜思' }], 0, list));
});

test('a list that failed is not called empty', async () => {
  const { hub } = await hubWithList();
  fakeServer({ 'works.php': { success: false, message: '没有这个体裁' } });
  hub.openCategoryList({ id: 3, name: '宋词' });
  await expect.poll(() => textAt('list-status')).toBe('加载失败：没有这个体裁');
  expect(textAt('works-list')).toBe('');
});

test('a refusal is not taken for a square without readings', async () => {
  await hubWithList();
  onTestFinished(() => {
    // The document outlives the test, so the class that the opened page sets on both roots would
    // carry over to the next one.
    for (const root of [document.documentElement, document.body])
      root.classList.remove('lmr-square-more-open');
  });
  fakeServer({ 'square/feed.php': { success: false, message: '维护中' } });
  document.getElementById('btn-discover-square-more')!.click();
  await expect.poll(() => document.getElementById('discover-square-page-failed')!.hidden).toBe(false);
  expect(document.getElementById('discover-square-page-empty')!.hidden).toBe(true);
});

test('a page of the square that is no more leads to the last one', async () => {
  await hubWithList();
  onTestFinished(() => {
    for (const root of [document.documentElement, document.body])
      root.classList.remove('lmr-square-more-open');
  });
  let total = 41;
  fakeServer({
    'square/feed.php': ({ url }: SentRequest) => {
      const page = Number(new URL(url, location.href).searchParams.get('page'));
      // With 20 to a page, 41 readings make three pages, and the third holds one because 40 is
      // below 41. Once the total drops to 40, page 3 comes back empty with a total that allows two
      // pages, and the pager has to load page 2 again.
      const items = (page - 1) * 20 < total ? [{ id: page, title: `第${page}首` }] : [];
      return { success: true, items, total };
    },
  });
  const label = () => textAt('discover-square-pager-label');
  const next = () => document.getElementById('btn-discover-square-next')!.click();
  document.getElementById('btn-discover-square-more')!.click();
  await expect.poll(label).toBe('第 1 / 3 页');
  next();
  await expect.poll(label).toBe('第 2 / 3 页');
  total = 40;
  next();
  await expect.poll(label).toBe('第 2 / 2 页');
  expect(textAt('discover-square-page-list')).toContain('第2首');
});

test.each<[string, object]>([
  ['refuses', { success: false }],
  ['says nothing', new Response('null')],
])('the search keeps no place for hot words once the server %s', async (_how, answer) => {
  const { hub } = await hubWithList();
  fakeServer({ 'search.php': answer });
  hub.runSearch('');
  const isHidden = () => document.getElementById('search-hot-wrap')!.hidden;
  // The place is there while the answer is awaited, so the poll below sees it go rather than
  // finding it hidden from the start.
  expect(isHidden()).toBe(false);
  await expect.poll(isHidden).toBe(true);
});

test('the readings show once the strips above them have come', async () => {
  const { hub } = await hubWithList();
  // Unlike the lane in hubWithList, this one starts the request at once, so the strips really wait
  // for the answer held back below.
  vi.stubGlobal('LmrFetchLane', {
    run: (_url: string, _pri: number, start: () => Promise<object>) => new PageAnswer(start()),
  });
  let answerFeed = (_: object) => {};
  fakeServer({
    'square/feed.php': { success: true, items: [{ id: 1, title: '春晓' }] },
    'discover/feed.php': () => new Promise(resolve => (answerFeed = resolve)),
  });
  hub.loadBrowse();
  // The readings are already painted at this point, which shows that the section is held back by
  // the strips and not by its own request.
  await expect.poll(() => textAt('discover-square-list')).toContain('春晓');
  const isHidden = () => document.getElementById('discover-square')!.hidden;
  expect(isHidden()).toBe(true);
  answerFeed({ success: true });
  await expect.poll(isHidden).toBe(false);
});

test.each([
  ['网络异常', '网络异常'],
  ['', '还没有这首投稿'],
])('a reading that does not start, the player saying "%s", ends in "%s"', async (reason, said) => {
  let last = '';
  onPageEvent('lmr-toast', text => {
    last = text;
  });
  // Keeps the listener that the code registers on the player, so that playWork can report a reason
  // just before it gives up. Without a reason the toast falls back to the sentence of its own.
  let tell = (_: string) => {};
  const on = (_: string, listener: typeof tell) => {
    tell = listener;
    return () => {};
  };
  const playWork = async () => {
    if (reason) tell(reason);
    return false;
  };
  const hub = { state: startingState(), player: { on, off() {} }, setTingdanCtx() {}, playWork };
  expect(await playSquareShare(hub as unknown as Hub, { share_id: 7 })).toBe(false);
  expect(last).toBe(said);
});
