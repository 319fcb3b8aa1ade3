/*
 * Checks that loading the author strip again with equal rows replaces only the card whose picture
 * has failed.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { installBrokenPictures } from '../kernel/assets/broken-pictures';
import { byId, forgetVisits, openHome } from './home-fixture';

test('a strip whose rows are the same keeps its cards, but asks again for a picture that did not come', async () => {
  installBrokenPictures();
  onTestFinished(forgetVisits);
  const items = [
    { id: 1, name: '李白', cover_url: '' },
    { id: 2, name: '杜甫', cover_url: '/nowhere/broken.png' },
  ];
  await openHome({ 'home-author': { success: true, items } });
  const cards = () => [...byId('home-author-rec-scroller').children];
  await vi.waitFor(() => expect(cards()).toHaveLength(2));
  const before = cards();
  const picture = before[1]!.querySelector('img')!;
  // A lazy picture out of view might not be requested, and so would never fail.
  picture.loading = 'eager';
  await vi.waitFor(() => expect(picture.style.content).not.toBe(''));
  picture.loading = 'lazy';
  await window.LmrHomeShell!.loadHomeAuthorRec!();
  expect(cards()[0]).toBe(before[0]);
  // The style left by the failure makes the strip draw its cards anew although the rows are equal.
  expect(cards()[1]).not.toBe(before[1]);
});
