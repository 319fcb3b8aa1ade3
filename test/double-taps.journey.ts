/**
 * Nobody's second tap presses what the first has brought under the finger. The sweep taps whatever can be
 * tapped on every screen twice at one spot: it names what no list of known places does.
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
const PATIENT = { timeout: 20_000 };
/** Each phone sweeps the screens that begin so, and no other has swept: the player, the social pages, the rest. */
const ROOTS = [/mini|random/, /moments|message|profile-home/, /profile/, /./];
/** They end the session, or lead out of the page. */
const ENDS_SWEEP = /退出|注销|切换账号|清除|重启|检查更新|logout|switch-account|delete-account/i;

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
  for (const element of document.querySelectorAll('button, a, input, textarea, [role="button"], li')) {
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    if (!width || x < 0 || y < 0 || x > innerWidth || y > innerHeight) continue;
    if (!element.contains(document.elementFromPoint(x, y))) continue;
    if (!withBars && element.closest('.topbar, .bottom-nav, .mini-player')) continue;
    const classes = [...element.classList].filter(name => !name.startsWith('is-')).join('.');
    const kind = `#${element.closest('[id]')!.id} ${element.localName}.${classes}`;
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
  const seen = new Set<string>();
  const sent: string[] = [];
  const tap = await fingerOf(page);
  // They are the same on every screen.
  const withBars = names.includes('home');
  page.on('request', request => {
    const body = request.postData()?.replaceAll(/-+WebKitFormBoundary\w+/g, '');
    if (request.method() === 'POST') sent.push(`${new URL(request.url()).pathname} ${body}`);
  });

  async function visit(name: string): Promise<void> {
    const way = WAYS[name]!;
    let screen = await reach(page, way);
    for (;;) {
      const next = (await page.evaluate(findControls, withBars)).find(found => !seen.has(found.name));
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
      if (process.env['SWEEP_LOG']) console.log(told, heard);
      if (!isOne) wrong.push(`${told}, presses ${heard.join(', then ')}`);
      const twice = sent.find((request, at) => sent.indexOf(request) < at);
      if (twice) wrong.push(`${told}, sends twice ${twice.slice(0, 120)}`);
      screen = await comeBack(page, way, screen);
    }
  }

  for (const name of names) await visit(name).catch(error => wrong.push(`${name}: ${error}`));
  return wrong;
}

test('two taps at one spot press one thing', { timeout: 900_000 }, async () => {
  const sweeps: (() => Promise<string[]>)[] = [];
  let left = Object.keys(WAYS);
  for (const root of ROOTS) {
    const names = left.filter(name => WAYS[name]!.steps.slice(0, 2).some(step => root.test(step)));
    left = left.filter(name => !names.includes(name));
    const { page } = await openApp({ user: 'demo', shell: true });
    page.on('dialog', dialog => void dialog.dismiss());
    page.on('filechooser', () => {});
    for (const prepare of [stayInApp, noteTaps]) await page.evaluate(prepare);
    sweeps.push(() => sweep(page, names));
  }
  const wrong = await Promise.all(sweeps.map(run => run()));
  expect([...wrong.flat(), ...left]).toEqual([]);
});
