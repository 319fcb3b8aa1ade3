// How the sample library is arranged: plain data, read by dev/server/library.
import type { Kind } from '../server/library/catalogue';
import type { Text } from '../server/library/spoken-works';

/**
 * A shelf stores a test instead of a list of works, so its contents follow from the texts and need
 * no upkeep when works are added. The same shape serves collections and the editors' lists.
 */
interface Shelf {
  name: string;
  intro: string;
  holds(text: Text): boolean;
}

/**
 * Builds a test that passes when the author equals one of the names exactly; a name with additions
 * would not match.
 */
const wrote =
  (...authors: string[]) =>
  (text: Text) =>
    authors.includes(text.author);
/**
 * One shared tag is enough, but tags are compared whole, not by substring. That is why lists name
 * both 中秋 and 中秋节: either one alone would miss texts that carry only the other.
 */
const about =
  (...types: string[]) =>
  (text: Text) =>
    text.types.some(type => types.includes(type));
/**
 * Searches the title and all lines as one string, and passes over texts that belong to a book. The
 * lines are joined without a separator, so a pattern of several characters could match across a
 * line break. Give patterns without the g flag: with it, test() remembers its position between
 * texts and could skip matches.
 */
const says = (pattern: RegExp) => (text: Text) =>
  !text.book && pattern.test(text.title + text.lines.join(''));

/** Collections by group. A work belongs to the first that holds it. */
export const COLLECTIONS: { group: string; shelves: Shelf[] }[] = [
  {
    group: '诗词选本',
    shelves: [
      {
        name: '宋词精选',
        intro: '从柳永到辛弃疾，婉约与豪放各有其声。',
        // Order decides between overlapping shelves: a text of the genre 宋词 from the Tang dynasty
        // passes this test and the next, and belongs here because this one comes first. The last
        // shelf, 魏晋风骨, accepts everything, so a shelf placed after it would stay empty.
        holds: text => text.genre === '宋词',
      },
      {
        name: '唐诗三百首',
        intro: '熟读唐诗三百首，不会作诗也会吟。',
        // The check for a book leaves passages from ancient books to the later shelves. Genre is
        // not asked, so Tang prose outside a book belongs here and not to 古文名篇.
        holds: text => text.dynasty === '唐' && !text.book,
      },
    ],
  },
  { group: '纳兰词', shelves: [{ name: '纳兰词', intro: '人生若只如初见。', holds: wrote('纳兰性德') }] },
  {
    group: '古文与先秦',
    shelves: [
      { name: '古文名篇', intro: '叙事、说理与抒怀，一篇一世界。', holds: text => text.genre === '散文' },
      { name: '诗经选读', intro: '三百篇里最早的歌声。', holds: text => text.book === '诗经' },
      { name: '论语选读', intro: '孔子和弟子们的问答。', holds: text => text.book === '论语' },
      { name: '楚辞选读', intro: '香草美人，上下求索。', holds: text => text.book === '楚辞' },
      { name: '魏晋风骨', intro: '慷慨悲歌，也有田园归隐。', holds: () => true },
    ],
  },
];

/** Ancient books, by the shelf they traditionally stand on. */
export const BOOK_GROUPS: { group: string; books: { name: string; intro: string }[] }[] = [
  {
    group: '经部',
    books: [
      { name: '诗经', intro: '中国最早的诗歌总集，收西周初年到春秋中叶的诗三百零五篇。' },
      { name: '论语', intro: '孔子及其弟子的言行录，由弟子和再传弟子编成。' },
      { name: '孟子', intro: '记录孟子和他弟子的言论，长于譬喻与辩论。' },
    ],
  },
  {
    group: '集部',
    books: [
      { name: '楚辞', intro: '以屈原作品为主的诗集，句式自由，想象瑰丽。' },
      { name: '古文观止', intro: '清人吴楚材、吴调侯所选的历代散文读本。' },
    ],
  },
];

/** Listening lists of the editors. */
export const LISTS: Shelf[] = [
  { name: '晨起听诗', intro: '一天从几句好诗开始', holds: says(/晓|晨|早/) },
  { name: '月下清听', intro: '夜深了，听听月亮', holds: about('月亮', '中秋', '月夜', '中秋节') },
  { name: '春天的十分钟', intro: '草长莺飞时节', holds: about('春天', '惜春', '春节') },
  { name: '秋声', intro: '一叶落而知天下秋', holds: about('秋天', '秋雨', '登高') },
  { name: '雪夜闭门读', intro: '围炉、温酒、听雪', holds: about('冬天', '写雪') },
  { name: '送君千里', intro: '写给远行的朋友', holds: about('送别', '离别', '惜别', '赠别') },
  { name: '边塞长风', intro: '大漠孤烟，铁马冰河', holds: about('边塞', '战争', '将军') },
  { name: '山水之间', intro: '把窗子打开，让山进来', holds: about('山水', '描写山', '写山', '描写水') },
  { name: '家书', intro: '露从今夜白，月是故乡明', holds: about('思乡', '思亲', '家乡', '思归') },
  { name: '李杜光焰', intro: '李白与杜甫，并读', holds: wrote('李白', '杜甫') },
  { name: '红豆', intro: '古人的情书', holds: about('爱情', '相思', '闺怨') },
  { name: '饮酒歌', intro: '将进酒，杯莫停', holds: says(/酒|杯|醉/) },
];

/** Genres in the order of the directory. */
export const GENRE_GROUPS: { group: string; genres: string[] }[] = [
  { group: '近体诗', genres: ['五言绝句', '七言绝句', '五言律诗', '七言律诗'] },
  { group: '古体诗', genres: ['五言古诗', '七言古诗', '乐府', '唐诗', '诗经', '楚辞'] },
  { group: '词', genres: ['宋词', '清词'] },
  { group: '文', genres: ['散文', '论语'] },
];

/**
 * Oldest first. The names are plain strings like the 唐 that the shelf of Tang poems compares with
 * a text's dynasty, so a new one must be spelled as the texts spell it.
 */
export const DYNASTIES = ['先秦', '两汉', '三国', '魏晋', '唐', '宋', '清'];

/** Short lives of the best-known authors. */
export const LIVES: Record<string, string> = {
  李白: '字太白，号青莲居士。一生好入名山游，诗风飘逸奔放，被称为“诗仙”。',
  杜甫: '字子美，自号少陵野老。诗中有一个时代的苦难，被称为“诗史”。',
  王维: '字摩诘。诗中有画，画中有诗，晚年隐居辋川。',
  苏轼: '字子瞻，号东坡居士。诗、词、文、书、画皆成大家。',
  李商隐: '字义山。无题诗深情绵邈，历来解说不尽。',
  孟浩然: '襄阳人。一生未仕，写山水田园，清淡自然。',
  白居易: '字乐天。诗句明白如话，老妇能解。',
  杜牧: '字牧之。七绝俊爽，咏史尤佳。',
  李清照: '号易安居士。宋代最有成就的女词人。',
  辛弃疾: '字幼安，号稼轩。词中有金戈铁马，也有村居清趣。',
  纳兰性德: '字容若。以自然之眼观物，词情真挚。',
  屈原: '名平。楚国的大夫和诗人，楚辞的开创者。',
  孟子: '名轲，战国时人。主张仁政，善养浩然之气。',
  曹操: '字孟德。诗风慷慨悲凉。',
  韩愈: '字退之。倡导古文，文章气势雄健。',
  柳宗元: '字子厚。山水游记清峻幽峭。',
  刘禹锡: '字梦得。诗豪，屡遭贬谪而气不衰。',
  王昌龄: '字少伯。七绝圣手，边塞诗尤有名。',
  陶渊明: '名潜。不为五斗米折腰，归田园居。',
  欧阳修: '字永叔，号醉翁。宋代古文运动的领袖。',
};

/** What everybody knows, the best-loved first. */
export const BEST_LOVED = [
  '静夜思',
  '春晓',
  '水调歌头·明月几时有',
  '将进酒',
  '登鹳雀楼',
  '岳阳楼记',
  '春望',
  '桃花源记',
  '关雎',
  '念奴娇·大江东去',
  '枫桥夜泊',
  '山居秋暝',
  '江雪',
  '登高',
  '游子吟',
  '蒹葭',
  '满江红·怒发冲冠',
  '黄鹤楼',
  '早发白帝城',
  '雨霖铃·寒蝉凄切',
  '陋室铭',
  '望岳',
  '如梦令·昨夜雨疏风骤',
  '出塞',
  '九月九日忆山东兄弟',
  '短歌行·其一',
  '青玉案·东风夜放花千树',
  '师说',
  '学而·第一章',
  '渔父',
];

/** What the editors have put on the home page, in their order. */
export const HOME_PICKS: Record<Kind, string[]> = {
  list: ['月下清听', '春天的十分钟', '雪夜闭门读', '山水之间', '送君千里', '边塞长风', '家书', '李杜光焰'],
  author: [
    '李白',
    '杜甫',
    '苏轼',
    '王维',
    '李清照',
    '辛弃疾',
    '陶渊明',
    '李商隐',
    '白居易',
    '纳兰性德',
    '屈原',
    '王昌龄',
  ],
  collection: [
    '唐诗三百首',
    '宋词精选',
    '诗经选读',
    '纳兰词',
    '古文名篇',
    '论语选读',
    '楚辞选读',
    '魏晋风骨',
  ],
  type: ['写景', '友情', '思乡', '送别', '山水', '边塞', '月亮', '春天', '秋天', '怀古', '爱情', '哲理'],
  genre: ['五言绝句', '七言绝句', '宋词', '乐府', '诗经', '散文', '七言律诗', '楚辞'],
  ancient: ['诗经', '国风·周南', '论语', '学而篇', '孟子', '楚辞', '九歌', '古文观止', '国风·秦风', '述而篇'],
};
