import { test } from 'vitest';
import { openRestless, PAGE, SCRIPTS } from './updating-phone.ts';

const LOAD_AGAIN = "addEventListener('load', () => setTimeout(() => location.replace(location.href), 500))";

/** Releases that arrive as they were published, and are no app. */
const BROKEN: Record<string, Record<string, (text: string) => string>> = {
  'an empty page': { [PAGE]: () => '' },
  'a page cut in its head': { [PAGE]: text => text.slice(0, 700) },
  'a list that never ends': { [SCRIPTS[1]]: () => 'for (;;);' },
  'a late script that never ends': { 'js/profile-pages.js': () => 'for (;;);' },
  'a page that loads itself again and again': {
    [PAGE]: text => text.replace('<head>', `<head><script>${LOAD_AGAIN}</script>`),
  },
  'updates that do not start': {
    [SCRIPTS[0]]: text =>
      `Object.defineProperty(window, 'LmrNativeOta', { set() { throw new Error('broken'); } });${text}`,
  },
  'no styles': { 'css/lumora.css': () => '' },
};

test.each(Object.entries(BROKEN))(
  'after a release with %s the next good one arrives by itself',
  async (name, changes) => {
    const phone = await openRestless();
    const { startAnew, take, sees } = phone;
    await phone.publish(changes);
    await take();
    const good = `after ${name}`;
    await phone.release(good);
    // What shows nothing, or hangs, is ended by the user after some seconds.
    for (const _ of [1, 2]) {
      await startAnew();
      await phone.page().waitForTimeout(4000);
    }
    await startAnew();
    // A start of the broken one may have brought it already.
    const hasCome = `window.editions?.[1] === '${good}' || window.LmrNativeOta?.hasPendingOtaReload()`;
    await phone.page().waitForFunction(hasCome, null, { timeout: 90_000 });
    // A page that answers is left as usual, and not ended.
    await phone.page().evaluate(() => window.__shell!.phone.leave('桌面'));
    await startAnew();
    await sees(good);
  },
  200_000,
);
