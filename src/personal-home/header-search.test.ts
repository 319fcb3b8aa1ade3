import { expect, test } from 'vitest';
import { fakeServer } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { bindHeaderSearch } from './header-search';

test('a hot word that is a number can be searched for', async () => {
  await mountMarkup('content/header.html');
  window.LMR_CONTENT_CONFIG = { apiBase: location.origin } as Window['LMR_CONTENT_CONFIG'];
  fakeServer({ 'hot-keywords': [2024, null] });
  const searched: unknown[] = [];
  window.switchToSearchPage = query => void searched.push(query);
  bindHeaderSearch();
  const box = document.querySelector<HTMLInputElement>('#search-input')!;
  await expect.poll(() => box.placeholder).toBe('2024');
  document.querySelector<HTMLElement>('#btn-search')!.click();
  expect(searched).toEqual(['2024']);
});
