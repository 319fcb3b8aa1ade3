/*
 * Checks in a real browser that the player's moving backgrounds draw, sound and rest when they
 * should. openSky gets there as a user would, by picking the starry look in an open player, while
 * openLook stores a look first and loads the player with it. From there show switches the look,
 * sounding tells which loop is heard and isLit whether a canvas shows anything. Since sound and
 * drawing may start late, their results are mostly polled.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { MODES, WATCH } from '../scripts/bench/backgrounds.ts';
import { type AppOptions, listenTo, openApp } from './journey.ts';

const PATIENT = { timeout: 20_000 };
const HOST = '#full-immersive-host';
const FOG = '#volumetric-cloud-webgl-container canvas';
const FIRE = '#divine-fireplace-fire-container canvas';

async function openSky() {
  const app = await listenTo(564);
  await app.page.waitForSelector('#full-lyrics-body .lyric-line');
  await app.page.tap('#full-btn-player-mode');
  await app.page.tap('#full-player-mode-sheet >> text=静谧星空');
  await app.page.tap('text=立即使用');
  await app.page.waitForSelector('#divine-starfield-meteor-shower-btn', { state: 'attached' });
  return app;
}

/** The player, in the look that its user had last. */
async function openLook(mode: string, options: AppOptions = {}, before = '') {
  const app = await openApp({ user: 'demo', ...options });
  // Takes effect at the next load, ahead of the page's own scripts, so the goto has to come after
  // it. What is given as before runs there too.
  await app.page.addInitScript(`localStorage.setItem('lumora_player_visual_mode_v1', '${mode}'); ${before}`);
  await app.page.goto(`${app.server.url}/lumora/?id=564`);
  await app.page.waitForFunction(id => window.LmrZanferPluginRunner?.getMode() === id, mode);
  if (!options.shell) await app.page.tap('#full-btn-play');
  return app;
}

const show = (page: Page, mode: string) =>
  page.evaluate(id => window.LmrZanferPluginRunner!.switchBackground(id), mode);
const sounding = (page: Page) => page.evaluate(() => window.LmrZanferPluginRunner!.getLeftoverBgAudio());

/** A WebGL canvas can be read only in the frame that drew it. */
const isLit = (page: Page, selector: string) =>
  page.evaluate(async found => {
    await new Promise(requestAnimationFrame);
    // The whole canvas is squeezed into one pixel, whose red must exceed 8 of 255. Without a
    // canvas the pixel stays 0, and the answer is false.
    const brush = new OffscreenCanvas(1, 1).getContext('2d')!;
    const canvas = document.querySelector<HTMLCanvasElement>(found);
    if (canvas) brush.drawImage(canvas, 0, 0, 1, 1);
    return brush.getImageData(0, 0, 1, 1).data[0]! > 8;
  }, selector);

test('stars with a shower and a loop that rests with the voice and while the player is closed', async () => {
  const { page } = await openSky();
  expect(await page.locator('.divine-star').count()).toBe(374);
  // Each round checks the loop and then presses play: it sounds with the voice, rests while that
  // is paused, and returns.
  for (const loop of ['starfield-background', '', 'starfield-background']) {
    await expect.poll(() => sounding(page), PATIENT).toBe(loop);
    await page.dispatchEvent('#full-btn-play', 'click');
  }
  await page.dispatchEvent('#divine-starfield-meteor-shower-btn', 'click');
  await expect.poll(() => page.locator('.divine-shooting-star').count(), PATIENT).toBeGreaterThan(2);
  await page.evaluate(() =>
    (window.__lmrActiveBgPlugin as unknown as { updateGlowIntensity(to: number): void }).updateGlowIntensity(
      1,
    ),
  );
  await page.waitForSelector('#divine-meteor-glow-effect canvas');
  await page.tap('#full-player-close');
  await expect.poll(() => sounding(page), PATIENT).toBe('');
  await expect.poll(() => page.locator('.divine-shooting-star').count(), PATIENT).toBe(0);
});

test('fog, fire and ink draw, a lost context comes back, and switching leaves nothing behind', async () => {
  const { page } = await openSky();
  for (const [mode, canvas] of [
    ['cloud', FOG],
    ['fireplace', FIRE],
  ] as const) {
    await show(page, mode);
    await expect.poll(() => isLit(page, canvas), PATIENT).toBe(true);
    // As a phone does it: in the pocket, where the page gets no new one.
    await page.$eval(canvas, async (lost: HTMLCanvasElement) => {
      const { getContext } = HTMLCanvasElement.prototype;
      const hide = (value: boolean) => {
        // An own property covers the browser's value, so the page believes that it is hidden.
        Object.defineProperty(document, 'hidden', { value, configurable: true });
        HTMLCanvasElement.prototype.getContext = value ? () => null : getContext;
        document.dispatchEvent(new Event('visibilitychange'));
      };
      lost.getContext('webgl')!.getExtension('WEBGL_lose_context')!.loseContext();
      hide(true);
      // The event comes in a later task, so a listener added after the loss still hears it. The
      // page is shown again only then.
      await new Promise(heard => lost.addEventListener('webglcontextlost', heard));
      hide(false);
    });
    await expect.poll(() => isLit(page, canvas), PATIENT).toBe(true);
  }
  await show(page, 'wave');
  await expect.poll(() => isLit(page, '#lmr-waveform-layer canvas'), PATIENT).toBe(true);
  await show(page, 'pond');
  await expect.poll(() => sounding(page), PATIENT).toBe('pond-background');
  // Stars, fog, fire and ink came before; none of their layers may still be in the host.
  expect(await page.locator(`${HOST} > *`).evaluateAll(all => all.map(({ id }) => id))).toEqual([
    'divine-pond-layer',
  ]);
});

test('nothing moves while the page is hidden or the player closed, though the voice goes on', async () => {
  const { page } = await openSky();
  await page.evaluate(WATCH);
  const hide = (isHidden: boolean) =>
    page.evaluate(value => {
      Object.defineProperty(document, 'hidden', { value, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, isHidden);
  const spent = async () => {
    // The first second is for what is still winding down. The counters are then set to zero, and
    // four more seconds must add nothing.
    await page.waitForTimeout(1000);
    await page.evaluate('spent.requestAnimationFrame = spent.setTimeout = 0');
    await page.waitForTimeout(4000);
    return page.evaluate('[spent.requestAnimationFrame, spent.setTimeout]');
  };
  for (const mode of MODES) {
    await show(page, mode);
    await hide(true);
    expect(await spent(), mode).toEqual([0, 0]);
    await hide(false);
  }
  await page.waitForSelector('#full-lyrics-body .active[data-divine-wrapped]');
  await page.tap('#full-player-close');
  expect(await spent()).toEqual([0, 0]);
});

test('without its 3D script the fireplace keeps picture and sound, and without WebGL the fog a plain ground', async () => {
  const { page, server, errors } = await openSky();
  errors.expect(/engine3d|创建火焰效果失败/);
  server.weather.set('js/engine3d/engine3d-core-wrapper.js', 'fail');
  // A failed script must not make the switch itself fail: it still answers true and the loop
  // sounds, though no fire canvas is there.
  expect(await show(page, 'fireplace')).toBe(true);
  await expect.poll(() => sounding(page), PATIENT).toBe('fireplace-background');
  expect(await page.locator(FIRE).count()).toBe(0);
  // From here on no canvas gets a context, so the fog has to do without WebGL.
  await page.evaluate(() => void (HTMLCanvasElement.prototype.getContext = () => null));
  expect(await show(page, 'cloud')).toBe(true);
  // Neither unset nor black: the pattern matches an empty colour and rgb(0, 0, 0).
  expect(await page.$eval(FOG, canvas => canvas.parentElement!.style.backgroundColor)).not.toMatch(
    /^(rgb\(0, 0, 0\))?$/,
  );
});

test('a refused loop starts at the next tap, but not against its button; the pond has a still picture in reserve', async () => {
  // Refuses looping sounds alone, as a browser may do before the first tap, while other sounds
  // play on. The flag allowed lifts this.
  const refuse = `const { play } = Audio.prototype;
    Audio.prototype.play = function () {
      return this.loop && !window.allowed ? Promise.reject(new DOMException('', 'NotAllowedError')) : play.call(this);
    }`;
  const { page, errors } = await openLook('wave', {}, refuse);
  errors.expect(/hetang|ERR_FAILED/);
  await page.route('**/hetang.gif', route => route.abort());
  // Sound is allowed just while the click is handled, so a loop that starts later than that would
  // still be refused.
  const allowAndTap = () => page.evaluate('allowed = true; document.body.click(); allowed = false');
  await show(page, 'pond');
  await page.waitForSelector('#divine-pond-layer img[src$="hetang.png"]');
  await page.getByRole('button', { name: '音效：开启' }).tap();
  // The button has turned the pond's loop off, so a tap that could start it must not.
  await allowAndTap();
  expect(await sounding(page)).toBe('');
  // The button's choice was for the pond: the fireplace is silent because its loop was refused,
  // and the next tap starts it.
  await show(page, 'fireplace');
  expect(await sounding(page)).toBe('');
  await allowAndTap();
  await expect.poll(() => sounding(page), PATIENT).toBe('fireplace-background');
});

test('under the phone’s engine the ink follows its levels around the middle, and no loop sounds', async () => {
  const { page } = await openLook('wave', { shell: true });
  await page.waitForFunction('__lmrActiveBgPlugin.amp > 0.1');
  const envelope = await page.evaluate<number[]>('[...__lmrActiveBgPlugin.smooth]');
  // Levels such as 0.4, -0.3 and -0.1 average 0 and pass; 0.4, 0.3 and 0.2 average 0.3 and fail.
  expect(Math.abs(envelope.reduce((sum, bin) => sum + bin) / envelope.length)).toBeLessThan(0.15);
  await show(page, 'starfield');
  expect(await page.evaluate(() => window.__lmrActiveBgPlugin!.backgroundAudio)).toBeFalsy();
});

test('a hosting page shows the particle cloud, and its panel tunes it', async () => {
  const { page } = await openApp({ path: 'dev/page-mode?background=particles' });
  await page.waitForSelector('#volumetric-cloud-container canvas');
  await page.keyboard.press('Control+Shift+D');
  await page.getByRole('slider', { name: /相机距离/ }).fill('1500');
  expect(await page.evaluate('__volumetricCloudPluginInstance.getConfig().cameraZ')).toBe(1500);
  await page.waitForSelector('#debug-particle-count:has-text("粒子数: ")');
});
