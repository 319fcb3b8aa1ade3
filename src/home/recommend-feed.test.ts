/*
 * Runs the recommendations on a whole home page against a made-up server, and checks what is
 * asked, shown and reported. Each test opens the page with answers by address, waits until works
 * or the button text appear, and then clicks, pulls or opens the page anew. Emptying the body and
 * opening again plays a second visit, in which storage still holds the first one. Whether session
 * storage is cleared in between decides if that visit belongs to the same run, so tests that need
 * a fresh start clear it themselves.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { noNetwork, type SentRequest } from '../../test/fake-server';
import { byId, forgetVisits, openHome, shownWorks, works } from './home-fixture';

const RECOMMEND = 'works.php?recommend=1';
const query = ({ url }: SentRequest) => new URL(url).searchParams;

beforeEach(() => {
  forgetVisits();
});

/** As many pages of twelve as asked for, each work once. */
const endless = (sent: SentRequest) => {
  // Page 1 brings the ids 100 to 111 and page 2 brings 200 to 211, so pages never overlap. Twelve
  // is a full page on a narrow screen, which keeps the feed from going on to older works by
  // itself.
  const page = Number(query(sent).get('page'));
  return { success: true, items: works(page * 100, 12), slideshow: [], pool: 'recent' };
};

/** What the button below the works says, once it is there. */
const moreText = () => (byId('home-load-more').hidden ? '' : byId('home-load-more').textContent);

test('pages follow one another without repeating a work', async () => {
  const home = await openHome({ [RECOMMEND]: endless });
  await expect.poll(shownWorks).toHaveLength(12);
  expect(home.asked(RECOMMEND)[0]!.has('exclude')).toBe(false);
  await expect.poll(moreText).toBe('加载更多');

  byId('home-load-more').click();
  // The first click disables the button at once and marks the feed as loading, so this one must
  // not lead to a third request.
  byId('home-load-more').click();
  await expect.poll(shownWorks).toHaveLength(24);
  expect(home.asked(RECOMMEND).map(asked => asked.get('page'))).toEqual(['1', '2']);
  expect(home.asked(RECOMMEND)[1]!.get('exclude')).toBe(
    works(100, 12)
      .map(({ id }) => id)
      .join(','),
  );
});

test('the start asks for the first page once, and not again soon after', async () => {
  const home = await openHome({ [RECOMMEND]: endless });
  await expect.poll(shownWorks).toHaveLength(12);
  await new Promise(resolve => setTimeout(resolve, 1000));
  expect(home.asked(RECOMMEND)).toHaveLength(1);
});

test('when the newest works are used up, older ones follow at once, up to the last', async () => {
  const home = await openHome({
    // Five works are fewer than the twelve asked for, so the feed turns from "recent" to "all" and
    // asks for page 2 without a click. That brings 4 to 7, of which 4 and 5 are listed already, so
    // only 6 and 7 are added. Four rows are again too few, and with the pool "all" that ends the
    // feed.
    [RECOMMEND]: sent =>
      query(sent).get('pool') === 'recent'
        ? { success: true, items: works(1, 5) }
        : // The server may repeat what it has shown.
          { success: true, items: works(4, 4) },
  });
  await expect.poll(shownWorks).toEqual([1, 2, 3, 4, 5, 6, 7]);
  await expect.poll(moreText).toBe('没有更多作品了');
  // The button is disabled after the last page, so the count stays at two.
  byId('home-load-more').click();
  expect(home.asked(RECOMMEND)).toHaveLength(2);
});

test('the last visit shows at once, and stays when the server is away', async () => {
  await openHome({ [RECOMMEND]: endless });
  await expect.poll(shownWorks).toHaveLength(12);
  document.body.replaceChildren();

  // A start of the app, not a reload.
  sessionStorage.clear();
  // The first page is kept in local storage too, which is why the works can show although the
  // session is gone and the request fails.
  const home = await openHome({ [RECOMMEND]: 500 });
  await expect.poll(shownWorks).toHaveLength(12);
  await expect.poll(moreText).toBe('加载失败，点击重试');
  expect(home.told).toEqual(['推荐加载失败']);
  await expect.poll(() => window.LmrHomeShell!.homeModulesSettled!(), { timeout: 5000 }).toBe(true);
  expect(byId('home-slideshow').hidden, 'no place is kept for slides').toBe(true);
  expect(shownWorks()).toHaveLength(12);
});

test('after a pull nothing that was asked for before gets onto the page', async () => {
  let answerSecond = () => {};
  const secondPage = new Promise<void>(resolve => {
    answerSecond = resolve;
  });
  const home = await openHome({
    [RECOMMEND]: async sent => {
      // Page 2 stays unanswered until the pull is over. Its answer then belongs to a request that
      // `refresh` has dropped, and is thrown away before it is painted.
      if (query(sent).get('page') === '2') await secondPage;
      return endless(sent);
    },
  });
  await expect.poll(moreText).toBe('加载更多');
  byId('home-load-more').click();
  await expect.poll(() => home.asked(RECOMMEND)).toHaveLength(2);
  await window.LmrHomeShell!.refreshActiveHomePage!();
  answerSecond();
  // The cells of a further page follow its answer after a pause.
  await new Promise(resolve => setTimeout(resolve, 400));
  await expect.poll(shownWorks).toHaveLength(12);
  expect(home.asked(RECOMMEND).at(-1)!.get('page')).toBe('1');
});

test('below a page that was kept, more can be had while the server is slow to renew it', async () => {
  await openHome({ [RECOMMEND]: endless });
  await expect.poll(moreText).toBe('加载更多');
  dispatchEvent(new Event('pagehide'));
  document.body.replaceChildren();

  const never = new Promise<never>(() => {});
  const home = await openHome({
    [RECOMMEND]: sent => (query(sent).get('page') === '1' ? never : endless(sent)),
  });
  await expect.poll(() => home.asked(RECOMMEND)).toHaveLength(1);
  // The request for page 1 never ends, yet the feed is free again, because it waits for the
  // renewed answer only after it has stopped being busy. So the click can ask for page 2.
  await expect.poll(() => window.__lmrHomeRecBusy).toBe(false);
  byId('home-load-more').click();
  await expect.poll(shownWorks).toHaveLength(24);
});

test('a dead server is reported for the strips of last time too, which stay', async () => {
  const rows = { success: true, items: [{ id: 1, name: '论语', jibie: 2 }] };
  const cards = () =>
    ['home-author-rec-scroller', 'home-guji-rec-scroller'].map(id => byId(id).children.length);
  await openHome({ [RECOMMEND]: endless, 'home-author.php': rows, 'home-guji.php': rows });
  // The strips wait for an idle moment and load two at a time, which can outlast the usual limit
  // of a poll.
  await expect.poll(cards, { timeout: 5000 }).toEqual([1, 1]);
  document.body.replaceChildren();

  const failed: string[] = [];
  const accept = (name: string, { reason }: { reason?: string }) => reason === 'fail' && failed.push(name);
  vi.stubGlobal('LumoraCrashLog', { accept });
  onTestFinished(() => void vi.unstubAllGlobals());
  await openHome({ [RECOMMEND]: endless, 'home-author.php': noNetwork, 'home-guji.php': noNetwork });
  // Other parts may report failures as well, so only these two names are required.
  const both = expect.arrayContaining(['home.author-rec', 'home.guji-rec']);
  await expect.poll(() => failed, { timeout: 5000 }).toEqual(both);
  await expect.poll(cards).toEqual([1, 1]);
});

test.each([
  ['is away', 500],
  ['refuses', { success: false }],
])('who pulls while the server %s hears of it, and keeps the works', async (_name, answer) => {
  let isDown = false;
  const home = await openHome({ [RECOMMEND]: sent => (isDown ? answer : endless(sent)) });
  await expect.poll(shownWorks).toHaveLength(12);
  isDown = true;
  await window.LmrHomeShell!.refreshActiveHomePage!();
  // One message, not two: a failure is told either when the request itself fails, or when renewing
  // a kept answer fails after that was shown.
  expect([home.told, shownWorks().length]).toEqual([['推荐加载失败'], 12]);
});

test('who wants more before the page knows its account gets it with the first answer', async () => {
  await openHome({ [RECOMMEND]: endless });
  await expect.poll(moreText).toBe('加载更多');
  document.body.replaceChildren();

  localStorage.setItem('lumora_native_php_sess_v1', 'of a member');
  let answerFirst = () => {};
  const firstPage = new Promise<void>(resolve => {
    answerFirst = resolve;
  });
  const home = await openHome({
    [RECOMMEND]: async sent => {
      if (query(sent).get('page') === '1') await firstPage;
      return endless(sent);
    },
  });
  await expect.poll(() => home.asked(RECOMMEND)).toHaveLength(1);
  const more = byId('home-load-more') as HTMLButtonElement;
  // Works of last time are on screen, but no page of this visit has been painted. The click
  // therefore sends nothing and only leaves the waiting text on the button. When page 1 arrives,
  // that text makes the feed fetch page 2 at once, hence 24 works.
  more.click();
  expect([moreText(), more.disabled]).toEqual(['加载中...', true]);
  answerFirst();
  await expect.poll(shownWorks).toHaveLength(24);
  expect([moreText(), more.disabled]).toEqual(['加载更多', false]);
});

test('who waits for more gets the button back when the first request is cancelled', async () => {
  await openHome({ [RECOMMEND]: endless });
  await expect.poll(moreText).toBe('加载更多');
  document.body.replaceChildren();

  sessionStorage.clear();
  const home = await openHome({ [RECOMMEND]: () => new Promise<never>(() => {}) });
  await expect.poll(() => home.asked(RECOMMEND)).toHaveLength(1);
  const more = byId('home-load-more') as HTMLButtonElement;
  more.click();
  expect([moreText(), more.disabled]).toEqual(['加载中...', true]);
  // A cancelled first page shows no failure, so the waiting text has to be taken back separately,
  // or the button would stay disabled.
  window.LmrPageDirectFetch!.abortScope('home');
  await expect.poll(() => [moreText(), more.disabled]).toEqual(['加载更多', false]);
});

test('a run of the app keeps its order of works; the next one has another', async () => {
  const seedOf = async () => {
    const home = await openHome({ [RECOMMEND]: endless });
    await vi.waitFor(() => expect(home.asked(RECOMMEND)).toHaveLength(1));
    document.body.replaceChildren();
    return home.asked(RECOMMEND)[0]!.get('seed');
  };
  const first = await seedOf();
  // The seed lies in session storage, so a second opening reads the same one. Once that is
  // cleared, a new run draws another.
  expect(await seedOf()).toBe(first);
  sessionStorage.clear();
  expect(await seedOf()).not.toBe(first);
});

test('what was pressed plays with its list, also when the page has changed under the finger', async () => {
  const home = await openHome({ [RECOMMEND]: endless });
  await expect.poll(shownWorks).toHaveLength(12);
  const [first, second] = document.querySelectorAll('#home-work-grid .home-work-item');
  const touch = (cell: Element, type: string) =>
    cell.dispatchEvent(new PointerEvent(type, { bubbles: true }));

  touch(first!, 'pointerdown');
  // The click lands on the second work, but the press began on the first, so the first one plays.
  touch(second!, 'click');
  touch(second!, 'pointerdown');
  // The finger has moved 40 pixels since it went down, so this press no longer counts and the work
  // under the next click plays.
  second!.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, clientY: 40 }));
  touch(first!, 'click');
  expect(home.played).toEqual([
    [100, 12],
    [100, 12],
  ]);
});
