import { expect, test } from 'vitest';
import { shorten } from '../kernel/text/shorten';
import { installCleanMarkup } from '../personal-home/page/clean-markup';
import { formatTotalHourDecimal } from '../personal-home/page/home-hero';
import { searchAt } from './composer/work-title-search';
import { momentsOf } from './moments-api';

test.each([
  ['读#静夜|很好', '静夜'],
  ['#|', ''],
  ['#静 夜|', undefined],
  ['#一#二|', undefined],
  ['|#静夜', undefined],
])('with the caret in %s the keyword is %s', (typed, keyword) => {
  expect(searchAt(typed.replace('|', ''), typed.indexOf('|'))?.keyword).toBe(keyword);
});

test('a text is not cut through an emoji', () => {
  expect([shorten('一二😀', 4), shorten('一二😀', 3)]).toEqual(['一二😀', '一二...']);
});

test('a ragged row costs that row at most', () => {
  const ragged = { id: '7', username: null, content: 5, like_count: '3', is_liked: '0', track_id: 9 };
  expect(momentsOf({ moments: [null, 'x', { id: null }, ragged] })).toMatchObject([
    { id: 7, name: '用户', content: '5', likes: { mine: false, count: 3 }, work: null },
  ]);
});

test.each([
  [3599, '59分59秒'],
  [3659, '1小时'],
  [5400, '1.5小时'],
  [7190, '2小时'],
])('%i seconds are %s', (seconds, text) => {
  expect(formatTotalHourDecimal(seconds)).toBe(text);
});

test('the behaviour log keeps its links and tables, and loses what could run or act', () => {
  installCleanMarkup();
  const host = document.createElement('div');
  const link = '<a class="ub-link" href="personal-home.php?uid=4">';
  host.append(
    window.__lmrCleanMarkup!(
      `${link}甲</a><a href="javascript:x()" data-do="close" onclick="x()">乙</a><script>x()</script><iframe></iframe>`,
    ),
  );
  expect(host.innerHTML).toBe(`${link}甲</a><a>乙</a>`);
});
