/*
 * Compares screens drawn by islands with their classic counterparts and checks that the classic
 * ones take over when an island is late, broken, empty or switched off. For the comparisons, two
 * pages share one server, the second opened with `?islands=0`, and their visible rows or elements
 * are reduced to plain values and polled until they agree. The other tests hold or abort a script,
 * or spoil its data or drawing functions, and then use the screen as a person would.
 */
import jsQR from 'jsqr';
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { control, islandsSettled, tapControl } from './control.ts';
import { openApp } from './journey.ts';
import { told } from './notices.ts';

/** What is pressed from the settings on, the row that is tried, and what that opens. */
const CARDS = [
  { id: 'account', entry: 'btn-settings-account', row: 'btn-edit-signature', opens: 'edit-signature' },
  { id: 'privacy', entry: 'btn-settings-privacy', row: 'btn-dm-allow', opens: 'dm-allow' },
  { id: 'playback', entry: 'btn-settings-playback', row: 'progress-keep-row', opens: 'progress-keep' },
  { id: 'notify', entry: 'btn-settings-notify', row: 'btn-notify-lock' },
];

/**
 * Ends with the tap; whoever calls it waits for the rows or controls that it needs.
 */
async function openSettings(page: Page): Promise<void> {
  await page.locator('[data-tab="profile"]').tap();
  await page.locator('#btn-profile-settings').tap();
}

/** On a slow machine its script may miss the first opening, which the classic screen then serves. */
const stands = (page: Page, island: string) => page.waitForFunction(`window.LmrView${island}Host?.open()`);

/** The words and the place of every row that shows. */
const rowsOf = (page: Page, id: string) =>
  page.locator(`#profile-${id}-overlay .lmr-settings-row:visible`).evaluateAll(rows =>
    rows.map(row => {
      // Rounded, so that a fraction of a pixel between the two drawings does not count as a
      // difference.
      const { top, height } = row.getBoundingClientRect();
      // biome-ignore lint/performance/useDomNodeTextContent: hidden words must not count.
      return [(row as HTMLElement).innerText, Math.round(top), Math.round(height)];
    }),
  );

test('an island looks like its classic card, and its rows lead to the same pages', async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  // Uses the same server, so both pages show the same user's data and can differ by their drawing
  // alone.
  const classic = (await openApp({ user: 'demo', shell: true, server, path: '?islands=0' })).page;
  await Promise.all([page, classic].map(openSettings));
  for (const { id, entry, row, opens } of CARDS) {
    for (const phone of [page, classic]) await tapControl(phone, entry);
    // The `data-row` attribute inside the host marks the island's row, while the classic page is
    // asked for the element with that id.
    const drawn = page.locator(`#${id}-view-host [data-row="${row}"]`);
    await drawn.waitFor();
    await classic.locator(`#${row}`).waitFor();
    // Rows are compared as text, including their order. Polling allows either page to finish
    // loading, and the message names the card that stays different.
    const differs = async () =>
      JSON.stringify(await rowsOf(page, id)) !== JSON.stringify(await rowsOf(classic, id));
    await expect.poll(differs, { timeout: 10_000, message: id }).toBe(false);
    // The `notify` entry opens nothing, so its rows are compared without being tapped.
    if (opens) {
      await drawn.tap();
      // The page that the row opened lies over the card and has to go before the card itself can
      // be closed.
      await page.locator(`#profile-${opens}-close`).tap();
    }
    for (const phone of [page, classic]) await phone.locator(`#profile-${id}-close`).tap();
  }
});

test('the contact page has a code that a reader can read; a script that fails leaves the classic card', async () => {
  const { page, errors } = await openApp({ user: 'demo', shell: true });
  errors.expect(/Failed to load resource/);
  // Must stand before the settings open, or the script could already have arrived. The failed load
  // it causes is announced to the error check above.
  await page.route('**/islands/privacy-host.js', route => route.abort());
  await openSettings(page);
  await tapControl(page, 'btn-contact-us');
  // CSS scale gives one picture pixel per CSS pixel, whatever the density of the emulated screen.
  const picture = await page.getByRole('img', { name: /二维码/ }).screenshot({ scale: 'css' });
  // The browser decodes the screenshot, so the test needs no image library. Bytes go in as a plain
  // array and pixels come back as joined text, because arguments and results are serialised on the
  // way. A picture of 2 by 1 pixels gives eight numbers, four per pixel.
  const { pixels, width, height } = await page.evaluate(
    async bytes => {
      const bitmap = await createImageBitmap(new Blob([new Uint8Array(bytes)]));
      const pen = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
      pen.drawImage(bitmap, 0, 0);
      return {
        pixels: pen.getImageData(0, 0, bitmap.width, bitmap.height).data.join(),
        width: bitmap.width,
        height: bitmap.height,
      };
    },
    [...picture],
  );
  // The reader returns null when it finds no code; the optional access turns that into undefined,
  // which fails the comparison.
  expect(jsQR(Uint8ClampedArray.from(pixels.split(','), Number), width, height)?.data).toBe('lumora-demo');
  await page.getByRole('button', { name: '复制微信号' }).tap();
  await told(page, '已复制');

  await page.locator('#profile-contact-close').tap();
  // The aborted script belongs to this card, so the row tapped next has to be the classic one.
  await tapControl(page, 'btn-settings-privacy');
  await page.locator('#btn-dm-allow').tap();
  await page.locator('#profile-dm-allow-overlay').waitFor();
});

/** What shows inside the element: each thing's words or picture, place, size and colours. */
const lookOf = (page: Page, selector: string) =>
  page.locator(selector).evaluate(root => {
    // Places are measured from the root's corner: with the root at x 16, a child at 32.4 is noted
    // as 16. Where the root itself stands on the page does not matter.
    const origin = root.getBoundingClientRect();
    // Elements without a box are left out, as are the island's host wrappers, which have no
    // classic counterpart, and whatever is inside `.home-work-eq`.
    const things = [...root.querySelectorAll('*')].filter(
      node =>
        node.getClientRects().length && !node.id.endsWith('-view-host') && !node.matches('.home-work-eq *'),
    );
    return things.map(node => {
      const { x, y, width, height } = node.getBoundingClientRect();
      const { color, backgroundColor, font } = getComputedStyle(node);
      // A picture counts by its source and an element without children by its text. Parents get an
      // empty string, so words are not repeated at each level above them.
      const content = node.getAttribute('src') ?? (node.firstElementChild ? '' : node.textContent);
      const box = [x - origin.x, y - origin.y, width, height].map(Math.round);
      return [node.tagName, content, ...box, color, backgroundColor, font].join(' ');
    });
  });

/** A phone with its islands, and one without. */
async function twoPhones() {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  // Sharing the server matters here too: a list that differed in content could not be told from
  // one drawn differently.
  const classic = (await openApp({ user: 'demo', shell: true, server, path: '?islands=0' })).page;
  return {
    page,
    // Runs the step on both pages at once and waits for both, which keeps them in the same state
    // before a comparison.
    both: (step: (phone: Page) => Promise<unknown>) => Promise.all([page, classic].map(step)),
    /** `drawn` is something that only the island has. */
    async expectAlike(selector: string, drawn: string) {
      // Without this wait the island's page might still show its classic screen, and the
      // comparison would match classic with classic.
      await page.locator(drawn).first().waitFor();
      // Collects lines that just one side has, in both directions, so something missing shows up
      // as well as something extra. A line may stand anywhere in the other list. When the poll
      // gives up, the failure prints the lines themselves.
      const differences = async () => {
        const [ours, theirs] = await Promise.all([lookOf(page, selector), lookOf(classic, selector)]);
        return [
          ...ours.filter(line => !theirs.includes(line)),
          ...theirs.filter(line => !ours.includes(line)),
        ];
      };
      await expect.poll(differences, { timeout: 15_000, message: selector }).toEqual([]);
      expect(await classic.locator('[data-lmr-legacy-hidden]').count()).toBe(0);
    },
  };
}

/**
 * The title is handed over as an argument because the function runs in the page and cannot see
 * variables of the test.
 */
const playing = (page: Page, title: string) =>
  page.waitForFunction(wanted => {
    const { track, playing } = window.__lmrMiniCore!.getState();
    return playing && track?.title === wanted;
  }, title);

test('the lists and the settings cannot be told from the classic ones, and their rows act', async () => {
  const { page, both, expectAlike } = await twoPhones();
  await both(phone => phone.locator('[data-tab="profile"]').tap());

  await both(phone => phone.locator('#btn-profile-library').tap());
  await expectAlike('#panel-library', '#library-view-mine .library-card');
  await page.locator('#library-view-mine .library-card').first().tap();
  await page.getByRole('button', { name: '播放全部' }).waitFor();
  // Only the island's page opened a card, so only there is something on top that must close before
  // the library does.
  await page.evaluate(() => window.LmrOverlayStack!.closeTop());
  await both(phone => phone.locator('#btn-library-close').tap());

  await both(phone => phone.locator('#btn-profile-settings').tap());
  await expectAlike('#profile-settings-overlay', '#settings-main-view-host button');
  const apk = control(page, 'btn-auto-apk');
  // The switch is compared with its own earlier state, so the test does not depend on how it is
  // set at the start.
  const wasOn = await apk.isChecked();
  await apk.tap();
  await expect.poll(() => apk.isChecked()).toBe(!wasOn);
  await both(phone => phone.locator('#profile-settings-close').tap());

  await both(phone => phone.locator('#btn-profile-history').tap());
  await expectAlike('#profile-history-overlay', '#history-view-list .work-row');
  await both(phone => phone.locator('#profile-history-close').tap());

  await both(phone => phone.locator('#btn-profile-favorites').tap());
  await expectAlike('#profile-favorites-overlay', '#favorites-view-list .work-row');
  const titles = page.locator('#favorites-view-list .work-title');
  // Leaves out the second title. From A, B, C, D it keeps A and then C, D, which is what must
  // remain once the second row, `nth(1)`, is removed. The second row is then C, or `rest[0]`, and
  // that is the title expected to play.
  const [first, , ...rest] = await titles.allTextContents();
  await page.getByRole('button', { name: '取消收藏' }).nth(1).tap();
  await expect.poll(() => titles.allTextContents()).toEqual([first, ...rest]);
  // A tap before anybody can have read the row that has come there is meant for the one that has left.
  await page.waitForTimeout(1500);
  await titles.nth(1).tap();
  await playing(page, rest[0]!);
});

test('the ranks and the play key cannot be told from the classic ones, and the key plays', async () => {
  const { page, both, expectAlike } = await twoPhones();
  await both(phone => phone.locator('[data-tab="discover"]').tap());
  await stands(page, 'Discover');
  await expectAlike('#discover-rank', '#discover-rank .work-row');

  await both(async phone => {
    await phone.locator('[data-rank="works"] .work-row-btn').first().tap();
    // The play key tapped further down toggles, so the work has to be playing first for that tap
    // to pause it. Both players are then at rest while they are compared.
    await phone.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
    // The work may be over before a busy machine has opened the player: then it begins anew, on both phones.
    await phone.evaluate(() => window.__lmrMiniCore!.setLoopMode('single'));
    await phone.locator('#mini-title').tap();
    await phone.locator('#panel-player.is-expanded').waitFor();
    await tapControl(phone, 'full-btn-play');
    await phone.waitForFunction(() => !window.__lmrMiniCore!.getState().playing);
  });
  for (const part of ['transport', 'jiaohu', 'header']) {
    await expectAlike(`.full-player-${part}`, '#player-view-host [aria-label="播放"]');
  }
  // The drawn title is checked against the text of the classic element, which is still in the
  // page.
  expect(await page.locator('#player-title-view span').first().textContent()).toBe(
    await page.locator('#full-player-title').textContent(),
  );
  expect(await page.locator('#player-cover-view').count()).toBe(0);
});

test('an island that throws, at its first drawing or later, leaves the classic screen working', async () => {
  const { page } = await openApp({ user: 'demo', shell: true });
  await page.locator('#home-view-host .home-work-item').first().tap();
  await page.locator('#home-view-host .is-playing').waitFor();
  // Waits until more works can be asked for, so the look recorded next is that of a finished list.
  await page.locator('#home-load-more:enabled').waitFor();
  const drawn = await lookOf(page, '#home-work-grid');

  // A null item makes the island throw while drawing. The child selector below then finds the grid
  // in its classic place, outside the island's host.
  await page.evaluate(() => window.LmrViewHomeBridge!.forHome().setItems([null as never]));
  const works = page.locator('#home-ptr-shift > #home-work-grid .home-work-title');
  await works.first().waitFor();
  // Cut to the earlier length, so entries that come after those recorded do not count.
  expect((await lookOf(page, '#home-work-grid')).slice(0, drawn.length)).toEqual(drawn);
  await works.nth(1).tap();
  await playing(page, (await works.nth(1).textContent())!);

  // From here on, creating an element throws, so an island that has yet to draw fails at its very
  // first attempt.
  await page.evaluate(() => {
    const broken = () => {
      throw new Error('cannot draw');
    };
    Object.assign(window.View!, { jsx: broken, jsxs: broken });
  });
  await openSettings(page);
  await islandsSettled(page);
  // Shows that the island's script did arrive. Without this, the classic row below might be there
  // simply because nothing had tried to replace it.
  expect(await page.evaluate(() => 'LmrViewSettingsMainHost' in window)).toBe(true);
  await page.locator('#btn-about-app').tap();
  await page.locator('#profile-about-overlay').waitFor();
});

test('the rank in view takes taps, and none beside it the focus, whoever draws them', async () => {
  const { page } = await openApp({ user: 'demo', shell: true });
  await page.locator('[data-tab="discover"]').tap();
  await stands(page, 'Discover');
  const author = page.locator('[data-rank="authors"] .work-row-btn').first();
  await author.waitFor();
  await author.focus();
  // While another rank is in view, a row of this one must refuse the focus even when asked
  // directly.
  expect(await author.evaluate(row => row.matches(':focus'))).toBe(false);

  // The click and the focus happen in one call, with no time for the pager to move in between.
  await author.evaluate((row: HTMLElement) => {
    document.querySelector<HTMLElement>('.mini-queue-tab[data-rank="authors"]')!.click();
    row.focus();
  });
  const pager = page.locator('#discover-rank-pager');
  // Polled until the pager rests at its left edge, since it may still be moving after the click.
  await expect.poll(() => pager.evaluate(({ scrollLeft }) => scrollLeft)).toBe(0);
  await page.evaluate(() =>
    window.LmrViewDiscoverBridge!.forDiscover().setRank('works', [null as never], {} as never),
  );
  // The null item has made the island give up. The locator is looked up again for the tap, so it
  // finds whichever row has taken over.
  await page.waitForFunction(() => !window.LmrViewDiscoverBridge!.forDiscover().active());
  await author.tap();
  await page.locator('#home-catalog-title').waitFor();
});

test('until the components are there, the classic screen serves and a notice is a plain line', async () => {
  const { page, picture } = await openApp({ user: 'demo', shell: true });
  const say = (text: string) => page.evaluate(said => window.LmrContentApp!.toast!(said), text);
  // Resolves with the route at the first request for the script. The request stays open until the
  // test continues it, which keeps the components away for as long as needed.
  const held = new Promise<Route>(resolve => page.route('**/js/islands.js', resolve));
  // Waits just for the navigation to begin. The held script could delay the load event, and a
  // reload that waited for it might not return.
  await page.reload({ waitUntil: 'commit' });
  await page.locator('#home-ptr-shift > #home-work-grid .home-work-item').first().waitFor();
  await say('已收藏');
  await page.locator('#toast').getByText('已收藏').waitFor();
  await picture('line');

  // Once the script is through and the home island stands, the same call must yield a bubble and
  // leave the plain line hidden.
  await (await held).continue();
  await stands(page, 'Home');
  await say('已取消收藏');
  await page.locator('.lmr-wx-bubble--hold').getByText('已取消收藏').waitFor();
  await picture('bubble');
  expect(await page.locator('#toast').isVisible()).toBe(false);
});

test('a browser gets the bubble after its first screen', async () => {
  const { page } = await openApp();
  // Waits for the function that shows the bubble; a notice sent earlier could still be a plain
  // line.
  await page.waitForFunction('window.View?.lmrNotify');
  await page.evaluate(() => window.LmrContentApp!.toast!('已收藏'));
  await page.locator('.lmr-wx-bubble').getByText('已收藏').waitFor();
});

test('a row that comes late takes the focus back, and one that is switched off stays usable', async () => {
  const { page } = await openApp({ user: 'demo', shell: true });
  // Holds back one island's script, so the settings open with classic rows and the swap happens
  // later, while another page lies on top.
  const held = new Promise<Route>(resolve => page.route('**/islands/settings-main-host.js', resolve));
  await openSettings(page);
  // A key, unlike a finger, doesn't wait until its button shows.
  await page.locator('#btn-about-app').waitFor();
  await page.locator('#btn-about-app').press('Enter');
  await page.locator('#profile-about-close').waitFor();
  await (await held).continue();
  await stands(page, 'SettingsMain');
  // Presence is enough here, because the page about the app may still cover the row.
  await page.locator('[data-row="btn-about-app"]').waitFor({ state: 'attached' });
  await page.locator('#profile-about-close').press('Enter');
  // The page was opened from the classic row, which the island has since replaced. The focus must
  // land on the new row, not be lost with the old one.
  await page.locator('[data-row="btn-about-app"]:focus').waitFor();

  // Written without a reload, so the switch has to be read when the card is opened. The rows below
  // must then work in their classic form.
  await page.evaluate(() => localStorage.setItem('lmr-view-playback', 'off'));
  await tapControl(page, 'btn-settings-playback');
  await tapControl(page, 'progress-keep-row');
  await page.locator('[data-keep="7"]').tap();
  await control(page, 'progress-keep-row').getByText('7天').waitFor();
});

test('an island that draws nothing gives way and is reported; a failed copy is forgotten with its page', async () => {
  const { page } = await openApp({ user: 'demo', shell: true });
  await openSettings(page);
  // Makes the native copy report failure, which brings up the hint to select the text by hand.
  await page.evaluate(() => Object.assign(window.LumoraNativeApp!, { copyText: async () => false }));
  await tapControl(page, 'btn-contact-us');
  await page.getByRole('button', { name: '复制微信号' }).tap();
  await page.getByText('请手动长按选择').waitFor();
  await page.locator('#profile-contact-close').tap();
  await tapControl(page, 'btn-contact-us');
  // The reopened page must be drawn before the hint is counted; otherwise zero could just mean
  // that nothing is there yet.
  await page.getByRole('button', { name: '复制微信号' }).waitFor();
  expect(await page.getByText('请手动长按选择').count()).toBe(0);
  await page.locator('#profile-contact-close').tap();
  await page.locator('#profile-settings-close').tap();

  // Stays in the page as a handle, so reports that arrive later can still be read from it. A later
  // report under the same name replaces the earlier one.
  const told = await page.evaluateHandle(() => {
    const probes: Record<string, unknown> = {};
    Object.assign(window.LumoraCrashLog!, {
      accept: (name: string, fields: object) => (probes[name] = fields),
    });
    // Replaced while the settings are closed. The next opening gets an app that can be unmounted
    // but puts nothing on the page, which differs from one that throws.
    window.View!.app = () => ({ unmount() {} });
    return probes;
  });
  await page.locator('#btn-profile-settings').tap();
  // The report is undefined until the island has been found empty, so the check is repeated for up
  // to ten seconds.
  await expect
    .poll(() => told.evaluate(probes => probes['settings-main.view-island']), { timeout: 10_000 })
    .toMatchObject({ reason: 'painted-empty', key: 'lmr-view-settings-main' });
  await page.locator('#btn-about-app').waitFor();
});

test('the veil does not outlast a sign-in that never answers', async () => {
  const { page } = await openApp({ shell: true });
  const veil = page.locator('.lmr-login-pass');
  await page.evaluate(() => window.LumoraLoginModal!.show());
  // These functions are sent to the page and run there, so they may use its globals but no
  // variables of the test.
  const waysOut = [() => document.dispatchEvent(new Event('visibilitychange')), () => history.back()];
  for (const leave of waysOut) {
    await page.evaluate(() => window.LumoraLoginModal!.showPass());
    await veil.waitFor();
    await page.evaluate(leave as () => void);
    // The veil must leave the document, not merely become invisible. The next round shows it again
    // to try the other way out.
    await veil.waitFor({ state: 'detached' });
  }
});
