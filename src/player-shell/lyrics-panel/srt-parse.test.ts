/*
 * Checks that differently written subtitles come out of parseSrt as the same rows, with times in
 * seconds and lines joined by break tags.
 */
import { expect, test } from 'vitest';
import { parseSrt } from './srt-parse';

test.each([
  ['numbered blocks', '1\n00:00:01,500 --> 00:00:03,000\n甲\n乙\n\n2\n00:00:03,000 --> 00:01:00,250\n丙'],
  [
    'line ends of other systems',
    '1\r\n00:00:01,500 --> 00:00:03,000\r\n甲\r\n乙\r\n\r\n2\r00:00:03,000 --> 00:01:00,250\r丙',
  ],
  [
    'breaks as markup',
    '1<br>00:00:01,500 --> 00:00:03,000<BR/>甲<br>乙<br><br />2<br>00:00:03,000 --> 00:01:00,250<br>丙',
  ],
  [
    'no numbers, full stops, short hours',
    '0:00:01.500-->0:00:03.000\n甲\n乙\n\n\n0:00:03.000-->0:01:00.250\n丙',
  ],
  [
    'blocks without text or time',
    '1\n00:00:00,000 --> 00:00:01,000\n\n片头\n甲\n\n1\n00:00:01,500 --> 00:00:03,000\n甲\n乙\n\n00:00:03,000 --> 00:01:00,250\n丙',
  ],
])('%s', (_, srt) => {
  // The last stamp, 00:01:00,250, is 60 + 0.25 = 60.25 seconds.
  expect(parseSrt(srt)).toEqual([
    { start: 1.5, end: 3, text: '甲<br>乙' },
    { start: 3, end: 60.25, text: '丙' },
  ]);
});

// Read as one block this has no time in its first two lines and gives no row, so parseSrt cuts
// again before the time lines, and the heading drops out.
test('times that run on without a break between them', () => {
  const srt = '字幕\n第一集\n00:00:01,000 --> 00:00:02,000\n甲\n00:00:02,000 --> 00:00:03,000\n乙';
  expect(parseSrt(srt).map(row => [row.start, row.text])).toEqual([
    [1, '甲'],
    [2, '乙'],
  ]);
});
