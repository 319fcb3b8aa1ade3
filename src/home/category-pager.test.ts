/*
 * Checks from outside how the category pages of the home page turn, start and follow the video
 * button. Each test opens the home page, acts through its shell, its storage or made-up touches,
 * and then reads the active page and, where it matters, the marked button and the address. Visits
 * and address are reset before each test, because the pager picks its first page from them. The
 * drags are measured against real widths, so a browser that does layout is needed.
 */
import { beforeEach, expect, test } from 'vitest';
import { byId, forgetVisits, openHome } from './home-fixture';

beforeEach(() => {
  // Without this object the pager keeps the video button hidden, and no test could reach the video
  // page.
  window.LmrHomeVideoShell = { init() {}, loadVideoFeed() {}, bindVideoScroll() {} };
  forgetVisits();
  history.replaceState(null, '', location.pathname);
});

const marked = () => document.querySelector('.home-category-item.is-active')?.textContent;
const shown = () => window.LmrHomeShellState!.PAGE_IDS[window.LmrHomeShellState!.activeIndex];
const pageInAddress = () => new URLSearchParams(location.search).get('page');

function signIn(isIn: boolean): void {
  // The pager knows of the account only through this button, so hiding it and syncing is what
  // signing out comes to here.
  document.querySelector<HTMLElement>('[data-home-page="video"]')!.hidden = !isIn;
  window.LmrHomeShell!.syncVideoTabPages!();
}

test('the page in view stays when the videos come and go', async () => {
  await openHome({});
  window.LmrHomeShell!.goToPage!('author');
  signIn(true);
  expect([shown(), marked(), pageInAddress()]).toEqual(['author', '作者', 'author']);
  signIn(false);
  expect([shown(), marked()]).toEqual(['author', '作者']);
});

test('who signs out while watching videos is back at the recommendations', async () => {
  await openHome({});
  signIn(true);
  window.LmrHomeShell!.goToPage!('video', false);
  expect([shown(), marked(), pageInAddress()]).toEqual(['video', '视频', 'video']);
  await expect.poll(() => window.LmrHomeShellState!.loaded.video).toBe(true);
  signIn(false);
  // The address has no page at the recommendations, hence null.
  expect([shown(), marked(), pageInAddress()]).toEqual(['recommend', '推荐', null]);
});

test.each([
  ['the address', () => history.replaceState(null, '', '?page=type'), 'type'],
  ['the last visit', () => sessionStorage.setItem('lmr_home_cat', 'ancient'), 'ancient'],
  ['a page that there is not', () => history.replaceState(null, '', '?page=video'), 'recommend'],
])('the start follows %s', async (_what, prepare, page) => {
  // Has to run before the home page opens, as the pager reads address and storage when it starts.
  prepare();
  await openHome({});
  expect(shown()).toBe(page);
});

function drag(target: Element, [fromX, toX]: [number, number], lift = 'touchend'): void {
  const touch = (clientX: number) => [new Touch({ identifier: 1, target, clientX, clientY: 300 })];
  const send = (type: string, x: number, isDown: boolean) =>
    target.dispatchEvent(
      new TouchEvent(type, {
        bubbles: true,
        cancelable: true,
        touches: isDown ? touch(x) : [],
        changedTouches: touch(x),
      }),
    );
  // Two moves are sent, one half way and one at the end, so the swipe sees a direction before the
  // finger lifts.
  send('touchstart', fromX, true);
  send('touchmove', (fromX + toX) / 2, true);
  send('touchmove', toX, true);
  send(lift, toX, false);
}

test('a drag turns the page from a tenth of its width, and springs back when it is cut off', async () => {
  await openHome({});
  const page = byId('home-page-recommend');
  const width = page.offsetWidth;
  // On a page 400 px wide this is 36 px, just short of the 40 that turn it; the last drag, with
  // 44, is just beyond.
  drag(page, [300, 300 - width * 0.09]);
  expect(shown()).toBe('recommend');
  drag(page, [300, 300 - width * 0.5], 'touchcancel');
  expect(shown()).toBe('recommend');
  // The pixel part of the transform is what was dragged, so 0px means that nothing of the drag is
  // left.
  expect(byId('home-slider-wrapper').style.transform).toContain('0px');
  drag(page, [300, 300 - width * 0.11]);
  expect(shown()).toBe('genre');
});

test('a strip that can still scroll keeps the drag', async () => {
  const items = Array.from({ length: 12 }, (_, at) => ({ id: at + 1, name: '听单' }));
  await openHome({ 'home-tingdan.php': { success: true, items } });
  const scroller = byId('home-tingdan-rec-scroller');
  await expect.poll(() => scroller.children.length).toBe(12);
  drag(scroller.children[0]!, [300, 150]);
  expect(shown()).toBe('recommend');
  drag(scroller.children[0]!, [150, 300]);
  // At its right end the strip has nowhere left to go, so the same drag to the left now turns the
  // page.
  scroller.scrollLeft = scroller.scrollWidth;
  drag(scroller.children[0]!, [300, 150]);
  expect(shown()).toBe('genre');
});
