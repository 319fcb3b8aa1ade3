/*
 * Opens the home page against prepared server answers and checks what the directory pages show,
 * from the first visit through pulls, failures and retries. The tests turn to a page through
 * LmrHomeShell and poll until its grid holds the expected texts, since painting waits for an
 * answer. Where an answer is a function, it is worked out for each request, so a test can change a
 * variable midway and let the next request bring something else.
 */
import { beforeEach, expect, test } from 'vitest';
import { byId, forgetVisits, openHome } from './home-fixture';

// Remembered answers would be painted before the server's, and would hide a failed first load.
beforeEach(() => {
  forgetVisits();
  history.replaceState(null, '', location.pathname);
});

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(node => node.textContent?.trim());
/**
 * Ids count from 1 in each call, since entries without an id get no chip.
 */
const people = (...names: string[]) => names.map((name, at) => ({ id: at + 1, name }));

test('one group is open at a time, and stays open when the server has news', async () => {
  let tang = people('李白', '杜甫');
  // The empty group is left out of the page. The last group has the id of its only item, 1, which
  // would make it a bare title among collections, but not among authors.
  const groups = () => [
    { id: 100, name: '空', items: [] },
    { id: 101, name: '唐', items: tang },
    { id: 1, name: '宋', items: people('苏轼') },
  ];
  const home = await openHome({ 'kind=author': () => ({ success: true, groups: groups() }) });
  window.LmrHomeShell!.goToPage!('author', false);
  const open = () => texts('#home-author-grid [aria-expanded="true"]');
  await expect.poll(() => texts('#home-author-grid .home-dynasty-title')).toEqual(['唐', '宋']);
  // Only a group at index 0 starts open, and here that is the empty one, which is not drawn.
  expect(open()).toEqual([]);
  const [first, second] = document.querySelectorAll<HTMLElement>('#home-author-grid .home-dynasty-title');
  first!.click();
  second!.click();
  expect(open()).toEqual(['宋']);

  // The rows must differ, or the repaint is skipped and the test proves nothing about the open
  // group.
  tang = people('李白', '杜甫', '王维');
  await window.LmrHomeShell!.refreshActiveHomePage!();
  expect(texts('#home-author-grid .home-dir-chip')).toContain('王维');
  expect(open()).toEqual(['宋']);
  window.LmrHomeShell!.goToPage!('author', false);
  // One request for the first visit and one for the pull; turning to a loaded page again asks
  // nothing.
  expect(home.asked('kind=author')).toHaveLength(2);
});

test('a collection of its own opens from its title; types stand short names first', async () => {
  await openHome({
    'kind=collection': { success: true, groups: [{ id: 1, name: '纳兰词', items: people('纳兰词') }] },
    'kind=type': { success: true, items: people('思乡怀人', '雪', '送别', '春夏', ' ') },
  });
  window.LmrHomeShell!.goToPage!('collection', false);
  await expect.poll(() => texts('#home-collection-grid button')).toEqual(['纳兰词']);
  window.LmrHomeShell!.goToPage!('type', false);
  // Lengths are taken before trimming, so the blank name counts 1 and stands after 雪; equal
  // lengths keep the server's order.
  const types = ['雪', '未命名', '送别', '春夏', '思乡怀人'];
  await expect.poll(() => texts('#home-type-grid button')).toEqual(types);
});

test('a directory that does not come says so, and comes when it is asked for again', async () => {
  let isDown = true;
  await openHome({
    'kind=genre': () =>
      isDown ? 500 : { success: true, groups: [{ id: 9, name: '诗', items: people('绝句') }] },
  });
  window.LmrHomeShell!.goToPage!('genre', false);
  await expect.poll(() => texts('#home-genre-grid')).toEqual(['目录加载失败重试']);
  expect(byId('home-genre-loading').hidden).toBe(true);
  isDown = false;
  byId('home-genre-grid').querySelector('button')!.click();
  await expect.poll(() => texts('#home-genre-grid .home-dir-chip')).toEqual(['绝句']);
});

test('who pulls a directory that the server refuses hears of it, and keeps what shows', async () => {
  let answer: object = { success: true, items: people('雪') };
  const home = await openHome({ 'kind=type': () => answer });
  window.LmrHomeShell!.goToPage!('type', false);
  await expect.poll(() => texts('#home-type-grid')).toEqual(['雪']);
  answer = { success: false };
  await window.LmrHomeShell!.refreshActiveHomePage!();
  expect([home.told, texts('#home-type-grid')]).toEqual([['目录加载失败'], ['雪']]);
});

test('a pull waits for the answer that is under way, and hears when it fails', async () => {
  const answers: ((answer: object) => void)[] = [];
  const home = await openHome({ 'kind=type': () => new Promise(resolve => void answers.push(resolve)) });
  window.LmrHomeShell!.goToPage!('type', false);
  await expect.poll(() => answers.length).toBe(1);
  let isOver = false;
  const pull = window.LmrHomeShell!.refreshActiveHomePage!().then(() => {
    isOver = true;
  });
  // Time enough for a pull that doesn't wait to end too early.
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(isOver).toBe(false);
  answers[0]!({ success: true, items: people('雪') });
  await pull;
  expect(texts('#home-type-grid')).toEqual(['雪']);
  // The pull has joined the visit's request instead of sending its own.
  expect(home.asked('kind=type')).toHaveLength(1);

  const pulls = [1, 2].map(() => window.LmrHomeShell!.refreshActiveHomePage!());
  await expect.poll(() => answers.length).toBe(2);
  answers[1]!({ success: false });
  await Promise.all(pulls);
  // Both pulls share one request but catch its failure separately, so the same words may be told
  // twice; the set leaves one.
  expect([...new Set(home.told)]).toEqual(['目录加载失败']);
});

test('what is missing comes with the network', async () => {
  let isDown = true;
  const books = { success: true, groups: [{ id: 9, name: '经', items: people('诗经') }] };
  // A directory of its own: the home page of the test before may still be storing what it has shown.
  await openHome({ 'kind=ancient': () => (isDown ? 500 : books) });
  window.LmrHomeShell!.goToPage!('ancient', false);
  await expect.poll(() => texts('#home-ancient-grid')).toEqual(['目录加载失败重试']);
  isDown = false;
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => texts('#home-ancient-grid .home-dir-chip')).toEqual(['诗经']);
});
