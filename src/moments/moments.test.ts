/*
 * Checks small rules around the moments: the keyword at the caret, the shortening of text, the
 * reading of ragged rows, and whose home opens when no user is given. Only the last needs markup
 * and a signed-in user.
 */
import { expect, test } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { mountMarkup } from '../../test/page';
import { shorten } from '../kernel/text/shorten';
import { installSocialLayers } from '../personal-home/social-layers';
import type { SocialPages } from '../personal-home/social-pages';
import { installPersonalHome } from '../personal-home/social-pages-entry';
import { searchAt } from './composer/work-title-search';
import { momentsOf } from './moments-api';

test.each([
  ['读#静夜|很好', '静夜'],
  ['#|', ''],
  ['#静 夜|', undefined],
  ['#一#二|', undefined],
  ['|#静夜', undefined],
])('with the caret in %s the keyword is %s', (typed, keyword) => {
  // The bar marks the caret and is taken out first: '读#静夜|很好' becomes '读#静夜很好' with the caret at
  // 4. An empty keyword differs from undefined, which means there is none.
  expect(searchAt(typed.replace('|', ''), typed.indexOf('|'))?.keyword).toBe(keyword);
});

test('a text is not cut through an emoji', () => {
  // The emoji takes two units of length, so the text is 4 long. A limit of 3 would split it, so
  // the cut falls back to 2, and the dots aren't counted.
  expect([shorten('一二😀', 4), shorten('一二😀', 3)]).toEqual(['一二😀', '一二...']);
});

test('a ragged row costs that row at most', () => {
  // Without a title the work is null, though it has a track id.
  const ragged = { id: '7', username: null, content: 5, like_count: '3', is_liked: '0', track_id: 9 };
  expect(momentsOf({ moments: [null, 'x', { id: null }, ragged] })).toMatchObject([
    { id: 7, name: '用户', content: '5', likes: { mine: false, count: 3 }, work: null },
  ]);
});

test("a home opened for nobody is the last one shown, and for the next account that account's own", async () => {
  await mountMarkup('personal-home/personal-home.html');
  const opened: number[] = [];
  window.__lmrSocialPages = { openHome: id => void opened.push(id) } as SocialPages;
  setUser(1);
  installSocialLayers();
  installPersonalHome();
  const open = (user?: number) => {
    window.initPersonalHomePage!(user);
    window.LmrSocialOverlay!.hidePersonalHome();
  };
  open(7);
  open();
  becomeUser(2);
  open();
  expect(opened).toEqual([7, 7, 2]);
  setUser(0);
});
