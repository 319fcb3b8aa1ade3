/*
 * Supplies tests with lyric records and with subtitles to match. A record is put together from a
 * fixed table by its title, and the subtitles are made from whatever rows the test passes in; a
 * test joins the two by handing the subtitles over as an extra field of the record.
 */
import type { LyricWork } from './lyric-types';

/** Openings of real texts, each for something that lyrics have to get right. */
const works = {
  蒹葭: {
    artist: '佚名',
    genre_name: '诗经',
    yuanwen: '蒹葭苍苍，白露为霜。<br>所谓伊人，在水一方。',
    zhuyintxt: 'jiān jiā cāng cāng bái lù wéi shuāng suǒ wèi yī rén zài shuǐ yī fāng',
    biaotizhuyin: 'jiān jiā',
    yiwen: '芦苇一片青苍，露水结成白霜。<br>我想念的那个人，就在河水那一边。',
  },
  静夜思: {
    artist: '李白',
    genre_name: '五言绝句',
    yuanwen: '床前明月光，疑是地上霜。\n举头望明月，低头思故乡。',
    zhuyintxt: '0',
    biaotizhuyin: 'jìng yè sī',
    yiwen: '待更新',
  },
  早发白帝城: {
    artist: '李白',
    genre_name: '唐诗',
    yuanwen: '朝辞白帝彩云间，千里江陵一日还。<br/>两岸猿声啼不住，轻舟已过万重山。',
    zhuyintxt:
      'zhāo cí bái dì cǎi yún jiān qiān lǐ jiāng líng yī rì huán liǎng àn yuán shēng tí bù zhù qīng zhōu yǐ guò wàn chóng shān',
    biaotizhuyin: 'zǎo fā bái dì chéng',
  },
  将进酒: {
    artist: '李白',
    genre_name: '乐府',
    yuanwen: '君不见黄河之水天上来，奔流到海不复回。<br>岑夫子，丹丘生，将进酒，杯莫停。',
    biaotizhuyin: 'qiāng jìn jiǔ',
  },
  水调歌头·明月几时有: {
    artist: '苏轼',
    genre_name: '宋词',
    yuanwen: '明月几时有？把酒问青天。<br>不知天上宫阙，今夕是何年。',
    zhuyintxt: 'míng yuè jǐ shí yǒu bǎ jiǔ wèn qīng tiān bù zhī tiān shàng gōng què jīn xī shì hé nián',
    biaotizhuyin: 'shuǐ diào gē tóu · míng yuè jǐ shí yǒu',
  },
  离骚: {
    artist: '屈原',
    genre_name: '楚辞',
    yuanwen: '帝高阳之苗裔兮，朕皇考曰伯庸。',
  },
  再别康桥: {
    artist: '徐志摩',
    genre_name: '现代诗',
    yuanwen: '轻轻的我走了，正如我轻轻的来；',
  },
  学而时习之: {
    artist: '佚名',
    genre_name: '论语',
    yuanwen: '子曰：“学而时习之，不亦说（同“悦”）乎？有朋自远方来，不亦乐乎？人不知而不愠，不亦君子乎？”',
    zhuyintxt:
      'zǐ yuē xué ér shí xí zhī bù yì yuè tóng yuè hū yǒu péng zì yuǎn fāng lái bù yì lè hū rén bù zhī ér bù yùn bù yì jūn zǐ hū',
    biaotizhuyin: 'xué ér shí xí zhī',
    yiwen:
      '孔子说：“学了又按时温习，不也很愉快吗？有朋友从远方来，不也很快乐吗？别人不了解我，我却不生气，不也是君子吗？”',
  },
  庄暴见孟子: {
    artist: '孟子',
    genre_name: '散文',
    yuanwen: '庄暴见孟子，曰：“暴见于王，王语暴以好乐，暴未有以对也。”曰：“好乐何如？”',
    zhuyintxt:
      'zhuāng bào jiàn mèng zǐ yuē bào xiàn yú wáng wáng yù bào yǐ hào yuè bào wèi yǒu yǐ duì yě yuē hào yuè hé rú',
    biaotizhuyin: 'zhuāng bào jiàn mèng zǐ',
  },
  爱莲说: {
    artist: '周敦颐',
    genre_name: '散文',
    yuanwen:
      '予谓菊，花之隐逸者也；牡丹，花之富贵者也；莲，花之君子者也。噫！菊之爱，陶后鲜有闻。莲之爱，同予者何人？牡丹之爱，宜乎众矣！',
    yiwen:
      '我认为菊是花中的隐士；牡丹是花中的富贵人；莲是花中的君子。&nbsp;唉！爱菊的人，陶渊明以后就很少听说了。爱莲的人，还有谁和我一样？爱牡丹的人，当然就很多了！',
  },
  师说: {
    artist: '韩愈',
    genre_name: '散文',
    yuanwen: '嗟乎！师道之不传也久矣！欲人之无惑也难矣！古之圣人，其出人也远矣。',
    yiwen: '唉！从师的风尚失传很久了！想要人没有疑惑也难了！古代的圣人，远远超出一般人。',
  },
} satisfies Record<string, LyricWork>;

export type SampleTitle = keyof typeof works;

/** A fresh record, as the server tells it. */
export function sampleWork(title: SampleTitle, more: LyricWork = {}): LyricWork {
  // The later spread wins, so a test can replace any stored field, the title included. Each call
  // makes a new object, and changing a field of it leaves the table as it was.
  return { title, ...works[title], ...more };
}

/** Subtitles of five seconds a row. */
export function sampleSrt(rows: readonly string[]): string {
  // Fills up to two digits but never cuts: 5 becomes 05, while 100 would stay 100.
  const two = (value: number) => String(value).padStart(2, '0');
  // The hour is fixed at 00, so stamps are well formed only below 3600 seconds, which is 720 rows.
  // Second 305 gives 00:05:05,000.
  const stamp = (second: number) => `00:${two(Math.floor(second / 60))}:${two(second % 60)},000`;
  // Each row ends exactly where the next begins, so there are no gaps in time. Row 2 is numbered 3
  // and runs from 00:00:10,000 to 00:00:15,000. The blank line between blocks separates the
  // entries; an empty list gives an empty string.
  return rows.map((row, i) => `${i + 1}\n${stamp(i * 5)} --> ${stamp(i * 5 + 5)}\n${row}`).join('\n\n');
}
