/*
 * Checks how the texts of a work turn into lyric rows, by comparing whole results with strings
 * that a reader can verify by eye. Works come from a fixture or are written in place, pass through
 * `buildCuePack`, and the cues are compared by role, line breaks, pinyin and translation. Layout,
 * cap and stored split are handed in as settings, so no result of `buildCuePack` here hangs on the
 * player's present mode. The table cases go through `decorateCues` as well, which must leave
 * finished rows unchanged.
 */
import { describe, expect, test } from 'vitest';
import { buildCuePack, type CueSettings, decorateCues } from './lyric-cues';
import type { LyricCuePack, LyricWork } from './lyric-types';
import { type SampleTitle, sampleSrt, sampleWork } from './lyrics-fixture';

/** Role, alignment, display lines, pinyin and translation of every row, as a reader would check them. */
function rows(pack: LyricCuePack): string[] {
  // Empty fields vanish only at the end of a row: a title without pinyin or translation reads
  // `title | 离骚`. An empty pinyin before a translation would keep its separators.
  return pack.cues.map(cue =>
    [cue.meta ? 'title' : cue.align, cue.breakLines.join('/'), cue.py, cue.yi]
      .join(' | ')
      .replace(/[ |]+$/, ''),
  );
}

interface Case {
  work: SampleTitle;
  /**
   * Fields given to the fixture beside the title, such as other subtitles.
   */
  more?: LyricWork;
  settings?: CueSettings;
  expected: string[];
}

/**
 * Both halves are needed: `buildCuePack` takes the layout from its settings, while `decorateCues`
 * derives it from the flag on the work.
 */
const YIN: Pick<Case, 'more' | 'settings'> = { more: { yinduiyi: 1 }, settings: { yinLayout: true } };

/**
 * Keys serve as test names. Breaks depend on more than length: the verse of 蒹葭, which has pinyin,
 * stays on one line, while the couplets of 静夜思, which have none, break at the comma.
 */
const CASES: Record<string, Case> = {
  'a verse that holds the title is no title': {
    work: '蒹葭',
    expected: [
      'title | 蒹葭 | jiān jiā',
      'center | 蒹葭苍苍，白露为霜。 | jiān jiā cāng cāng bái lù wéi shuāng | 芦苇一片青苍，露水结成白霜。',
      'center | 所谓伊人，在水一方。 | suǒ wèi yī rén zài shuǐ yī fāng | 我想念的那个人，就在河水那一边。',
    ],
  },
  'couplets without pinyin break into clauses; placeholders of the server are nothing': {
    work: '静夜思',
    expected: [
      'title | 静夜思 | jìng yè sī',
      'center | 床前明月光，/疑是地上霜。',
      'center | 举头望明月，/低头思故乡。',
    ],
  },
  'no clause is lost when a row holds two couplets': {
    work: '静夜思',
    more: { srt: sampleSrt(['静夜思', '床前明月光，疑是地上霜。举头望明月，低头思故乡。']) },
    expected: ['title | 静夜思 | jìng yè sī', 'center | 床前明月光，/疑是地上霜。/举头望明月，/低头思故乡。'],
  },
  'short clauses share a line': {
    work: '将进酒',
    expected: [
      'title | 将进酒 | qiāng jìn jiǔ',
      'center | 君不见黄河之水天上来，/奔流到海不复回。',
      'center | 岑夫子，丹丘生，/将进酒，杯莫停。',
    ],
  },
  'dots in titles take no syllable': {
    work: '水调歌头·明月几时有',
    expected: [
      'title | 水调歌头·明月几时有 | shuǐ diào gē tóu míng yuè jǐ shí yǒu',
      'left | 明月几时有？把酒问青天。 | míng yuè jǐ shí yǒu bǎ jiǔ wèn qīng tiān',
      'left | 不知天上宫阙，今夕是何年。 | bù zhī tiān shàng gōng què jīn xī shì hé nián',
    ],
  },
  'songs of Chu stand clause under clause': {
    work: '离骚',
    expected: ['title | 离骚', 'center | 帝高阳之苗裔兮，/朕皇考曰伯庸。'],
  },
  'printed lines of one row': {
    work: '再别康桥',
    more: { srt: sampleSrt(['再别康桥', '轻轻的我走了，<br>正如我轻轻的来；']) },
    expected: ['title | 再别康桥', 'left | 轻轻的我走了，/正如我轻轻的来；'],
  },
  'a note keeps its place and takes no syllable': {
    work: '学而时习之',
    ...YIN,
    expected: [
      'title | 学而时习之 | xué ér shí xí zhī',
      'left | 子曰：“学而时习之，不亦说（同“悦”）乎？ | zǐ yuē xué ér shí xí zhī bù yì yuè hū | 孔子说：“学了又按时温习，不也很愉快吗？',
      'left | 有朋自远方来，不亦乐乎？ | yǒu péng zì yuǎn fāng lái bù yì lè hū | 有朋友从远方来，不也很快乐吗？',
      'left | 人不知而不愠，不亦君子乎？” | rén bù zhī ér bù yùn bù yì jūn zǐ hū | 别人不了解我，我却不生气，不也是君子吗？”',
    ],
  },
  'title and author inside the first sentence': {
    work: '庄暴见孟子',
    ...YIN,
    expected: [
      'title | 庄暴见孟子 | zhuāng bào jiàn mèng zǐ',
      'left | 庄暴见孟子，曰：“暴见于王，王语暴以好乐，暴未有以对也。” | zhuāng bào jiàn mèng zǐ yuē bào xiàn yú wáng wáng yù bào yǐ hào yuè bào wèi yǒu yǐ duì yě',
      'left | 曰：“好乐何如？” | yuē hào yuè hé rú',
    ],
  },
  'subtitles that begin with the text itself': {
    work: '庄暴见孟子',
    more: { srt: sampleSrt(['庄暴见 孟子，', '曰：“暴见于王，']) },
    expected: [
      'left | 庄暴见\u00a0孟子， | zhuāng bào jiàn mèng zǐ',
      'left | 曰：“暴见于王， | yuē bào xiàn yú wáng',
    ],
  },
};

describe('the rows of a work', () => {
  test.each(Object.entries(CASES))('%s', (_, { work, more, settings, expected }) => {
    const pack = buildCuePack(sampleWork(work, more), settings);
    // The expected strings may mark a space as non-breaking; the pack has to hold a plain one.
    // Only the first in a row is replaced.
    expect(rows(pack)).toEqual(expected.map(row => row.replace('\u00a0', ' ')));

    // Decorating writes into the cue objects themselves, and the spread below copies only the pack
    // around them. Without a deep copy the rows would be compared with themselves.
    const before = structuredClone(pack);
    // With the flag at 0 the sentence layout is off whatever mode is stored, so `hasTrans` rests
    // on the rows alone. Translations survive because the pack still carries its `yinPack`.
    expect(decorateCues(sampleWork(work, { ...more, yinduiyi: 0 }), { ...pack })).toEqual({
      ...before,
      hasTrans: before.cues.some(cue => cue.yi),
    });
  });

  // Each entry holds the subtitle rows after the title, then their translations. In the last one
  // no row occurs in the text, so the three pieces are dealt out in order and the fourth row stays
  // empty.
  test.each([
    ['sentence by sentence', ['甲！', '乙！', '丙，', '丁；戊。'], ['一！', '二！', '三，四；', '五。']],
    ['line by line', ['甲！乙！', '丙，丁；戊。'], ['一！二！', '三，四；五。']],
    ['from the middle of the text', ['乙！（注）'], ['二！']],
    [
      'in order, when they say something else',
      ['子', '丑', '寅', '卯'],
      ['一！二！', '三，四；', '五。', ''],
    ],
  ])('translations stand under their sentences: %s', (_, lines, expected) => {
    const work = { title: '题', yuanwen: '甲！乙！丙，丁；戊。', yiwen: '一！二！三，四；五。' };
    const { cues } = buildCuePack({ ...work, srt: sampleSrt(['题', ...lines]) });
    // The first row is the title, which is left out of the comparison.
    expect(cues.slice(1).map(cue => cue.yi)).toEqual(expected);
  });

  test('a sentence of zero-width characters is no translation', () => {
    const work = {
      title: '题',
      yuanwen: '甲！乙！',
      yiwen: '一！\u200b',
      srt: sampleSrt(['题', '甲！', '乙！']),
    };
    // An invisible character is still a non-empty string: kept as a translation, it would count
    // towards `hasTrans` and show as a blank line.
    expect(buildCuePack(work).cues.map(cue => cue.yi)).toEqual(['', '一！', '']);
  });

  test('quotes and brackets reach the reader as they were written', () => {
    // Decoding has to happen exactly once on each route. The decoded `a < b` must also survive the
    // later removal of tags.
    const stored = '他说&quot;好&quot;，&amp;去。<br>a &lt; b';
    const expected = ['他说"好"，&去。', 'a < b'];
    const texts = (work: LyricWork, settings?: CueSettings) =>
      buildCuePack(work, settings).cues.map(cue => cue.text);
    expect(texts({ yuanwen: stored })).toEqual(expected);
    expect(texts({ yuanwen: stored }, { yinLayout: true })).toEqual(expected);
    expect(texts({ srt: sampleSrt(stored.split('<br>')) })).toEqual(expected);
  });

  test('a cap ends every source early and says so', () => {
    const lines = Array.from({ length: 30 }, (_, i) => `第${i}句。`);
    const sources: [LyricWork, CueSettings][] = [
      [{ srt: sampleSrt(lines) }, {}],
      [{ title: '题', yuanwen: lines.join('<br>') }, {}],
      [{ title: '题', yuanwen: lines.join('') }, { yinLayout: true }],
    ];
    for (const [work, settings] of sources) {
      const all = buildCuePack(work, settings);
      // Twenty is below the row count of each source, so every one is cut.
      const first = buildCuePack(work, { ...settings, maxCues: 20 });
      expect(first).toMatchObject({
        full: false,
        cues: all.cues.slice(0, 20).map(cue => ({ text: cue.text })),
      });
      // A cap that is met exactly cannot tell whether more would follow: 30 rows under a cap of 30
      // give `30 < 30`, hence not full, while a cap of 31 does.
      expect(buildCuePack(work, { ...settings, maxCues: all.cues.length })).toMatchObject({ full: false });
      expect(buildCuePack(work, { ...settings, maxCues: all.cues.length + 1 })).toMatchObject({ full: true });
    }
  });

  // `hasTrans` follows the layout even without rows, and `full` holds because no cap was set.
  test('a work without text has no rows, not even its title', () => {
    for (const yinLayout of [false, true]) {
      const pack = buildCuePack({ title: '题', srt: ' \n' }, { yinLayout });
      expect(pack).toMatchObject({
        timed: false,
        full: true,
        cues: [],
        hasPinyin: false,
        hasTrans: yinLayout,
      });
    }
  });
});

describe('a stored split', () => {
  const work = sampleWork('师说', { yinduiyi: 1 });
  // Two rows, fewer than a new split yields, so the result shows which source was used. `yin`
  // tells a split by sentences from one by lines; `full` at 0 marks a part.
  const row = (yin: boolean, full: 0 | 1 = 1) => ({
    cues: [{ text: '师说' }, { text: '嗟乎！' }],
    full,
    yin,
    fp: '',
    hash: '',
  });

  // The stored rows bring no translations. These come from a new split of the work, asked for
  // three rows: the two at hand and one more.
  test('is used before the texts are split again', () => {
    const pack = buildCuePack(work, { yinLayout: true, stored: row(true) });
    expect(pack.cues.map(cue => [cue.text, cue.yi])).toEqual([
      ['师说', ''],
      ['嗟乎！', '唉！'],
    ]);
  });

  test('of whole lines never stands for sentences, nor does a part of one', () => {
    const fresh = buildCuePack(work, { yinLayout: true }).cues;
    // Guards the two checks below: were this also two rows long, a wrongly accepted stored split
    // would be harder to tell apart.
    expect(fresh).toHaveLength(4);
    expect(buildCuePack(work, { yinLayout: true, stored: row(false) }).cues).toEqual(fresh);
    expect(buildCuePack(work, { yinLayout: true, stored: row(true, 0) }).cues).toEqual(fresh);
  });
});

// The rows are finer than full sentences, so the translation has to be cut at its semicolons too,
// or the first row would take all three pieces.
test('subtitles that are cut at a semicolon each get their piece of the translation', () => {
  const rows = ['爱莲说', '予谓菊，花之隐逸者也；', '牡丹，花之富贵者也；', '莲，花之君子者也。'];
  const { cues } = buildCuePack(sampleWork('爱莲说', { srt: sampleSrt(rows) }));
  expect(cues.map(cue => cue.yi)).toEqual([
    '',
    '我认为菊是花中的隐士；',
    '牡丹是花中的富贵人；',
    '莲是花中的君子。',
  ]);
});
