/*
 * Drives the catalogue panel as a user would and checks what ends up on the page. Each test opens
 * a home page with canned server answers, opens an entry through `window.LmrHomeShell`, and then
 * polls the DOM, since answers arrive later. Answers are chosen by a piece of the request's
 * address and may be a plain object, a status number or a function, which lets a test hold an
 * answer back or change it midway. The themes are paging, late answers, the way back, retrying and
 * what staff may do.
 */
import { beforeEach, expect, test } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import type { SentRequest } from '../../test/fake-server';
import { installHistorySteps } from '../kernel/history/history-steps';
import { installLayers } from '../native/layers/overlay-stack';
import { installWorkListPaging } from '../sync/work-list-paging';
import { byId, forgetVisits, openHome, works } from './home-fixture';

beforeEach(() => {
  forgetVisits();
  installHistorySteps();
  installLayers();
  installWorkListPaging();
});

const rows = () => [...document.querySelectorAll('.catalog-work-play')].map(row => row.textContent);
const title = () => byId('home-catalog-title').textContent;

/** An author of 75 works. */
function author({ url }: SentRequest): object {
  // Echoes the requested id in the name, so a title such as 作者7 shows whose answer was painted.
  // The slice ends with the list: from offset 70, a page of 50 brings only 5 works.
  const query = new URL(url).searchParams;
  const [id, offset, limit] = ['id', 'offset', 'per_page'].map(name => Number(query.get(name)));
  const items = works(1, 75).slice(offset, offset! + limit!);
  return { success: true, entity: { id, name: `作者${id}` }, items, pagination: { total: 75 } };
}

test('a long list grows as it is scrolled, each work once, and plays from where it is tapped', async () => {
  const home = await openHome({ 'catalog.php': author });
  window.LmrHomeShell!.openCatalog!('author', 7);
  // The first page brings 20 works, the next one 50 more, which makes 70, and the last one the
  // remaining 5.
  await expect.poll(rows).toHaveLength(20);
  const scroll = byId('panel-catalog').querySelector('.catalog-page-scroll')!;
  scroll.scrollTop = 300;
  await expect.poll(rows).toHaveLength(70);
  scroll.scrollTop = 2400;
  await expect.poll(rows).toHaveLength(75);
  // Pages that overlapped could still add up to 75 rows, but not to 75 different ones.
  expect(new Set(rows()).size).toBe(75);
  // Index 40 is the 41st work, hence the 41 below; the 75 matches the whole list.
  document.querySelectorAll<HTMLElement>('.catalog-work-play')[40]!.click();
  expect(home.played).toEqual([[41, 75]]);
});

test('only what was opened last gets onto the page, and nothing after it was closed', async () => {
  // Holds the release of each request by its id, so that the test decides the order in which
  // answers arrive.
  const answers = new Map<string, () => void>();
  const held = async (sent: SentRequest) => {
    const id = new URL(sent.url).searchParams.get('id')!;
    await new Promise<void>(resolve => answers.set(id, resolve));
    return author(sent);
  };
  await openHome({ 'catalog.php': held });
  const shell = window.LmrHomeShell!;
  for (const id of [1, 2]) shell.openCatalog!('author', id);
  await expect.poll(() => answers.size).toBe(2);
  answers.get('2')!();
  await expect.poll(title).toBe('作者2');
  // The answer for 1 comes after 2 is already on the page, and 3 is opened straight after it, so
  // it has to be dropped.
  answers.get('1')!();
  shell.openCatalog!('author', 3);
  await expect.poll(() => answers.size).toBe(3);
  shell.closeCatalog!();
  answers.get('3')!();
  // Nothing is supposed to change, so there is nothing to poll for; the wait gives a late answer
  // time to show up wrongly.
  await new Promise(resolve => setTimeout(resolve, 50));
  // The title is still the loading text set for 3, so neither its answer nor the late one for 1
  // was painted.
  expect([title(), shell.isCatalogOpen!(), byId('panel-catalog').hidden]).toEqual(['加载中…', false, true]);
});

test('a book leads to its sections, and each way back to the place where the book was left', async () => {
  const book = { success: true, kind: 'ancient', entity: { id: 1, name: '庄子', level: 2 } };
  const section = { id: 2, name: '逍遥游', level: 3, parent_name: '庄子' };
  await openHome({
    'id=1&': { ...book, children: [{ id: 2, name: '逍遥游', jibie: 3 }], items: works(10, 20) },
    'id=2&': { success: true, kind: 'ancient', entity: section, items: works(1, 3) },
  });
  window.LmrHomeShell!.openCatalog!('ancient', 1);
  await expect.poll(title).toBe('庄子');
  const scroll = byId('panel-catalog').querySelector('.catalog-page-scroll')!;
  scroll.scrollTop = 120;
  const arrow = () => byId('home-catalog-back').click();
  const phoneKey = () => window.LmrOverlayStack!.closeTop();
  // One round for each way back: the arrow on the page, then closing the top layer. Both have to
  // restore the book at 120, while the section opened at 0.
  for (const goBack of [arrow, phoneKey]) {
    document.querySelector<HTMLElement>('#home-catalog-children .lmr-guji-book')!.click();
    await expect.poll(title).toBe('庄子·逍遥游');
    expect(scroll.scrollTop).toBe(0);
    goBack();
    await expect.poll(title).toBe('庄子');
    expect(scroll.scrollTop).toBe(120);
  }
  // On the book itself there is no step left to go back to, so the same key closes the panel and
  // leaves no layer open.
  phoneKey();
  expect([window.LmrHomeShell!.isCatalogOpen!(), window.LmrOverlayStack!.isOpen()]).toEqual([false, false]);
});

test('sections of the same name lead each into its own book', async () => {
  const book = (id: number, name: string) => ({
    success: true,
    kind: 'ancient',
    entity: { id, name, level: 1 },
    children: [{ id: id * 10, name: '列传' }],
  });
  // The `&` keeps `id=1&` from matching the child's id 10, whose request is left to the general
  // `catalog.php` answer.
  await openHome({ 'id=1&': book(1, '史记'), 'id=2&': book(2, '汉书'), 'catalog.php': author });
  // Returning to 史记 swaps one child for another of the same name. Its button must lead to 10, from
  // 1 * 10, and not to the 20 of 汉书.
  for (const name of ['史记', '汉书', '史记']) {
    window.LmrHomeShell!.openCatalog!('ancient', name === '史记' ? 1 : 2);
    await expect.poll(title).toBe(name);
  }
  document.querySelector<HTMLElement>('#home-catalog-children button')!.click();
  await expect.poll(title).toBe('作者10');
});

test('a long list that led to a child is as long as it was when Back returns to it', async () => {
  const children = [{ id: 8, name: '别集' }];
  await openHome({ 'catalog.php': sent => ({ ...author(sent), children }) });
  window.LmrHomeShell!.openCatalog!('author', 7);
  await expect.poll(rows).toHaveLength(20);
  const scroll = byId('panel-catalog').querySelector('.catalog-page-scroll')!;
  scroll.scrollTop = 300;
  await expect.poll(rows).toHaveLength(70);
  // Far enough down that the last 5 works may load as well, which is why the check at the end
  // accepts 70 rows or more.
  scroll.scrollTop = 2000;
  document.querySelector<HTMLElement>('#home-catalog-children button')!.click();
  await expect.poll(title).toBe('作者8');
  window.LmrOverlayStack!.closeTop();
  await expect.poll(title).toBe('作者7');
  // Leaves time for anything that would still shorten the list or move the scroll position after
  // the title is back.
  await new Promise(resolve => setTimeout(resolve, 100));
  expect([rows().length >= 70, scroll.scrollTop]).toEqual([true, 2000]);
});

test('what did not load can be asked for again', async () => {
  // Read at each request, so clearing it makes the retry succeed without opening the page anew.
  let isDown = true;
  const home = await openHome({ 'catalog.php': sent => (isDown ? 500 : author(sent)) });
  // An author of its own: the home page of the test before may still be storing what it has shown.
  window.LmrHomeShell!.openCatalog!('author', 9);
  await expect.poll(() => byId('home-catalog-retry').hidden).toBe(false);
  expect(home.told).toContain('详情加载失败');
  isDown = false;
  byId('home-catalog-retry').click();
  await expect.poll(rows).toHaveLength(20);
  expect([byId('home-catalog-retry').hidden, byId('home-catalog-slow').hidden]).toEqual([true, true]);
});

test('staff put an author on the home page and take them off again', async () => {
  // Plays the server's memory: the POST changes it, and both answers are built from it.
  let isOn = false;
  const home = await openHome({
    'catalog.php': () => ({
      success: true,
      entity: { id: 7, name: '李白', can_recommend: true, is_home_rec: isOn },
      items: works(1, 1),
    }),
    'home-author.php': ({ method, body }) => {
      if (method === 'POST') isOn = (body as URLSearchParams).get('action') === 'recommend';
      return { success: true, items: isOn ? [{ id: 7, name: '李白' }] : [] };
    },
  });
  window.LmrHomeShell!.openCatalog!('author', 7);
  const button = byId('btn-catalog-recommend');
  await expect.poll(() => button.hidden).toBe(false);
  // Each round clicks once and lists what must follow: the button's new text, the number of cards
  // on the home page and the last message told.
  for (const [text, cards, told] of [
    ['已推荐', 1, '已加入首页推荐'],
    ['推荐', 0, '已移出首页推荐'],
  ] as const) {
    button.click();
    await expect.poll(() => button.textContent).toBe(text);
    await expect.poll(() => byId('home-author-rec-scroller').children.length).toBe(cards);
    expect(home.told.at(-1)).toBe(told);
  }
});

test('a book stays when its section fails to load, however long that takes', async () => {
  const book = { success: true, kind: 'ancient', entity: { id: 1, name: '庄子', level: 2 } };
  // Does nothing until the section is requested, then becomes the function that settles that
  // request with a status.
  let fail = (_status: number) => {};
  await openHome({
    'id=1&': { ...book, children: [{ id: 2, name: '逍遥游', jibie: 3 }], items: works(10, 20) },
    'id=2&': () => new Promise<number>(resolve => (fail = resolve)),
  });
  window.LmrHomeShell!.openCatalog!('ancient', 1);
  await expect.poll(title).toBe('庄子');
  document.querySelector<HTMLElement>('#home-catalog-children .lmr-guji-book')!.click();
  await expect.poll(title).toBe('加载中…');
  fail(500);
  await expect.poll(() => byId('home-catalog-retry').hidden).toBe(false);
  // The title goes back from the loading text to the book, and its 20 works are still listed.
  expect([title(), rows().length]).toEqual(['庄子', 20]);
});

test.each([true, false])(
  'what staff may do with an author goes with them, the panel being open: %s',
  async isOpen => {
    let answer: () => object | Promise<never> = () => ({
      success: true,
      entity: { id: 7, name: '李白', can_recommend: true },
    });
    await openHome({ 'catalog.php': () => answer() });
    setUser(1);
    const shell = window.LmrHomeShell!;
    shell.openCatalog!('author', 7);
    const button = byId('btn-catalog-recommend');
    await expect.poll(() => button.hidden).toBe(false);
    if (!isOpen) shell.closeCatalog!();
    // From here on no answer ever arrives, so the button can only be hidden because the account
    // changed, not because of new data.
    answer = () => new Promise(() => {});
    becomeUser(2);
    if (!isOpen) shell.openCatalog!('author', 7);
    // Checked without polling: the former user's button must be gone at once, also when the panel
    // was closed and is opened again.
    expect(button.hidden).toBe(true);
  },
);
