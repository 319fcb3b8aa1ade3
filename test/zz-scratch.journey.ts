/*
 * Three journeys, run once for each way of opening the app, that print how the player behaves when
 * a work is started under awkward conditions: with progress saved just before its end, with an
 * expired audio address, and without a network. Each opens the app, starts a work from the home
 * grid, waits until it really plays, changes the condition and then logs the player's state at
 * intervals. The result is read from the console: no printed state is compared with an expected
 * value, so a journey fails through a wait that runs out or a call that throws.
 */
import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { openApp } from './journey.ts';

/**
 * The function runs inside the page, so it can use nothing from this module and must return plain
 * data. Times are rounded to tenths: 12.34 becomes 12.3. Without a track the id is undefined, and
 * JSON.stringify then leaves it out of the printed line.
 */
const state = (page: Page) =>
  page.evaluate(() => {
    const core = window.__lmrMiniCore!;
    const { track, playing, currentTime, duration } = core.getState();
    return {
      id: track?.id,
      playing,
      t: Math.round(currentTime * 10) / 10,
      d: Math.round(duration * 10) / 10,
      native: core._usingNative,
      q: core.queue.length,
      i: core.index,
    };
  });
const works = (page: Page) => page.locator('#home-work-grid .home-work-item');
/**
 * Options spread over the common ones when the app is opened. The keys also serve as test names. A
 * name that is not a key would spread undefined, which adds nothing, and so would run like
 * browser.
 */
const MODES: Record<string, object> = { browser: {}, shell: { shell: true }, screen: { screen: true } };

test.each(Object.keys(MODES))('near the end %s', async name => {
  const { page, errors } = await openApp({ user: 'demo', ...MODES[name] });
  errors.expect(/./);
  await works(page).first().waitFor();
  const id = (await works(page).nth(4).getAttribute('data-work-id'))!;
  // long work's length
  const d = await page.evaluate(async id => {
    const a = new Audio();
    const r = await (await fetch(`api/content/work.php?id=${id}`)).json();
    return [r.work.title, r.work.duration_label, r.work.duration];
  }, id);
  console.log(name, 'work', id, d);
  await works(page).nth(4).tap();
  // The length must be known as well as playback started, because the saved position is worked out
  // from it.
  await page.waitForFunction(
    () => window.__lmrMiniCore!.getState().duration > 0 && window.__lmrMiniCore!.getState().playing,
  );
  const { d: length } = await state(page);
  // Moves on to another work first, so that the later tap on the fifth one starts it again rather
  // than pressing the work already playing.
  await works(page).nth(5).tap();
  await page.waitForTimeout(2500);
  // A length of 180 gives a saved position of 179.2. The number travels as a string so that both
  // values share one type, and is turned back in the page.
  await page.evaluate(
    ([id, t]) => window.LumoraSync!.saveProgress(id!, Number(t)),
    [id, String(length - 0.8)],
  );
  await works(page).nth(4).tap();
  // Eight looks half a second apart cover about four seconds, well beyond the 0.8 seconds that
  // remain.
  for (let i = 0; i < 8; i++) {
    await page.waitForTimeout(500);
    console.log(name, 'near end', JSON.stringify(await state(page)));
  }
});

test.each(Object.keys(MODES))('stale pick %s', async name => {
  const { page, errors } = await openApp({ user: 'demo', ...MODES[name] });
  errors.expect(/./);
  await works(page).first().waitFor();
  await works(page).nth(4).tap();
  await page.waitForFunction(
    () => window.__lmrMiniCore!.getState().duration > 0 && window.__lmrMiniCore!.getState().playing,
  );
  await page.evaluate(() => {
    const c = window.__lmrMiniCore!;
    c.seek(c.getState().duration / 2);
  });
  await page.waitForTimeout(1500);
  console.log(name, 'before', JSON.stringify(await state(page)));
  await page.evaluate(() => {
    const c = window.__lmrMiniCore!;
    localStorage.removeItem('lumora_play_progress_v1');
    localStorage.setItem('lumora_progress_keep_v1', '0');
    // Counted in seconds, not milliseconds: at 100,900 ms this gives 100 - 5 = 95, which has
    // already passed.
    c.track!._audioExpiresAt = Math.floor(Date.now() / 1000) - 5;
  });
  await page.evaluate(async () => {
    const c = window.__lmrMiniCore!;
    // The array is copied but its rows are the same objects, so changes made to a row beforehand
    // still count.
    await window.LmrContentApp!.playQueue([...c.queue], c.index, { keepTingdan: true, listPick: true });
  });
  for (let i = 0; i < 4; i++) {
    await page.waitForTimeout(500);
    console.log(name, 'stale pick', JSON.stringify(await state(page)));
  }
});

test.each(['shell', 'screen', 'browser'])('file out of reach %s', async name => {
  const { page, errors } = await openApp({ user: 'demo', ...MODES[name] });
  errors.expect(/./);
  await works(page).first().waitFor();
  const id = (await works(page).nth(5).getAttribute('data-work-id'))!;
  await page.evaluate(w => window.LumoraSync!.saveProgress(w, 7), id);
  await works(page).nth(4).tap();
  await page.waitForFunction(
    () => window.__lmrMiniCore!.getState().duration > 0 && window.__lmrMiniCore!.getState().playing,
  );
  // Sign ahead
  console.log(
    'signed',
    await page.evaluate(async id => {
      const c = window.__lmrMiniCore!;
      const row = c.queue.find(r => String(r.id) === id);
      // A work that is not in the queue gets a minimal row with its id. The printed boolean tells
      // which case it was.
      const t = row ?? { id, title: '' };
      return [Boolean(row), await window.LumoraAudioAccess!.prefetchTrackUrl(t as never, { press: 1 })];
    }, id),
  );
  // Comes after the signing, which may need the network. The next call also tells the shell's
  // phone, where there is one; elsewhere it does nothing.
  await page.context().setOffline(true);
  await page.evaluate(() => window.__shell?.phone.setOnline(false));
  await works(page).nth(5).tap();
  for (let i = 0; i < 3; i++) {
    await page.waitForTimeout(700);
    console.log(
      name,
      'offline',
      JSON.stringify(await state(page)),
      await page.evaluate(() =>
        JSON.stringify([window.__lmrMiniCore!.dueStart?.from, window.__lmrMiniCore!._wantPlaying]),
      ),
    );
  }
  await page.context().setOffline(false);
  await page.evaluate(() => window.__shell?.phone.setOnline(true));
  for (let i = 0; i < 5; i++) {
    await page.waitForTimeout(700);
    console.log(name, 'online', JSON.stringify(await state(page)));
  }
  await page.evaluate(() => {
    const c = window.__lmrMiniCore!;
    // Pressed only when nothing plays, so a playback that came back by itself is left as it is.
    if (!c.getState().playing) c.toggle();
  });
  for (let i = 0; i < 3; i++) {
    await page.waitForTimeout(700);
    console.log(name, 'pressed', JSON.stringify(await state(page)));
  }
});
