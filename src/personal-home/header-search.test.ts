/*
 * Drives the header's search box with hot words from a fake server and records what reaches
 * `switchToSearchPage`. `openBox` prepares the page before the box is bound; the words arrive some
 * time after binding, so the tests that need them poll first.
 */
import { expect, test } from 'vitest';
import { fakeServer } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { bindHeaderSearch } from './header-search';

/** What the box has searched for. */
async function openBox(words: unknown[]) {
  await mountMarkup('content/header.html');
  // Binding keeps a suggestion that is already on `window`, and that one would still write to an
  // earlier test's box.
  delete window.UserHeaderRotatingSuggestion;
  window.LMR_CONTENT_CONFIG = { apiBase: location.origin } as Window['LMR_CONTENT_CONFIG'];
  fakeServer({ 'hot-keywords': words });
  const searched: unknown[] = [];
  window.switchToSearchPage = query => void searched.push(query);
  return { searched, box: document.querySelector<HTMLInputElement>('#search-input')! };
}

test('a hot word that is a number can be searched for', async () => {
  const { searched, box } = await openBox([2024, null]);
  bindHeaderSearch();
  await expect.poll(() => box.placeholder).toBe('2024');
  document.querySelector<HTMLElement>('#btn-search')!.click();
  expect(searched).toEqual(['2024']);
});

test('hot words that come while the user is in the box are not searched for unseen', async () => {
  const { searched, box } = await openBox(['诗经']);
  box.focus();
  bindHeaderSearch();
  await expect.poll(() => window.UserHeaderRotatingSuggestion!.list).toEqual(['诗经']);
  box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  // The first empty search comes from binding a box that already has the focus, the second from
  // Enter.
  expect(searched).toEqual(['', '']);
  box.blur();
  expect(box.placeholder).toBe('诗经');
});

test('Enter that ends a word does not search for it yet', async () => {
  const { searched, box } = await openBox([]);
  bindHeaderSearch();
  box.value = 'li';
  // The first two presses belong to an input method; the third, with neither mark, submits.
  for (const more of [{ isComposing: true }, { keyCode: 229 }, {}]) {
    box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ...more }));
  }
  expect(searched).toEqual(['li']);
});
