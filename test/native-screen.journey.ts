/*
 * Drives the app in a browser page beside a phone shell reached through window.__shell, and checks
 * that the shell's screen in #phone-player and the page's own player take over from one another
 * without both or neither being left. Tests mostly begin with listen, which starts a queue and
 * hands back the page, the frame of the screen and helpers to press its keys. From there they act
 * through taps, Back or direct calls, and wait on inFront, raised or atHome before the next step,
 * since a step taken mid-slide would meet the wrong layer. Engine state, the screen's model and
 * the recorded log lines are read from the page, and faults are set on the same shell object.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { isNoise } from '../src/kernel/telemetry/probe-noise.ts';
import { control, islandsSettled } from './control.ts';
import { type AppOptions, openApp } from './journey.ts';

type Watched = Window & { seen: string[] };

/** A phone on which a poem with timed words plays, and whose shell draws the player. */
async function listen(options: AppOptions = {}) {
  // The caller's options are spread last, so they can override even the user and the screen
  // setting.
  const app = await openApp({ user: 'demo', screen: true, ...options });
  const { page } = app;
  await page.locator('#home-work-grid .home-work-item').first().waitFor();
  await page.waitForFunction(() => window.LumoraNativePlayerAccept);
  await page.evaluate(async () => {
    // What the phone says stays until it says something else: a busy machine may look late.
    const { screen } = window.__shell!;
    const { toast } = screen!;
    // The method was taken off its object, so it needs the screen as receiver again. Whatever
    // duration the caller asks for is replaced by a minute.
    screen!.toast = message => toast.call(screen, message, 60_000);
    const log = window.LumoraCrashLog!;
    const { accept } = log;
    // The same array is held by the closure below and by the window, so later evaluations read
    // what the log wrapper pushes.
    const seen: string[] = ((window as unknown as Watched).seen = []);
    // The record is written before the log gets the entry, so outcomes that the log itself drops
    // are still seen. An entry without a reason becomes "name undefined", which HEALTHY accepts.
    log.accept = (name, fields) => {
      seen.push(`${name} ${fields?.reason}`);
      accept(name, fields);
    };
    const ask = async (path: string) => (await fetch(`api/content/${path}`)).json();
    const { work } = await ask('work.php?id=101');
    const { items } = await ask(`works.php?cid=${work.cid}&per_page=6`);
    // Work 101 goes first and is filtered out of the list, so it can't stand in the queue twice.
    // With six rows asked for, the queue has at most seven works, and later tests count on places
    // 1 to 3 being filled.
    window.__lmrMiniCore!.submitQueue([work, ...items.filter(({ id }: typeof work) => id !== work.id)], 0);
    window.__lmrMiniCore!.setLoopMode('list');
    await window.__lmrMiniCore!.playAt(0);
  });
  await page.waitForFunction(() => window.__shell!.phone.engine.state().isPlaying);
  const screen = page.frameLocator('#phone-player');
  return {
    ...app,
    screen,
    // Locators are looked up at each use, so a key may be named here before the screen has drawn
    // it.
    key: (name: string) => screen.locator(`.key[data-key="${name}"]`),
    seen: () => page.evaluate(() => (window as unknown as Watched).seen),
    async open() {
      await page.locator('#mini-track-info').tap();
      await inFront(page);
    },
  };
}

/** What the checks say of a screen that is well, beside the outcomes that the log drops. */
const HEALTHY = / (undefined|visible|land|port|long|playing|stopped|[a-z]+-ok|stars|tingdan-tap)$/;
/**
 * A record counts when its name has one of the watched beginnings, except native-play., and its
 * reason is neither healthy nor noise. For example "native-lock.lyrics land" is dropped by
 * HEALTHY, while "native-lyrics.open native-empty" is left to isNoise, which gets just
 * "native-empty".
 */
const complaints = (seen: string[]) =>
  seen.filter(
    record =>
      /^(native-(?!play\.)|home-chrome|mode-sheet)/.test(record) &&
      !HEALTHY.test(record) &&
      !isNoise(record.split(' ')[1]!),
  );

/**
 * Being visible is not enough here: the frame must be what a finger would hit near the top edge,
 * must have finished its slide (top is 0), and no sheet may be marked as open over it.
 */
const inFront = (page: Page) =>
  page.waitForFunction(() => {
    const frame = document.elementFromPoint(195, 10);
    const isRaised = document.documentElement.classList.contains('lmr-native-sheet-open');
    return frame?.id === 'phone-player' && frame.getBoundingClientRect().top === 0 && !isRaised;
  });
/**
 * The model's suspended flag is what tells that a sheet has the front. Pressing Back before it is
 * set could close the player instead of the sheet.
 */
const raised = (page: Page) => page.waitForFunction(() => window.__shell!.screen!.model.suspended);
const back = (page: Page) => page.evaluate(() => window.__shell!.back());

/**
 * Home means that the screen is hidden, the mini bar is there, and no player or sheet class is
 * left on the root element. The pattern has no end anchor, so longer names such as
 * lmr-native-sheet-open count too.
 */
async function atHome(page: Page): Promise<void> {
  await page.locator('#phone-player').waitFor({ state: 'hidden' });
  await page.locator('#mini-track-info').waitFor();
  await page.waitForFunction(
    () => !/lmr-(native-(player|sheet)|full-player)/.test(document.documentElement.className),
  );
}

/**
 * Sets the look through the view itself, without the mode sheet. A refused look fails here at
 * once, not later as a timeout on a background that never comes.
 */
async function wear(page: Page, mode: string): Promise<void> {
  expect(await page.evaluate(id => window.LmrFullPlayerView!.active!.setMode(id), mode)).toBe(true);
}

test('the phone draws the player: words follow the voice, each sheet rises over it, and Back steps down', async () => {
  const { page, screen, key, open, picture, seen } = await listen();
  await open();
  await screen.locator('.cue.is-active').waitFor();
  // The seek bar tells only the engine; the next line is the one after where that stands.
  await key('play').tap();
  // The engine must stand still first, or the voice could move the active line by itself and the
  // check below would prove nothing about the key.
  await page.waitForFunction(() => !window.__shell!.phone.engine.state().playing);
  await page.evaluate(() => {
    const { phone, screen, tell } = window.__shell!;
    // Half a second into cues[3], the fourth line, so lyricNext must lead to the fifth. That is
    // nth-child(5), which counts from one. Had the page gone by an older position, another line
    // would light up.
    phone.engine.seek(screen!.model.track!.cues[3]!.start + 0.5);
    tell('LumoraPlayerUi', 'action', { kind: 'lyricNext' });
  });
  await screen.locator('.cue:nth-child(5).is-active').waitFor();
  await key('play').tap();
  await key('pinyin').tap();
  await screen.locator('.is-active .sign small').first().waitFor();
  await key('like').tap();
  // Both conditions must hold for one element, so another pressed key can't satisfy this.
  await key('like').and(screen.locator('[aria-pressed="true"]')).waitFor();
  await key('loop').tap();
  await screen.getByText('单曲循环').waitFor();
  await picture('screen');

  const sheets = {
    queue: '#mini-queue-sheet',
    share: '#full-share-sheet',
    comments: '#full-comment-overlay',
    mode: '#full-player-mode-sheet',
    study: '#full-study-sheet',
    tingdan: '#add-playlist-modal',
    sleep: '#sleep-timer-menu',
  };
  for (const [name, sheet] of Object.entries(sheets)) {
    await key(name).tap();
    await raised(page);
    // A trial tap does the checks of a tap without tapping: the sheet must be visible, still and
    // not covered by the screen.
    await page.locator(sheet).tap({ trial: true });
    await picture(`screen under ${name}`);
    // This Back may take down only the sheet. inFront then fails if the player went with it.
    await back(page);
    await inFront(page);
  }
  // Search is kept out of the table because it needs a query and a result before there is anything
  // to look at.
  await key('search').tap();
  await page.locator('#player-search-input').fill('静夜');
  await page.locator('.player-search-item').first().waitFor();
  await picture('screen under search');
  await back(page);
  await inFront(page);
  expect(await page.evaluate(() => window.LumoraNativeApp!.isNativePlayerUiOpen())).toBe(true);

  await key('sleep').tap();
  await page.locator('#sleep-timer-menu').getByText('30分钟').tap();
  // Attached is enough, as the toast need not be visible at the moment of the check.
  await screen.locator('.toast', { hasText: '30' }).waitFor({ state: 'attached' });
  // Thirty minutes counting down soon reads something like 29:58. "30:00" doesn't match, so the
  // wait also shows that the countdown runs.
  await key('sleep')
    .getByText(/2\d:\d\d/)
    .waitFor();
  await inFront(page);
  // With no sheet open, the same Back now closes the player itself.
  await back(page);
  await atHome(page);
  await open();
  await key('close').tap();
  await atHome(page);
  expect(complaints(await seen())).toEqual([]);
});

test('every look is drawn; the immersive ones turn and lock, the cream one has lists of its own', async () => {
  const { page, screen, key, open, picture, seen } = await listen({ dark: true });
  await open();
  // From the id of a look to the background that the screen must report for it. The two names
  // differ for three of the four.
  const looks = { image: 'image', starfield: 'stars', wave: 'gif', cloud: 'fog' };
  for (const [mode, background] of Object.entries(looks)) {
    await wear(page, mode);
    await screen.locator(`[data-bg="${background}"]`).waitFor();
    await picture(`screen ${mode}`);
  }
  await screen.locator('.lyrics').tap();
  await key('rotate').tap();
  await page.locator('html.lmr-native-fake-landscape').waitFor({ state: 'attached' });
  await picture('screen turned');
  await key('lock').tap();
  // Once locked, even the lock key goes away, and a tap on the lyrics has to bring it back.
  await key('lock').waitFor({ state: 'hidden' });
  // Waits for the log to confirm the lyrics while the screen is still locked, so this has to come
  // before the unlocking.
  await expect.poll(seen, { timeout: 20_000 }).toContain('native-lock.lyrics ok');
  await screen.locator('.lyrics').tap();
  // It shows for a moment only.
  await key('lock').dispatchEvent('click');
  await key('rotate').tap();
  await screen.locator('.lyrics').tap();
  await key('mode').tap();
  // Here the cards belong to the page. After the change to the cream look, the same kind of choice
  // is looked for inside the frame of the screen.
  await page.locator('.full-player-mode-card', { hasText: '极简模式' }).tap();
  await page.locator('#full-player-mode-preview-use').tap();
  await screen.locator('[data-chrome="cream"]').waitFor();
  await inFront(page);
  await picture('screen minimal');

  await page.evaluate(() => {
    const core = window.__lmrMiniCore!;
    // Cuts the queue to the current work and the last two others, so the list below has exactly
    // three rows. The current one is excluded by identity first, or it could be among the last two
    // and appear twice.
    core.submitQueue([core.track!, ...core.queue.filter(row => row !== core.track).slice(-2)], 0);
  });
  await key('queue').tap();
  await expect.poll(() => screen.locator('[data-key="queuePick"]').count(), { timeout: 20_000 }).toBe(3);
  await picture('screen list');
  await screen.locator('[data-key="queuePick"]').nth(2).tap();
  // The engine keeps its track id as a string while the queue's id may be a number, hence the
  // conversion. nth(2) and queue[2] both count from zero and mean the third row.
  await page.waitForFunction(
    () => window.__shell!.phone.engine.state().trackId === String(window.__lmrMiniCore!.queue[2]!.id),
  );
  // From here the choices for sleep, share and mode are all found in the screen's own frame, and
  // no sheet of the page is waited for.
  await key('sleep').tap();
  await screen.getByText('15分钟').tap();
  await screen.getByText('将在 15 分钟后停止播放').waitFor();
  await key('share').tap();
  await screen.getByText('复制链接').tap();
  await screen.getByText('链接已复制').waitFor();
  await key('mode').tap();
  await screen.getByText('纯色模式').tap();
  await screen.locator('[data-bg="color"]').waitFor();
  expect(complaints(await seen())).toEqual([]);
});

test('reading along on the screen: the questions rise over it, and the take is kept', async () => {
  const { page, screen, key, open, picture } = await listen();
  await open();
  await key('study').tap();
  // An exact match, so that a longer text containing these two characters isn't tapped.
  await page.locator('#full-study-sheet').getByText('跟读', { exact: true }).tap();
  await page.getByText('开始录音').tap();
  await inFront(page);
  await key('followOff').waitFor();
  await key('play').tap();
  await screen.locator('.is-recording').waitFor();
  await picture('screen recording');
  // Nothing is pressed between the two waits: the recording has to end by itself. Only then is
  // following turned off, which brings up the question whether to keep the take.
  await screen.locator('.screen:not(.is-recording)').waitFor();
  await key('followOff').tap();
  await page.locator('#full-follow-save-sheet').getByText('保存', { exact: true }).tap();
  await inFront(page);
  // Either wording will do: the take may have been saved or already uploaded.
  await screen.locator('.toast', { hasText: /已保存|已上传/ }).waitFor({ state: 'attached' });
  await key('myRead').tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getPlaybackSource() === 'myRead');
});

test('random listening has the screen too, with its tags over it, and gives the own work back', async () => {
  const { page, screen, key, picture } = await listen();
  const sounding = () => page.evaluate(() => window.__shell!.phone.engine.state().trackId);
  // Gives the player a loop mode other than the one set by listen before random listening starts.
  await page.evaluate(() => window.__lmrMiniCore!.setLoopMode('single'));
  await page.locator('[data-action="random"]').tap();
  await screen.locator('[data-chrome="random"]').waitFor();
  await inFront(page);
  // Work 101 was sounding before, so any other id shows that random listening has reached the
  // engine and not just the screen.
  await expect.poll(sounding, { timeout: 20_000 }).not.toBe('101');
  // The screen's model may lag behind the engine for a moment, so their agreement is waited for.
  await page.waitForFunction(
    () => window.__shell!.screen!.model.track!.trackId === window.__shell!.phone.engine.state().trackId,
  );
  await key('randomPick').tap();
  await raised(page);
  await page.locator('#random-pick-tabs').waitFor();
  await picture('screen under tags');
  await back(page);
  await inFront(page);
  await key('close').tap();
  await atHome(page);
  // Closing must undo both changes: the own work is current again, and the look is back to the
  // plain colour.
  await page.waitForFunction(
    () =>
      String(window.__lmrMiniCore!.track!.id) === '101' &&
      window.LmrFullPlayerView!.active!.getModeId() === 'color',
  );
});

test('after twenty quick switches title, cover, words and sound agree', async () => {
  const { page, key, open } = await listen();
  await open();
  // Every fifth press goes back: 4, 9, 14 and 19, so sixteen go forward and four back. Dispatched
  // clicks don't wait for the screen to settle, so a switch can begin while the one before is
  // still under way.
  for (let press = 0; press < 20; press++)
    await key(press % 5 === 4 ? 'prev' : 'next').dispatchEvent('click');
  // Everything is compared within one evaluation, so the values belong to the same moment. Read
  // one by one, they could mix two works.
  await page.waitForFunction(() => {
    const { model } = window.__shell!.screen!;
    const sound = window.__shell!.phone.engine.state();
    const core = window.__lmrMiniCore!;
    const work = core.track!;
    const rows = window.LmrLyricsPanel!.cuesFromTrack(work).cues;
    const isOneWork = [sound.trackId, model.track!.trackId].every(id => id === String(work.id));
    const isDressed =
      model.track!.title === work.title && model.coverUrl === (work.player_cover_url || work.cover_url);
    // More than one row is required, because two empty lists would also be equal.
    const hasWords = rows.length > 1 && model.track!.cuesJson === JSON.stringify(rows);
    return sound.isPlaying && !core._cutPending && isOneWork && isDressed && hasWords;
  });
});

test.each(['color', 'wave'])(
  'a player in %s that is opened again while it slides away stays open',
  async look => {
    const { page, open } = await listen();
    await open();
    await wear(page, look);
    const isOpen = await page.evaluate(async () => {
      // Only the ink look has a font of its own, and waits a second for it.
      window.LmrThemeEngine!.ensureFont = () => new Promise(() => {});
      const view = window.LmrFullPlayerView!.active!;
      const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
      // Only 50 ms pass between closing and opening, so the end of the first slide falls after the
      // player has been opened again and must not take it down.
      view.close(true);
      await pause(50);
      view.open();
      // Longer than the page waits for the end of a close, and for a font.
      await pause(1700);
      // The page's view and the native side each keep their own idea of being open, and both must
      // agree.
      return view.isOpen() && window.LumoraNativeApp!.isNativePlayerUiOpen();
    });
    expect(isOpen).toBe(true);
    await inFront(page);
    await back(page);
    await atHome(page);
  },
);

// With 1500 ms, Back is pressed at about 500 and the app must be at home when the screen arrives.
// With 3200 ms nobody presses anything, and the web player is expected to have stepped in.
test.each([1500, 3200])(
  'a screen that comes up %i ms late does not stay over a page that has gone on',
  async late => {
    const { page } = await listen();
    await page.evaluate(wait => {
      const screen = window.__shell!.screen!;
      const open = screen.open.bind(screen);
      // Replaces the method on this one object and keeps the bound original. The flag is set just
      // before the real opening.
      screen.open = async track => {
        await new Promise(resolve => setTimeout(resolve, wait));
        (window as { cameUp?: boolean }).cameUp = true;
        return open(track);
      };
    }, late);
    await page.locator('#mini-track-info').tap();
    if (late < 2500) {
      await page.waitForTimeout(500);
      await back(page);
    }
    // Without this wait the next check would pass before the screen had tried to come up, because
    // it is hidden until then too.
    await page.waitForFunction(() => (window as { cameUp?: boolean }).cameUp);
    await page.locator('#phone-player').waitFor({ state: 'hidden' });
    if (late < 2500) await atHome(page);
    else await page.locator('#panel-player.is-expanded').waitFor();
  },
);

// With closes delayed by 800 ms, the first row closes at 1500 and opens again at 2000, so the old
// close lands at 2300 at the earliest. In the second, the screen comes up at 1000, and a close
// asked for then lands at 1800, after the reopening at 1600.
test.each([
  ['the last close', { openMs: 0, openFor: 1500 }],
  ['the close of a screen that came up late', { openMs: 1000, openFor: 100 }],
])('a player stays open when a slow shell still has %s to carry out', async (_, times) => {
  const { page } = await listen();
  const isOpen = await page.evaluate(async ({ openMs, openFor }) => {
    const screen = window.__shell!.screen!;
    const pause = (ms = 0) => new Promise(resolve => setTimeout(resolve, ms));
    // Taken from the prototype because the assignments below cover the methods on the object. They
    // have no receiver of their own and are called with the screen.
    const { open, close } = Object.getPrototypeOf(screen) as typeof screen;
    // Holds one wait, so only the first opening is slow. After that pop gives undefined, and the
    // default of pause makes it 0 ms.
    const waits = [openMs];
    screen.open = async track => {
      await pause(waits.pop());
      return open.call(screen, track);
    };
    screen.close = async slides => {
      await pause(800);
      close.call(screen, slides);
    };
    const view = window.LmrFullPlayerView!.active!;
    view.open();
    await pause(openFor);
    view.close(true);
    await pause(openMs + 500);
    view.open();
    // Long enough for the delayed close to be carried out. Looking earlier could find the player
    // open and miss its being closed.
    await pause(3000);
    return [view.isOpen(), window.LumoraNativeApp!.isNativePlayerUiOpen(), screen.model.showing];
  }, times);
  expect(isOpen).toEqual([true, true, true]);
  await inFront(page);
});

test('whichever call fails or never answers, there is a player', async () => {
  const { page, key, open } = await listen();
  // Checks that the web player is usable and not merely present, and that the screen isn't showing
  // as well. It closes the player and mends the shell, so the next fault starts from a working
  // one.
  const webPlayer = async () => {
    await page.locator('#panel-player.is-expanded').waitFor();
    await islandsSettled(page);
    await control(page, 'full-btn-play').tap({ trial: true });
    expect(await page.locator('#phone-player').isVisible()).toBe(false);
    await page.locator('#full-player-close').tap();
    await atHome(page);
    await page.evaluate(() => window.__shell!.mend());
  };
  // The first fault makes a call fail, the second leaves it without an answer. The page has to
  // cope with both, as silence raises no error to react to.
  for (const fault of ['fail', 'silence'] as const) {
    await page.evaluate(fault => window.__shell![fault]('LumoraPlayerUi.open'), fault);
    await page.locator('#mini-track-info').tap();
    await webPlayer();

    await page.evaluate(fault => {
      const { LumoraPlayerUi, LumoraGlBg } = window.LumoraBridge!.plugins!;
      const calls = Object.entries({ LumoraPlayerUi, LumoraGlBg }).flatMap(([name, plugin]) =>
        Object.keys(plugin!).map(call => `${name}.${call}`),
      );
      // Every listed call except open and close is broken, so LumoraGlBg.concealWeb is hit while
      // LumoraPlayerUi.open is spared. The screen must still come up, pause and resume the engine,
      // and go away.
      for (const call of calls) if (!/\.(open|close)$/.test(call)) window.__shell![fault](call);
    }, fault);
    await open();
    await key('play').tap();
    await page.waitForFunction(() => !window.__shell!.phone.engine.state().playing);
    await key('play').tap();
    await back(page);
    await atHome(page);
    await page.evaluate(() => window.__shell!.mend());
  }

  // One that won't close lies under the app until it is wanted again.
  await open();
  await page.evaluate(() => window.__shell!.fail('LumoraPlayerUi.close'));
  await back(page);
  // The trial tap passes only if nothing covers the mini bar, so a screen that failed to close
  // must not catch touches.
  await page.locator('#mini-track-info').tap({ trial: true });
  await page.evaluate(() => window.__shell!.mend());

  // A screen that can't get back on top after a sheet is opened anew.
  await open();
  await key('share').tap();
  await raised(page);
  // Set only once the sheet is up, so that it strikes on the way back and not on the way there.
  await page.evaluate(() => window.__shell!.fail('LumoraGlBg.concealWeb'));
  await back(page);
  await inFront(page);
});

test('what a bad report shows is repaired', async () => {
  const { page, screen, open, seen } = await listen();
  // Polls the records, since the page notices such a state some time after it arises.
  const saw = (record: string) => expect.poll(seen, { timeout: 20_000 }).toContain(record);
  await open();
  await screen.locator('.cue.is-active').waitFor();

  // The lyrics get lost in the fog.
  await wear(page, 'cloud');
  await page.evaluate(() => {
    const phone = window.__shell!.screen!;
    // Empties the lines and their JSON form together, so that the model agrees with itself and
    // merely has no words.
    phone.change({ track: { ...phone.model.track!, cues: [], cuesJson: '[]' } });
  });
  // The record shows that the loss was noticed, and the active line after it that the words were
  // brought back.
  await saw('native-lyrics.open native-empty');
  await screen.locator('.cue.is-active').waitFor();

  // It says that it is gone, and stays so.
  await page.evaluate(() => (window.__shell!.screen!.overruled = { overlayVis: 8 }));
  await wear(page, 'color');
  await saw('mode-sheet.surface overlay-gone');
  // Since the screen keeps saying that it is gone, the web player must be in front and reachable.
  await page.locator('#panel-player.is-expanded #full-vinyl-stage').tap({ trial: true });
});

test('a sheet that does not come gives the screen back, and the sleep timer puts its keys out', async () => {
  const { page, errors, key, open } = await listen();
  // The request aborted below leaves such a message, which has to be announced as expected.
  errors.expect(/ERR_FAILED/);
  await page.route(/player-document\.js/, route => route.abort());
  await open();
  await key('study').tap();
  await page.locator('#full-study-sheet [data-act="doc"]').tap();
  // No Back is pressed: the page must give up the sheet by itself when its script can't be loaded.
  await inFront(page);

  await wear(page, 'starfield');
  // Both keys must be lit first, or the unlit audio key at the end would show no change.
  for (const name of ['effect', 'audio']) {
    await key(name).tap();
    await expect.poll(() => key(name).getAttribute('aria-pressed'), { timeout: 20_000 }).toBe('true');
  }
  await page.evaluate(() => window.LmrSleepTimer!.active!.setSeconds(1, '1'));
  await expect.poll(() => key('audio').getAttribute('aria-pressed'), { timeout: 20_000 }).toBe('false');
});

test('work after work takes the colour of its own cover', async () => {
  const { page, key, open } = await listen({ covers: true });
  await open();
  for (let skips = 0; skips < 4; skips++) {
    const cover = await page.evaluate(() => {
      const { queue, index } = window.__lmrMiniCore!;
      // After the last work the next one is the first again.
      const next = queue[index + 1] ?? queue[0]!;
      return (next.player_cover_url || next.cover_url)!;
    });
    // From the second skip on, the press waits until the colour of the coming cover is known. The
    // first skip can't rely on that, so below it is held only to the right cover.
    if (skips) await page.waitForFunction(url => window.LmrCoverColorExtractor!.hexForUrl(url), cover);
    await key('next').tap();
    await page.waitForFunction(
      ([url, isAhead]) => {
        const colours = window.LmrCoverColorExtractor!;
        const { coverUrl, coverHex } = window.__shell!.screen!.model;
        if (coverUrl !== url || window.__lmrMiniCore!._cutPending) return false;
        // The screen gets the extracted colour lifted into the light range, so the raw value would
        // not match.
        return !isAhead || coverHex === colours.liftToLightRange(colours.hexForUrl(url));
      },
      [cover, skips > 0] as const,
    );
  }
});

test.each(['color', 'cloud'])('in "%s" a colour that comes late still reaches the screen', async look => {
  const { page, open } = await listen();
  await open();
  await wear(page, look);
  const cover = await page.evaluate(() => {
    const { queue } = window.__lmrMiniCore!;
    // Nobody fetches the colour of the work after the next one ahead.
    return queue[2]!.player_cover_url || queue[2]!.cover_url!;
  });
  // Holds the colour back for four seconds, so the work is already playing when it arrives.
  await page.route('**/cover-proxy.php*', async route => {
    await new Promise(resolve => setTimeout(resolve, 4000));
    await route.fulfill({ json: { ok: true, hex: '#bb4433' } });
  });
  await page.evaluate(() => window.__lmrMiniCore!.playAt(2));
  await page.waitForFunction(url => window.LmrCoverColorExtractor!.hexForUrl(url) === '#bb4433', cover);
  // The cloud look takes the colour as it comes, the plain one takes it lifted.
  const wanted =
    look === 'cloud'
      ? '#bb4433'
      : await page.evaluate(() => window.LmrCoverColorExtractor!.liftToLightRange('#bb4433'));
  await expect
    .poll(() => page.evaluate(() => window.__shell!.screen!.model.coverHex), { timeout: 20_000 })
    .toBe(wanted);
});

// Goes without listen, which waits for playback that this test has no need of.
test("a tap waits for the screen's script, and without it the web player serves", async () => {
  const { page, errors } = await openApp({ user: 'demo', screen: true });
  errors.expect(/ERR_FAILED/);
  const SCRIPT = /native-player-screen\.js/;
  await page.route(SCRIPT, route => route.abort());
  // The wait for the failed request is set up together with the reload, because a listener added
  // afterwards could miss it.
  await Promise.all([
    page.waitForEvent('requestfailed', request => SCRIPT.test(request.url())),
    page.reload(),
  ]);
  await page.locator('#mini-track-info').tap();
  await page.locator('#panel-player.is-expanded #full-player-close').tap();
  await atHome(page);
  // There is no reload after this, so the next tap itself has to get the script after the earlier
  // failure.
  await page.unroute(SCRIPT);
  await page.locator('#mini-track-info').tap();
  await inFront(page);
});

test('a change of sheets that is called off gives the screen back', async () => {
  const { page, key, open } = await listen();
  await open();
  const menu = page.locator('#sleep-timer-menu');
  // A dispatched click doesn't wait for the menu to stand still, so it can land while the menu is
  // sliding out.
  const tap = (text: string) => page.locator('.sleep-timer-option', { hasText: text }).dispatchEvent('click');
  const roads: Record<string, () => Promise<unknown>> = {
    'Back while the menu slides out': async () => {
      await tap('自定义');
      await back(page);
    },
    'a time chosen while it slides out': async () => {
      await tap('自定义');
      await tap('90分钟');
    },
    'Back after 取消': async () => {
      await tap('自定义');
      await page.locator('#sleep-timer-custom-picker.is-open').waitFor();
      await tap('取消');
      await back(page);
    },
  };
  for (const [road, leave] of Object.entries(roads)) {
    await key('sleep').tap();
    await raised(page);
    await menu.waitFor();
    await leave();
    // The road is given as the message, since a bare timeout wouldn't tell which of them left the
    // screen suspended.
    await expect
      .poll(() => page.evaluate(() => window.__shell!.screen!.model.suspended), { message: road })
      .toBe(false);
    await inFront(page);
  }
});

test('a work that the engine refuses is shown by the web player, the next one by the screen again', async () => {
  const { page, open, picture } = await listen();
  await open();
  await page.evaluate(() => {
    // Breaks all four, so that the engine can't get the work by another of these calls when one is
    // refused.
    for (const call of ['prepare', 'play', 'seekToTrack', 'addNext']) {
      window.__shell!.fail(`LumoraPlayback.${call}`);
    }
    void window.__lmrMiniCore!.playAt(3);
  });
  await page.locator('#full-lyrics-body .lyric-line.is-active').waitFor();
  await page.locator('#phone-player').waitFor({ state: 'hidden' });
  // The button is called 暂停 (pause) only while something plays, so this shows that the page itself
  // has taken over the sound.
  await control(page, 'full-btn-play')
    .and(page.getByRole('button', { name: '暂停' }))
    .waitFor();
  const title = await page.evaluate(() => window.__lmrMiniCore!.track!.title!);
  await page.locator('#full-lyrics-body').getByText(title).first().waitFor();
  await picture('played by the page');
  await page.evaluate(() => window.__shell!.mend());
  await page.locator('#full-player-close').tap();
  await atHome(page);
  await page.evaluate(() => window.__lmrMiniCore!.playAt(1));
  await page.waitForFunction(() => window.__shell!.phone.engine.state().isPlaying);
  await open();
  // The page plays it from now on.
  await page.evaluate(() => void window.__lmrMiniCore!.playAt(3));
  // The shell has been mended by now, yet this work stays with the page, so the screen must make
  // way again.
  await page.locator('#phone-player').waitFor({ state: 'hidden' });
  await page.locator('#full-player-title', { hasText: title }).waitFor();
});
