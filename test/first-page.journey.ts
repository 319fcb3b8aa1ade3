/*
 * Opens the app in three set-ups, waits for the home button, requires the document to be exactly
 * 390 pixels wide, and then takes a picture of the page.
 */
import { expect, test } from 'vitest';
import { type AppOptions, openApp } from './journey.ts';

const PHONES: Record<string, AppOptions> = {
  'in a browser by day': {},
  'in a browser by night': { dark: true },
  'in the shell': { shell: true, user: 'demo' },
};

test.each(Object.entries(PHONES))('the home page fits the phone, %s', async (name, options) => {
  const { page, picture } = await openApp(options);
  await page.getByRole('button', { name: '首页' }).waitFor();
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390);
  await picture(`home ${name}`);
});
