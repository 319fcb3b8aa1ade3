/*
 * Compares what is printed of a work with the expected text: how long texts are cut into pieces,
 * which blocks appear for which parts, and where a line with syllables breaks. That last test
 * measures laid-out elements, so it needs the stylesheet and real layout.
 */
import { beforeEach, expect, test } from 'vitest';
import { installLyricsPanel } from '../lyrics-panel/lyrics-facade';
import { buildBlocks, type Extras, type Part, piecesOf } from './blocks';
import './document.css';

/**
 * 14 characters, enough to close a piece at the limit of 12, while 静夜。 has only 3.
 */
const LONG = '李白是盛唐最富想象力的诗人。';

test.each([
  ['short sentences stay together', '静夜。思乡。明月。', ['静夜。思乡。明月。']],
  ['a long one ends its piece', `${LONG}静夜。${LONG}`, [LONG, `静夜。${LONG}`]],
  ['paragraphs stay apart, empty ones go', '注一\r\n\r\n 注二 ', ['注一', '注二']],
  ['what follows the last mark is kept', `${LONG}未完`, [LONG, '未完']],
])('a page may break between pieces: %s', (_, text, pieces) => {
  expect(piecesOf(text)).toEqual(pieces);
});

beforeEach(installLyricsPanel);

const WORK = {
  id: 615,
  title: '师说',
  author_name: '韩愈',
  dynasty_name: '唐',
  yuanwen: '古之学者必有师。\n人非生而知之者。',
  zhuyintxt: 'gǔ zhī xué zhě bì yǒu shī\nrén fēi shēng ér zhī zhī zhě',
  yiwen: '古时候求学的人一定有老师。\n人不是生下来就懂得道理的。',
};

function printed(extras: Extras, ...on: Part[]): string[] {
  // The part after the double dash of the class names the kind, as title in lmr-doc-block--title.
  const kind = (block: HTMLElement) => block.className.split('--')[1];
  return buildBlocks(WORK, extras, new Set(on)).map(block => `${kind(block)} ${block.textContent}`);
}

test('a translation stands under each sentence, or below the whole text', () => {
  const [first, second] = WORK.yiwen.split('\n');
  const [title, ...lines] = ['title 师说', 'meta 韩愈  唐', 'line 古之学者必有师。', 'line 人非生而知之者。'];
  expect(printed({ yinduiyi: 0 }, 'yiwen')).toEqual([
    title,
    ...lines,
    'sec 译文',
    `p ${first}`,
    `p ${second}`,
  ]);
  const paired = printed({ yinduiyi: 1 }, 'yiwen');
  expect(paired).toContain(`yi ${first}`);
  expect(paired).not.toContain('sec 译文');
});

test('notes that the editors still owe are not printed', () => {
  expect(printed({ zhushi: '待更新', jianxi: '0' }, 'zhushi', 'jianxi')).toEqual(printed({}));
});

test('no line of syllables begins with a mark', () => {
  const [, , line] = buildBlocks(WORK, {}, new Set<Part>(['zhuyin']));
  // At 1px the line breaks wherever it may, so signs share a height only when they are tied. One
  // height fewer than signs means that just the closing mark stayed with the character before it.
  line!.style.width = '1px';
  document.body.append(line!);
  const tops = Array.from(line!.querySelectorAll('.py-char'), sign => sign.getBoundingClientRect().top);
  line!.remove();
  expect(new Set(tops).size).toBe(tops.length - 1);
  expect(tops.at(-1)).toBe(tops.at(-2));
});
