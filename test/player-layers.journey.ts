/*
 * Opens the app in a page and checks what lies over the expanded player: whether the status bar
 * icons contrast with the layer on top, and whether closing layers brings the browser history back
 * to where it began. The icon tests start from atPlayer, which fixes the background colour, then
 * open a layer, wait for it, read the icons and go back through the shell. The history test
 * compares the navigation index with the one taken on the home page. Each test opens its own app,
 * so no layer carries over to the next.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { tapControl } from './control.ts';
import { hold } from './hold.ts';
import { type AppOptions, openApp } from './journey.ts';

const historyIndex = (page: Page) => page.evaluate(() => window.navigation.currentEntry!.index);
const lightIcons = (page: Page) => page.evaluate(() => window.__shell!.phone.state.lightIcons);
const key = (page: Page, id: string) => page.locator(`#${id}`).dispatchEvent('click');

/** A member with the player open, whose background is as light or dark as asked. */
async function atPlayer(background: string, options: AppOptions = {}) {
  const app = await openApp({ user: 'demo', covers: true, shell: true, path: '?id=101', ...options });
  const { page } = app;
  await page.locator('#panel-player.is-expanded').waitFor();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  // The next work, or a colour that comes late, would bring another background.
  await page.waitForFunction(() => {
    const { player_cover_url, cover_url } = window.__lmrMiniCore!.track!;
    return window.LmrCoverColorExtractor!.hexForUrl((player_cover_url || cover_url)!);
  });
  // The colour has to be in place before syncNow is called; the other way round the icons would be
  // matched to the old accent.
  await page.evaluate(colour => {
    window.__lmrMiniCore!.pause();
    document.body.style.setProperty('--lmr-mode-accent', colour);
    window.LmrStatusBar!.syncNow();
  }, background);
  // A dark background calls for light icons, so DARK waits for true and PALE for false. DARK is
  // declared further down, which works because this runs only after the module has been evaluated.
  await expect.poll(() => lightIcons(page)).toBe(background === DARK);
  return app;
}

const PALE = '#f4efe4';
const DARK = '#20242c';

async function choose(page: Page, text: string): Promise<void> {
  await key(page, 'full-btn-study');
  await page.locator('#full-study-sheet').getByText(text, { exact: true }).tap();
}

const PAGES: Record<string, [open: (page: Page) => Promise<void>, layer: string]> = {
  materials: [page => choose(page, '相关资料'), '#study-extras-overlay'],
  document: [page => choose(page, '下载文档'), '#lmr-doc-export'],
  tags: [page => page.evaluate(() => window.LmrRandomPick!.open()), '#random-pick-overlay'],
};

// With dark true a dark page opens over a pale player, with dark false a light page over a dark
// one. Icons that merely kept the player's setting would therefore fail in both runs.
test.each([{ dark: true }, { dark: false }])(
  'the icons can be read on every page over the player, %o',
  async ({ dark }) => {
    const { page, picture } = await atPlayer(dark ? PALE : DARK, { dark });
    for (const [name, [open, layer]] of Object.entries(PAGES)) {
      await open(page);
      await page.locator(layer).waitFor();
      await expect.poll(() => lightIcons(page), { message: name }).toBe(dark);
      await picture(`icons over ${name}${dark ? ' by night' : ''}`);
      await page.evaluate(() => window.__shell!.back());
      await page.locator(layer).waitFor({ state: 'hidden' });
      // The icons have to return to the player's own setting first, or the check on the next page
      // could pass on the value left from this one.
      await expect.poll(() => lightIcons(page)).toBe(!dark);
    }
  },
);

test('by night a sheet darkens a pale player, and the icons turn light', async () => {
  const { page, picture } = await atPlayer(PALE, { dark: true });
  const sheets = {
    'full-btn-share': '#full-share-sheet',
    'full-btn-study': '#full-study-sheet',
    'full-btn-sleep': '#sleep-timer-menu',
  };
  for (const [button, sheet] of Object.entries(sheets)) {
    // Back takes a sheet that no finger has asked for as one that it has opened itself.
    await page.locator(`#${button}`).tap();
    await page.locator(sheet).waitFor();
    await expect.poll(() => lightIcons(page), { message: sheet }).toBe(true);
    await picture(`icons by night over ${button}`);
    await page.evaluate(() => window.__shell!.back());
    await page.locator(sheet).waitFor({ state: 'hidden' });
    await expect.poll(() => lightIcons(page)).toBe(false);
  }
});

test('a double tap on the playlist key opens the list, and the work plays on; a tap beside the list closes it', async () => {
  const { page } = await openApp({ user: 'demo' });
  await page.locator('#home-work-grid .home-work-item').first().tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  const playing = () => page.evaluate(() => window.__lmrMiniCore!.track!.id);
  const sheet = page.locator('#mini-queue-sheet');
  const { x, y, width, height } = (await page.locator('#mini-playlist').boundingBox())!;
  // The taps go to coordinates measured once, not to the element. The second tap of a pair lands
  // on whatever lies at that spot by then, which may be the list that the first one has opened.
  const tap = () => page.touchscreen.tap(x + width / 2, y + height / 2);
  for (const apart of [100, 180, 250]) {
    // Each gap is tried until both taps have fallen within 400 ms. A slower pair is not judged:
    // the list is closed if it is open, and the same gap is tried again.
    for (let isDouble = false; !isDouble; ) {
      const work = await playing();
      const before = performance.now();
      await tap();
      await page.waitForTimeout(apart);
      await tap();
      // On a busy machine the second tap may come so late that it is one of its own.
      isDouble = performance.now() - before < 400;
      await page.waitForTimeout(500);
      if (isDouble) expect(await playing(), `${apart} ms apart`).toBe(work);
      if (isDouble) expect(await sheet.isVisible(), `${apart} ms apart`).toBe(true);
      if (await sheet.isVisible()) await page.goBack();
      await sheet.waitFor({ state: 'hidden' });
    }
  }
  // Who taps somewhere else means what has opened, however soon.
  await tap();
  await sheet.waitFor();
  await page.touchscreen.tap(x, 60);
  await sheet.waitFor({ state: 'hidden' });
});

test('no step back is left over, whatever closes the layers of the player', async () => {
  const { page } = await openApp({ user: 'demo' });
  await page.locator('#home-work-grid .home-work-item').first().tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  const home = await historyIndex(page);
  const open = async () => {
    await tapControl(page, 'mini-track-info');
    await page.locator('#panel-player.is-expanded').waitFor();
  };
  const closed = async (road: string) => {
    await page.locator('#panel-player').waitFor({ state: 'hidden' });
    // Polled, because moving through the history is asynchronous and the panel may be hidden
    // before the index has changed.
    await expect.poll(() => historyIndex(page), { message: road }).toBe(home);
    expect(await page.evaluate(() => window.LmrOverlayStack!.isOpen())).toBe(false);
  };
  await open();
  // Both clicks happen in one turn of the page, so the second layer is asked for before the first
  // has had time to settle. Two steps back must then be enough to reach home.
  await page.evaluate(() => {
    document.getElementById('full-btn-player-mode')!.click();
    document.getElementById('full-btn-sleep')!.click();
  });
  await page.locator('#sleep-timer-menu').waitFor();
  await page.goBack();
  await page.goBack();
  await closed('two keys at once');

  await open();
  await key(page, 'full-btn-share');
  // The test takes no step back here, so the app has to remove the entries of the sheet and the
  // player itself.
  await page.evaluate(() => window.LmrContentApp!.closeFullPlayer(true));
  await closed('another screen');
});

test('a key of the player that is earlier than its sheet opens it when that comes', async () => {
  const { page, server } = await openApp({ user: 'demo', path: 'legal/terms.html' });
  const sheets = await hold(page, /player-sheets\.js/);
  await page.goto(`${server.url}/lumora/?id=101`);
  await page.locator('#panel-player.is-expanded').waitFor();
  // Two keys are pressed while the script is held back. After the release it is the last one, the
  // sleep key, whose sheet has to be there.
  await key(page, 'full-btn-comment');
  await tapControl(page, 'full-btn-sleep');
  await sheets.held;
  expect(await page.locator('#sleep-timer-menu').count()).toBe(0);
  await sheets.release();
  await page.locator('#sleep-timer-menu').getByText('15分钟').tap();
  // Fifteen minutes pass from 15:00 to 14:59 after a second, so "14:" shows that the timer runs
  // and not merely that it was set.
  await page.locator('.full-sleep-countdown').filter({ hasText: '14:' }).waitFor();
});
