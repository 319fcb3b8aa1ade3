/*
 * Checks how listening time is written around the one-hour border, and what the cleaner keeps and
 * removes in markup of the behaviour log.
 */
import { expect, test } from 'vitest';
import { installCleanMarkup } from './clean-markup';
import { formatTotalHourDecimal } from './home-hero';

// 7190 / 360 is about 19.97 and rounds to 20 tenths, hence 2 hours.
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
