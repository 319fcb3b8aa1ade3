/** Everyone can use every screen: by axe-core's rules in both themes, with large letters, and with the keyboard's focus. */
import axe from 'axe-core';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { crowded } from './crowded.ts';
import { openApp } from './journey.ts';
import { backToStart } from './storm.ts';
import { shown, WAYS, type Way, walk } from './ways.ts';

const PATIENT = { timeout: 10_000 };
/** Each test walks so many ways, on a phone of its own. */
const AT_ONCE = 12;

/**
 * Runs inside the page, so it can use nothing from this module: axe comes from the window, where
 * the tests put it by evaluating its source. The answer has a line for up to three elements per
 * broken rule and theme, and is empty when nothing serious was found.
 */
async function violations(root: string): Promise<string[]> {
  const found: string[] = [];
  for (const theme of ['dark', 'light']) {
    document.documentElement.dataset['theme'] = theme;
    // Colours are judged where they come to rest.
    for (const animation of document.getAnimations()) {
      // An endless animation has no end to jump to, and finish() would throw.
      if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish();
    }
    const { axe: checker } = window as unknown as { axe: typeof axe };
    const result = await checker.run(root, { resultTypes: ['violations'], iframes: false, preload: false });
    for (const { id, impact, nodes } of result.violations) {
      if (impact !== 'serious' && impact !== 'critical') continue;
      for (const { target, any } of nodes.slice(0, 3))
        found.push(`${theme}, ${id}: ${target} ${any[0]?.message ?? ''}`);
    }
  }
  return found;
}

/** The largest that a phone's settings offer. The shell's web view makes the letters grow, and nothing else. */
async function setLetters(page: Page, size: `${number}%`): Promise<void> {
  await page.evaluate(async to => {
    document.documentElement.style.setProperty('text-size-adjust', to);
    // What measures itself follows in the next frame.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
  }, size);
}

/**
 * Gives a function, so that expect.poll asks anew at each try. An element counts as containing
 * itself.
 */
const holdsFocus = (place: Locator) => () =>
  place.evaluate(element => element.contains(document.activeElement));

async function inspect(page: Page, name: string, { steps, shows, layer }: Way): Promise<void> {
  // The last step opens the screen; those before it lead there.
  const opener = steps.at(-1)!;
  await walk(page, steps.slice(0, -1));
  // A trial tap checks that a finger could reach the opener, without pressing it. What opens a
  // layer is then pressed with Enter, because the focus is to come back to it.
  await shown(page, opener).tap({ trial: true });
  await (layer ? shown(page, opener).press('Enter') : walk(page, [opener]));
  await shown(page, shows).waitFor();
  // A pressed button is paler for a moment.
  await page.waitForFunction(() => !document.querySelector('button:active'));
  // Soft, so that a failure here still lets the large letters and the focus be checked.
  expect.soft(await page.evaluate(violations, layer ?? 'body'), name).toEqual([]);
  await setLetters(page, '200%');
  expect.soft(await page.evaluate(crowded, layer ?? 'body'), `${name} with large letters`).toEqual([]);
  await setLetters(page, '100%');
  if (!layer) return;
  await expect
    .poll(holdsFocus(page.locator(layer)), { ...PATIENT, message: `${name} takes the focus` })
    .toBe(true);
  // Going back must close the layer and return the focus to what opened it.
  await page.evaluate(() => history.back());
  await expect
    .poll(holdsFocus(shown(page, opener)), { ...PATIENT, message: `${name} gives it back` })
    .toBe(true);
}

const names = Object.keys(WAYS);
/**
 * With 30 names this gives three rounds, of 12, 12 and 6.
 */
const rounds = Array.from({ length: Math.ceil(names.length / AT_ONCE) }, (_, round) => ({
  screens: names.slice(round * AT_ONCE, (round + 1) * AT_ONCE),
}));

test.each(rounds)('from $screens.0 on, the screens can be used by everyone', async ({ screens }) => {
  const { page } = await openApp({ user: 'demo', covers: true });
  // A newly loaded page would lose this, so the walks between screens have to stay in the same
  // document.
  await page.evaluate(axe.source);
  for (const name of screens) {
    await inspect(page, name, WAYS[name]!);
    await backToStart(page);
  }
});

test('so can the screens that islands draw, and those that their rows open', async () => {
  const { page } = await openApp({ user: 'demo', covers: true, shell: true });
  await page.evaluate(axe.source);
  const screens = [
    'settings',
    'playback',
    'contact',
    'accounts',
    'sign out',
    'account',
    'nickname',
    'favourites',
  ];
  for (const name of screens) {
    await inspect(page, name, WAYS[name]!);
    await backToStart(page);
  }
});

test('on a narrow phone with larger letters, a switch still stands beside its label', async () => {
  const { page } = await openApp({ user: 'demo', covers: true });
  await walk(page, WAYS['settings']!.steps);
  await page.setViewportSize({ width: 360, height: 780 });
  await setLetters(page, '130%');
  const heightOf = (id: string) => page.locator(`#${id}`).evaluate(row => row.clientHeight);
  // A switch pushed below its label would make its row taller than the row it is compared with.
  expect(await heightOf('auto-apk-row')).toBe(await heightOf('btn-settings-notify'));
});
