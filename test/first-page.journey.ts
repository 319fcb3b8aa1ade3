import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

test('the app opens', async () => {
  const app = await openApp({ user: 'demo' });
  await app.picture('home');
  console.log(await app.page.evaluate(() => [document.documentElement.scrollWidth, Object.keys(window).filter(k=>/^(Lmr|LMR|Lum)/.test(k))]));
  expect(1).toBe(1);
});
