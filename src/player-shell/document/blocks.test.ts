import { expect, test } from 'vitest';
import { piecesOf } from './blocks';

const LONG = '李白是盛唐最富想象力的诗人。';

test.each([
  ['short sentences stay together', '静夜。思乡。明月。', ['静夜。思乡。明月。']],
  ['a long one ends its piece', `${LONG}静夜。${LONG}`, [LONG, `静夜。${LONG}`]],
  ['paragraphs stay apart, empty ones go', '注一\r\n\r\n 注二 ', ['注一', '注二']],
  ['what follows the last mark is kept', `${LONG}未完`, [LONG, '未完']],
])('a page may break between pieces: %s', (_, text, pieces) => {
  expect(piecesOf(text)).toEqual(pieces);
});
