import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

test.each(['light', 'dark'] as const)('the home page fits the phone (%s)', async colours => {
  const { page, picture } = await openApp({ dark: colours === 'dark' });
  await page.getByRole('button', { name: '首页' }).waitFor();
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390);
  await picture(`home-${colours}`);
});
