/*
 * Checks how pinyin syllables find their characters, from the raw stored string to the pairs in
 * the painted markup. The cases follow three paths: fitting a list to one line, dealing a whole
 * field out over rows, and picking the part of a stored title that a row shows. Results are mostly
 * compared as joined strings, so a syllable that slips by one place shows at once. The markup
 * cases parse HTML and need a DOM.
 */
import { expect, test } from 'vitest';
import {
  alignPinyinToText,
  buildZhuyinPerLine,
  leadingLyricMetaCount,
  titlePinyinTokens,
} from './pinyin-align';
import { combineTextWithPinyin, phrasedPinyin } from './pinyin-markup';

const tokens = (count: number) => Array.from({ length: count }, (_, i) => `t${i + 1}`);

test('surplus syllables are dropped at the first mark, or at the end', () => {
  // Twelve syllables for ten characters leave two over. Five characters precede the comma, so t1
  // to t5 stay, t6 and t7 go, and t8 continues after the mark.
  expect(alignPinyinToText('床前明月光，疑是地上霜', tokens(12)).join(' ')).toBe(
    't1 t2 t3 t4 t5 t8 t9 t10 t11 t12',
  );
  expect(alignPinyinToText('床前明月光疑是地上霜', tokens(12))).toEqual(tokens(10));
  // Placeholders are removed before counting, and a short list comes back without padding.
  expect(alignPinyinToText('床前明月光', ['chuáng', '_', '·', 'qián'])).toEqual(['chuáng', 'qián']);
});

function read(markup: string): string {
  const line = document.createElement('div');
  line.innerHTML = markup;
  return Array.from(line.querySelectorAll('.py-pair'), pair => {
    const [top, sign] = Array.from(pair.children, child => child.textContent);
    return top ? `${sign}${top}` : sign;
  }).join(' ');
}

test.each([
  ['every sign has a pair, characters have syllables', '𬟽，a·天', ['dōng', 'tiān'], '𬟽dōng ， a · 天tiān'],
  ['too few leave the end bare', '天地', ['tiān'], '天tiān 地'],
  ['notes are silent', '说（同悦）乎', ['yuè', 'hū'], '说yuè （ 同 悦 ） 乎hū'],
  [
    'unless the list reads them too',
    '论语（学而）',
    ['lún', 'yǔ', 'xué', 'ér'],
    '论lún 语yǔ （ 学xué 而ér ）',
  ],
  ['markup stays text', '<b>"', [], '< b > "'],
])('%s', (_, text, given, expected) => {
  expect(read(combineTextWithPinyin(text, given))).toBe(expected);
  // Phrase wrappers add no pairs, so both renderers must read the same.
  expect(read(phrasedPinyin(text, given).text)).toBe(expected);
});

test('a phrase ends after its mark and what closes with it', () => {
  const line = document.createElement('div');
  line.innerHTML = phrasedPinyin('曰：“善！”\n《诗》云', []).text;
  const parts = Array.from(line.children, part => part.textContent || part.tagName);
  expect(parts).toEqual(['曰：', '“善！”', 'BR', '《诗》云']);
});

test('the server may list syllables row by row', () => {
  // A JSON list is taken as it stands: the row texts play no part, and an entry that holds no
  // syllables still keeps its row.
  expect(buildZhuyinPerLine('["jìng yè","chuáng _ qián",["a","·"],7]', [], '')).toEqual([
    ['jìng', 'yè'],
    ['chuáng', 'qián'],
    ['a'],
    [],
  ]);
  // The skipped title row uses up no syllable, so 天地 takes a and b, and 人间 is left with c alone.
  expect(buildZhuyinPerLine('a b c', ['题', '天地', '人间'], '天地人间', 1)).toEqual([[], ['a', 'b'], ['c']]);
  expect(buildZhuyinPerLine('待更新', ['天'], '天')).toEqual([]);
});

test.each([
  ['title and author', ['静夜思', '李白', '床前明月光'], 2],
  ['an unknown heading', ['唐诗诵读', '床前明月光'], 1],
  ['the title with its author, then again', ['静夜思 李白', '静夜思', '床前明月光'], 2],
  ['no heading at all', ['床前 明月光，', '疑是地上霜'], 0],
  ['a verse that only says the title', ['静夜思', '静夜思，', '床前明月光'], 2],
])('leading rows: %s', (_, rows, expected) => {
  const work = { title: '静夜思', artist: '李白', yuanwen: '床前明月光，<br>疑是地上霜。' };
  expect(leadingLyricMetaCount(rows, work)).toBe(expected);
});

test('a text that repeats its title loses it once only', () => {
  const work = { title: '式微', artist: '佚名', yuanwen: '式微，式微，胡不归？' };
  // The first row uses up the name 式微. The second also stands in the text and finds the name
  // spent, so the body begins at index 1.
  expect(leadingLyricMetaCount(['式微', '式微，', '式微，', '胡不归？'], work)).toBe(1);
});

test('syllables of an author stand before those of the title', () => {
  expect(titlePinyinTokens('lǐ bái jìng yè sī', '静夜思，李白', 'táng').join(' ')).toBe(
    'jìng yè sī lǐ bái táng',
  );
  // Without a comma the row shows one part only: five stored syllables less three for the title
  // leave two for the author, which are skipped.
  expect(titlePinyinTokens('lǐ bái jìng yè sī', '静夜思', 'táng', '李白').join(' ')).toBe('jìng yè sī');
  expect(titlePinyinTokens('lǐ bái jìng yè sī', '李白', 'táng', '李白').join(' ')).toBe('lǐ bái');
  expect(titlePinyinTokens('0', '静夜思', 'táng')).toEqual([]);
});

test.for([
  ['sū shì ', '水调歌头', 'shuǐ diào gē tóu'],
  ['', '水调歌头', 'shuǐ diào gē tóu'],
  ['sū shì ', '明月几时有', 'míng yuè jǐ shí yǒu'],
  ['', '苏轼', ''],
])('a row with a piece of the title gets the syllables of that piece: %s%s', ([author, row, expected]) => {
  const field = `${author}shuǐ diào gē tóu · míng yuè jǐ shí yǒu`;
  // For 明月几时有 with an author, eleven syllables less nine title characters give two to skip, then
  // four more for 水调歌头, so the slice starts at 6.
  expect(titlePinyinTokens(field, row!, 'sòng', '苏轼', '水调歌头·明月几时有').join(' ')).toBe(expected);
});
