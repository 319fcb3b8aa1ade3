/*
 * Takes the genre chips through three states: the copy kept offline, the server's genres without
 * counts, and the genres with counts. The test holds back the server's answers, so it can look at
 * the page between them.
 */
import { expect, test, vi } from 'vitest';
import { loadCategories } from './category-groups';

const chips = () => [...document.querySelectorAll('.cat-chip')].map(chip => chip.textContent);
const status = () => document.getElementById('cat-status')!.textContent;
const groups = [
  {
    name: '诗',
    children: [
      { id: 1, name: '古诗' },
      { id: 2, name: '绝句' },
    ],
  },
  { name: '文', children: [{ id: 3, name: '赋' }] },
];

test('genres show as last time, then as the server has them, those with works alone', async () => {
  document.body.innerHTML = '<div id="category-groups"></div><p id="cat-status"></p>';
  window.LMR_CONTENT_CONFIG = { contentApiBase: '/api' } as Window['LMR_CONTENT_CONFIG'];
  // The resolvers lie in the order of the requests: 0 is for the genres, 1 for the counts.
  const answers: ((answer: object) => void)[] = [];
  const fetchJson = () => new Promise(resolve => answers.push(resolve));
  window.LumoraNativeApp = { fetchJson } as unknown as Window['LumoraNativeApp'];
  const setCategories = vi.fn(async () => {});
  const copy = { groups: [groups[0]], counts: null, synced_at: 0 };
  window.LumoraOfflineStore = { getCategories: async () => copy, setCategories } as never;
  const openCategoryList = vi.fn();

  const loaded = loadCategories({ openCategoryList });
  await vi.waitFor(() => expect(chips()).toEqual(['古诗', '绝句']));
  answers[0]!({ success: true, groups });
  await vi.waitFor(() => expect([chips().length, status()]).toEqual([3, '统计作品数…']));
  answers[1]!({ success: true, counts: { 1: 12, 2: 0 } });
  await loaded;
  // 绝句 has a count of 0 and 赋 has none, so both chips go, and the second group goes with its one
  // chip.
  expect([chips(), status()]).toEqual([['古诗 (12)'], '']);
  expect(document.querySelectorAll('.cat-group')).toHaveLength(1);
  // The groups are kept unfiltered, so a genre without works can come back with later counts.
  expect(setCategories).toHaveBeenCalledWith({ groups, counts: { 1: 12, 2: 0 } });
  document.querySelector<HTMLElement>('.cat-chip')!.click();
  expect(openCategoryList).toHaveBeenCalledWith(groups[0]!.children[0]);
});
