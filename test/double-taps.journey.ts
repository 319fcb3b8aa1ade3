/**
 * Nobody's second tap presses what the first has brought under the finger. The sweep taps whatever can be
 * tapped on every screen twice at one spot: it names what no list of known places does. It takes minutes, and
 * five phones at once: `SWEEP=1 npx vitest run --project=journeys test/double-taps.journey.ts`.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { fingerOf, type Spot } from './finger.ts';
import { openApp } from './journey.ts';
import { backToStart, goBack, stayInApp } from './storm.ts';
import { shown, WAYS, type Way, walk } from './ways.ts';

/** From a hasty finger to one that is nearly slow enough to mean it. */
const APART_MS = [120, 250, 400];
/** By then whatever the taps have caused shows. */
const SETTLED_MS = 400;
const PATIENT = { timeout: 30_000 };
/** Who leaves several pages means every ← that comes so late. */
const NEXT_BACK_MS = 250;
/** Each phone sweeps the screens whose ways pass there, and no other has swept. */
const ROOTS = [/mini|random/, /moments|message|profile-home/, /settings/, /profile|author/, /./];
/** The player once more, whose keys hide the way to its sheets, and switches that load the page anew. */
const LEFT_OUT = ['player over a playlist', 'developer'];
/** They end the session, or load the page anew. */
const ENDS_SWEEP = /退出|注销|切换账号|清除|重启|检查更新|一键|logout|switch-account|delete-account/i;
/** They come last, for the way back to the screen is long. */
const LEAVES = /返回|关闭|取消/;
/** They turn one thing on and off, or save the same choice once more. */
const REPEATABLE = /like|random\/pick/;

interface Found extends Spot {
  name: string;
  words: string;
}

/** Keeps which controls have heard a tap. What the app keeps from them doesn't get this far. */
function noteTaps(): void {
  const taps: { control: Element; name: string }[] = [];
  Object.assign(window, { taps });
  window.addEventListener(
    'click',
    ({ target, detail }) => {
      if (!detail) return;
      const control =
        (target as Element).closest('button, a, input, textarea, label, li') ?? (target as Element);
      const row = control.closest('li, tr, [data-id]')?.textContent ?? '';
      const words = (control.getAttribute('aria-label') ?? control.textContent!).trim();
      const name = `${control.closest('[id]')?.id ?? control.localName} ${words.slice(0, 12)}${row && ` in ${row.trim().slice(0, 12)}`}`;
      taps.push({ control, name });
    },
    { capture: true },
  );
}

/** The taps since the last call. Two on one control are as good as meant. */
function readTaps(): { heard: string[]; isOne: boolean } {
  const { taps } = window as unknown as { taps: { control: Element; name: string }[] };
  const heard = taps.splice(0);
  const [first, second] = heard;
  const isOne = !second || first!.control === second.control || first!.name === second.name;
  return { heard: heard.map(({ name }) => name), isOne };
}

/** What a finger can reach now. Of each kind the first and the last: rows are alike, and the end of a strip moves most. */
function findControls(withBars: boolean): Found[] {
  const kinds = new Map<string, Found[]>();
  const controls = 'button, a, input, textarea, [role="button"], li';
  for (const element of document.querySelectorAll(controls)) {
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    if (!width || x < 0 || y < 0 || x > innerWidth || y > innerHeight) continue;
    // A row whose key lies in its middle is no place of its own.
    if (document.elementFromPoint(x, y)?.closest(controls) !== element) continue;
    if (!withBars && element.closest('.topbar, .bottom-nav, .mini-player')) continue;
    const classes = [...element.classList].filter(name => !name.startsWith('is-')).join('.');
    const place = element.closest('[id]')!.id.replace(/\d.*/, '');
    const kind = `#${place} ${element.localName}.${classes}`;
    const words = (element.getAttribute('aria-label') ?? element.textContent!).trim().slice(0, 12);
    kinds.set(kind, [...(kinds.get(kind) ?? []), { x, y, name: kind, words }]);
  }
  return [...kinds.values()].flatMap(([first, ...others]) => {
    const last = others.at(-1);
    return last ? [first!, { ...last, name: `${last.name}, the last` }] : [first!];
  });
}

/** Alike as long as the same screen shows. Slides and what plays change by themselves. */
const screenOf = (page: Page) =>
  page.evaluate(() => {
    const open = [...document.body.classList].filter(name => /open|show/.test(name));
    const bars = ':is(.home-category-item, .bottom-nav-item).is-active';
    const tabs = [...document.querySelectorAll(`[aria-selected="true"], ${bars}`)].map(
      tab => tab.textContent,
    );
    return [window.LmrLayers!.top()?.key, ...open, ...tabs].join();
  });

async function reach(page: Page, { steps, shows }: Way): Promise<string> {
  await backToStart(page);
  await walk(page, steps, PATIENT);
  await shown(page, shows).waitFor(PATIENT);
  await page.waitForTimeout(SETTLED_MS);
  return screenOf(page);
}

/** Most of what taps have opened goes by one Back. */
async function comeBack(page: Page, way: Way, screen: string): Promise<string> {
  if ((await screenOf(page)) === screen) return screen;
  await goBack(page);
  await page.waitForTimeout(SETTLED_MS);
  return (await screenOf(page)) === screen ? screen : reach(page, way);
}

/** Taps whatever it finds on the screens, and answers what is wrong. */
async function sweep(page: Page, names: string[]): Promise<string[]> {
  const wrong: string[] = [];
  const log = (...told: unknown[]) => process.env['SWEEP_LOG'] && console.log(...told);
  const blame = (told: string) => {
    wrong.push(told);
    log('WRONG', told);
  };
  const seen = new Set<string>();
  const sent: string[] = [];
  const tap = await fingerOf(page);
  // They are the same on every screen.
  const withBars = names.includes('home');
  page.on('request', request => {
    const { pathname, search } = new URL(request.url());
    const told = `${pathname}${search} ${request.postData()?.replaceAll(/-+WebKitFormBoundary\w+/g, '')}`;
    if (request.method() === 'POST' && !REPEATABLE.test(told)) sent.push(told);
  });

  async function visit(name: string): Promise<void> {
    const way = WAYS[name]!;
    let screen = await reach(page, way);
    for (;;) {
      const left = (await page.evaluate(findControls, withBars)).filter(({ name }) => !seen.has(name));
      const next = left.find(({ words }) => !LEAVES.test(words)) ?? left[0];
      if (!next) return;
      const apart = APART_MS[seen.size % APART_MS.length]!;
      seen.add(next.name);
      if (ENDS_SWEEP.test(next.name + next.words)) continue;
      await page.evaluate(readTaps);
      sent.length = 0;
      await tap(next, { times: 2, apart });
      await page.waitForTimeout(SETTLED_MS);
      const { heard, isOne } = await page.evaluate(readTaps);
      const told = `${name}: ${next.name} "${next.words}", ${apart} ms apart`;
      log(told, heard);
      const isNextBack = apart >= NEXT_BACK_MS && heard.every(key => key.endsWith('返回'));
      if (!isOne && !isNextBack) blame(`${told}, presses ${heard.join(', then ')}`);
      const twice = sent.find((request, at) => sent.indexOf(request) < at);
      if (twice) blame(`${told}, sends twice ${twice.slice(0, 120)}`);
      if (left.length === 1) return;
      screen = await comeBack(page, way, screen);
    }
  }

  for (const name of names) await visit(name).catch(error => blame(`${name}: ${error}`));
  return wrong;
}

test.runIf(process.env['SWEEP'])('two taps at one spot press one thing', { timeout: 900_000 }, async () => {
  const sweeps: (() => Promise<string[]>)[] = [];
  let left = Object.keys(WAYS).filter(name => !LEFT_OUT.includes(name));
  for (const root of ROOTS) {
    const names = left.filter(name => WAYS[name]!.steps.some(step => root.test(step)));
    left = left.filter(name => !names.includes(name));
    // What is switched on a screen may hide the way to those behind it.
    names.sort((one, other) => WAYS[other]!.steps.length - WAYS[one]!.steps.length);
    const { page } = await openApp({ user: 'demo', shell: true });
    page.on('dialog', dialog => void dialog.dismiss());
    page.on('filechooser', () => {});
    for (const prepare of [stayInApp, noteTaps]) await page.evaluate(prepare);
    sweeps.push(() => sweep(page, names));
  }
  const wrong = await Promise.all(sweeps.map(run => run()));
  expect([...wrong.flat(), ...left]).toEqual([]);
});

test('who taps quickly on purpose is heard each time', async () => {
  const { page } = await openApp({ user: 'demo', shell: true });
  const tap = await fingerOf(page);
  const at = async (selector: string) => {
    const control = (await shown(page, selector).elementHandle())!;
    // The player may still be sliding in.
    await control.waitForElementState('stable');
    const { x, y, width, height } = (await control.boundingBox())!;
    return { x: x + width / 2, y: y + height / 2 };
  };

  await walk(page, ['#home-work-grid .home-work-item', ...WAYS['player']!.steps], PATIENT);
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  // The works that follow may still be on their way, so the key itself tells.
  await page.locator('#full-btn-next').evaluate(key =>
    key.addEventListener('click', () => {
      key.dataset['heard'] = `${Number(key.dataset['heard'] ?? 0) + 1}`;
    }),
  );
  await tap(await at('#full-btn-next'), { times: 3, apart: 150 });
  await page.locator('#full-btn-next[data-heard="3"]').waitFor();
  await tap(await at('#full-player-close'));
  await tap(await at('#bottom-nav [data-tab="profile"]'));
  await shown(page, '#userStatsCard').waitFor();

  await walk(page, WAYS['nickname']!.steps, PATIENT);
  await page.waitForTimeout(SETTLED_MS);
  await tap(await at('#profile-edit-nickname-close'), { times: 3, apart: NEXT_BACK_MS + 20 });
  await page.waitForFunction(() => !window.LmrLayers!.top());

  // The row that has come under the finger stays, until it can have been meant.
  await walk(page, WAYS['favourites']!.steps, PATIENT);
  const rows = page.locator('#favorites-view-list li');
  const remove = await at('.profile-work-remove');
  const count = await rows.count();
  await tap(remove, { times: 2, apart: 250 });
  await expect.poll(() => rows.count()).toBe(count - 1);
  await page.waitForTimeout(2 * SETTLED_MS);
  expect(await rows.count()).toBe(count - 1);
  await tap(remove);
  await expect.poll(() => rows.count()).toBe(count - 2);
});
