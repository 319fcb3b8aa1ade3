/**
 * What lies over the page, on a phone whose shell leaves the player to the page, and on one that draws it:
 * the status icons can be read, the layer goes by one Back or by its own button, and it leaves nothing behind.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type AppOptions, openApp } from './journey.ts';
import { backToStart, goBack } from './storm.ts';
import { shown, WAYS, type Way, walk } from './ways.ts';

const PATIENCE_MS = 15_000;
/** Each test walks so many ways, on a phone of its own. */
const AT_ONCE = 18;
/** Icons need this contrast to what lies under them. */
const READABLE = 3;

const PHONES: Record<string, AppOptions> = {
  'the page draws the player': { shell: true },
  'the phone draws the player': { screen: true },
};
/** The keys of the phone's own player that stand for the page's. */
const KEYS: Record<string, string> = {
  '#full-btn-sleep': 'sleep',
  '#full-btn-comment': 'comments',
  '#full-btn-share': 'share',
  '#full-btn-add-playlist': 'tingdan',
  '#full-btn-study': 'study',
  '#full-btn-player-mode': 'mode',
  '#full-btn-random-pick': 'randomPick',
};
const OWN_BUTTON = `:is([aria-label="返回"], [aria-label="关闭"], button:text-is("取消"))`;

/** The control, in the page or on the phone's own screen over it. */
const place = (page: Page, step: string, onScreen: boolean): Locator =>
  onScreen && KEYS[step]
    ? page.frameLocator('#phone-player').locator(`.key[data-key="${KEYS[step]}"]`)
    : shown(page, step);

/** How well the status icons stand out from the strip of the screen that they are drawn on. */
async function iconContrast(page: Page): Promise<number> {
  const picture = await page.screenshot({ clip: { x: 0, y: 4, width: 390, height: 26 } });
  return page.evaluate(async source => {
    const image = new Image();
    image.src = `data:image/png;base64,${source}`;
    await image.decode();
    const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
    canvas.drawImage(image, 0, 0);
    const { data } = canvas.getImageData(0, 0, image.width, image.height);
    const light = (at: number) => (data[at]! / 255) ** 2.2;
    let sum = 0;
    for (let at = 0; at < data.length; at += 4)
      sum += 0.2126 * light(at) + 0.7152 * light(at + 1) + 0.0722 * light(at + 2);
    const under = sum / (data.length / 4) + 0.05;
    return window.__shell!.phone.state.lightIcons ? 1.05 / under : under / 0.05;
  }, picture.toString('base64'));
}

/** What must be after a layer as it was before. */
const traces = (page: Page) =>
  page.evaluate(() => {
    const { showing, suspended } = window.__shell!.screen?.model ?? {};
    const marks = [...document.body.classList].filter(name => /open|show/.test(name));
    return JSON.stringify({ steps: window.navigation.currentEntry!.index, marks, showing, suspended });
  });

/** Reads until it is right, and at last gives what it read. */
async function settled<Value>(
  read: () => Promise<Value>,
  isRight: (value: Value) => boolean,
): Promise<Value> {
  const end = Date.now() + PATIENCE_MS;
  let value = await read();
  while (!isRight(value) && Date.now() < end) value = await read();
  return value;
}

/** Answers what is wrong. */
async function visit(page: Page, { steps, shows, layer }: Way, onScreen: boolean): Promise<string[]> {
  const wrong: string[] = [];
  const opener = place(page, steps.at(-1)!, onScreen);
  await walk(page, steps.slice(0, -1), { find: step => place(page, step, onScreen) });
  await opener.tap({ trial: true });
  const before = await traces(page);
  await opener.tap();
  const opened = onScreen && layer === '#panel-player' ? '#phone-player' : shows;
  await place(page, opened, onScreen).waitFor();
  // By night first, as the layer has found the icons: a change of themes sets them anew.
  for (const time of ['night', 'day']) {
    if (time === 'day') await page.evaluate(() => window.ThemeManager!.setTheme('light', false));
    const contrast = await settled(
      () => iconContrast(page),
      value => value >= READABLE,
    );
    if (contrast < READABLE)
      wrong.push(`by ${time} the status icons have a contrast of ${contrast.toFixed(1)}`);
  }
  await page.evaluate(() => window.ThemeManager!.setTheme('dark', false));
  if (!layer) return wrong;
  const ownButton = shown(page, `${layer} ${OWN_BUTTON}`);
  if (!onScreen && (await ownButton.count())) await ownButton.tap();
  else await goBack(page);
  const after = await settled(
    () => traces(page),
    value => value === before,
  );
  if (after !== before) wrong.push(`it leaves ${after}, not ${before}`);
  const keepsFocus = () => page.evaluate(() => document.activeElement !== document.body);
  if (!onScreen && !(await settled(keepsFocus, kept => kept))) wrong.push('the focus is lost');
  return wrong;
}

/** The phone's own screen lies below these only; elsewhere both phones do the same. */
const liesOverPlayer = ({ steps }: Way) =>
  steps.some(step => /^#(mini-track-info|full-btn|lmr-vp)/.test(step));
const walks = Object.keys(PHONES).flatMap(phone => {
  const names = Object.keys(WAYS).filter(name => {
    const way = WAYS[name]!;
    return liesOverPlayer(way) || (way.layer && !PHONES[phone]!.screen);
  });
  return Array.from({ length: Math.ceil(names.length / AT_ONCE) }, (_, round) => ({
    phone,
    screens: names.slice(round * AT_ONCE, (round + 1) * AT_ONCE),
  }));
});

test.each(walks)(
  '$phone: nothing is wrong with the layers from $screens.0 on',
  async ({ phone, screens }) => {
    const { page } = await openApp({ user: 'demo', covers: true, dark: true, ...PHONES[phone] });
    const wrong: Record<string, string[]> = {};
    for (const name of screens) {
      const found = await visit(page, WAYS[name]!, Boolean(PHONES[phone]!.screen)).catch(error => [
        String(error),
      ]);
      if (found.length) wrong[name] = found;
      await backToStart(page);
    }
    expect(wrong).toEqual({});
  },
);
