/*
 * Checks that a text and its translation are cut into rows that still match by position. The table
 * compares whole pairs, so a shift on either side fails, and the last test covers the flags that
 * mark where paragraphs begin.
 */
import { expect, test } from 'vitest';
import { splitAlignedSentences } from './sentence-split';

/**
 * Splits are stored on the server and paired by position with translations split on the phone.
 * Whoever changes a result here has to rebuild what is stored.
 */
const FROZEN: Record<string, [yuanwen: string, yiwen: string, expected: [string, string][]]> = {
  'short calls of one length belong together, two at most': [
    '如切如磋！如琢如磨！如金如锡！',
    '像切磋！像琢磨！像金锡！',
    [
      ['如切如磋！如琢如磨！', '像切磋！像琢磨！'],
      ['如金如锡！', '像金锡！'],
    ],
  ],
  'a full stop or a comma in a question keeps sentences apart': [
    '师也。友也！莲之爱，同予者何人？牡丹之爱，宜乎众矣！',
    '一。二！三？四！',
    [
      ['师也。', '一。'],
      ['友也！', '二！'],
      ['莲之爱，同予者何人？', '三？'],
      ['牡丹之爱，宜乎众矣！', '四！'],
    ],
  ],
  'quotes close with their sentence, notes follow it': [
    '曰：“不可。”（通“否”。读上声）王笑曰：“善！”',
    '说：“不行。”王笑着说：“好！”',
    [
      ['曰：“不可。”（通“否”。读上声）', '说：“不行。”'],
      ['王笑曰：“善！”', '王笑着说：“好！”'],
    ],
  ],
  'semicolons cut both, and what is left over is dropped': [
    '菊，隐逸者也；莲（君子；花）者也。噫。',
    '菊花；莲花；多余。唉；唉。',
    [
      ['菊，隐逸者也；', '菊花；'],
      ['莲（君子；花）者也。', '莲花；'],
      ['噫。', '唉；唉。'],
    ],
  ],
  'paragraphs pair by position, empty ones included': [
    '<p>　　甲一。甲二。</p><br>乙。',
    '一。<br><br>&nbsp;丙。',
    [
      ['甲一。', '一。'],
      ['甲二。', ''],
      ['乙。', '丙。'],
    ],
  ],
};

test.each(Object.entries(FROZEN))('%s', (_, [yuanwen, yiwen, expected]) => {
  const { texts, yiwens } = splitAlignedSentences(yuanwen, yiwen);
  // Both arrays run in parallel, and a sentence without a translation holds an empty string. So
  // 甲二。 gets '' and does not borrow 丙。 from a later paragraph.
  expect(texts.map((text, i) => [text, yiwens[i]])).toEqual(expected);
});

test('first rows know their paragraph and its indent', () => {
  const split = splitAlignedSentences('&emsp;&emsp;甲一。甲二。\n乙。', '');
  expect(split.paraStarts).toEqual([true, false, true]);
  // The indent is read before whitespace is collapsed, which would trim the two wide spaces away.
  // Only the first row of a paragraph carries it, so 甲二。 has false.
  expect(split.indents).toEqual([true, false, false]);
});
