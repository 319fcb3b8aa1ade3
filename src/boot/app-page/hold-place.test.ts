/*
 * Sets an address and the session's stored values, calls `holdPlace` and reads what it left on the
 * root element. The cases share that element, the address and the storage, so all three are put
 * back after each one.
 */
import { afterEach, expect, test } from 'vitest';
import { holdPlace } from './hold-place';

const root = document.documentElement;
const start = location.href;

afterEach(() => {
  history.replaceState(null, '', start);
  sessionStorage.clear();
  // `root.attributes` shrinks while attributes are removed, so the names are copied first.
  for (const name of [...root.attributes].map(({ name }) => name)) root.removeAttribute(name);
});

test.each([
  ['#profile', 'discover', { lmrWebTab: 'profile' }],
  ['#home', 'discover', { lmrWebTab: 'discover' }],
  ['#moments', '', {}],
])('a browser comes back to its tab (%s, last seen "%s")', (hash, tab, held) => {
  history.replaceState(null, '', hash);
  sessionStorage.setItem('lmr_web_tab', tab);
  holdPlace();
  expect({ ...root.dataset }).toEqual(held);
});

// Members have the video page before genre, which moves genre from -100% to -200%.
test.each([
  ['', 'genre', false, '-100%'],
  ['', 'genre', true, '-200%'],
  ['?page=author', 'genre', false, '-200%'],
  ['', 'video', false, ''],
  ['', 'recommend', false, ''],
  ['', 'nonsense', false, ''],
])(
  'the home page comes back to its category (%s, last seen "%s", member %s)',
  (query, last, member, shift) => {
    history.replaceState(null, '', query || location.pathname);
    sessionStorage.setItem('lmr_home_cat', last);
    root.classList.toggle('lmr-logged-in', member);
    holdPlace();
    expect(root.style.getPropertyValue('--lmr-home-cat-x')).toBe(shift);
  },
);
