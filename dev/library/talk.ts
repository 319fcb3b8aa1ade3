// What the sample community says: plain data. People stand by name, works by title, times in hours ago.

export interface Remark {
  /**
   * The account's username, not the nickname shown to others. `demo` here is the account that
   * server/accounts.ts gives the nickname 听雨轩主, so writing the nickname would name nobody that
   * `byName` finds.
   */
  by: string;
  /**
   * An age and not a moment: the larger the number, the older the remark. It may be a fraction, so
   * 0.3 is 18 minutes. A reply is never older than the remark it answers: 2 is answered at 1, 33
   * at 31, and at the closest both are 1.
   */
  hours: number;
  /**
   * Plain text without markup. Quotations inside use “ ” and titles 《 》, which leaves the single
   * quotes of the string literals free.
   */
  text: string;
  /**
   * Answers go one level deep. `Omit` takes `replies` away from the element type, so an answer
   * written as an object literal cannot hold answers of its own; a further voice joins the same
   * array instead. The field is optional for remarks written by hand, while those built by `say`
   * have an array here even when nobody answered.
   */
  replies?: Omit<Remark, 'replies'>[];
}

/**
 * Builds one remark and gathers whatever follows the text into `replies`: none gives an empty
 * array, one object gives an array of one. A rest parameter needs an array type, and `replies` is
 * optional, so `& {}` strips the `undefined` from its type. As a `const`, it has to stand above
 * the tables below, which call it while the module loads; moved beneath them, it would throw on
 * import.
 */
const say = (by: string, hours: number, text: string, ...replies: Remark['replies'] & {}): Remark => ({
  by,
  hours,
  text,
  replies,
});

/** Comments below the works, the newest first. */
export const WORK_COMMENTS: Record<string, Remark[]> = {
  静夜思: [
    say('云中书', 2, '在多伦多的第七个冬天。窗外也是一地的白，不过是雪。', {
      by: '白露',
      hours: 1,
      text: '早点回来过年。',
    }),
    say('豆豆妈妈', 9, '孩子问我：为什么是“疑是”，不是“像是”？我想了一晚上。', {
      by: '陈老师',
      hours: 8,
      text: '因为真有那么一刻，他以为是霜。这个问题问得太好了，请替我表扬他。',
    }),
    say('老周读诗', 51, '二十个字，一个生僻字也没有。年轻时嫌它浅，现在不敢这么说了。'),
    say('枕书', 75, '关灯以后听，比白天好。'),
  ],
  春晓: [
    say('豆豆妈妈', 4, '每天早上当闹钟，豆豆已经会接“处处闻啼鸟”了。'),
    say('半夏', 29, '他没有起床去看，只是躺着惜花。这份懒很动人。'),
    say('小舟', 33, '睡懒觉也能写成名篇，我妈不信。', {
      by: '陈老师',
      hours: 31,
      text: '那你也写一篇给她看看。',
    }),
  ],
  将进酒: [
    say('长安故人', 3, '“与尔同销万古愁”，“同”字最要紧。愁还在，只是有人陪着。'),
    say('青简', 20, '标题的“将”读 qiāng，这里读得对，放心了。', {
      by: '归舟',
      hours: 19,
      text: '我读错了二十年。',
    }),
    say('阿禾', 46, '收完稻子那天晚上，在田埂上放了三遍。'),
    say('沈先生', 98, '课上每次领读到“天生我材必有用”，后排总有孩子坐直一点。'),
  ],
  山居秋暝: [
    say('demo', 28, '读到“随意春芳歇，王孙自可留”，才明白前面那些景物都是挽留。', {
      by: '小满',
      hours: 27,
      text: '这一段我要抄下来。',
    }),
    say('石上泉', 6, '我的名字就是从这里来的。上周真的在山里听到了，水声比想的要轻。'),
    say('竹影', 27, '“竹喧归浣女，莲动下渔舟”：先听见，才看见。'),
    say('明前茶', 60, '空山不空。'),
  ],
  登高: [
    say('老周读诗', 12, '六十岁以后读“百年多病独登台”，一个字一个字都是实的。', {
      by: '山月',
      hours: 10,
      text: '周老师保重身体，少登台，多喝汤。',
    }),
    say('知微', 44, '八句都对仗，读的时候却一点也不觉得。'),
  ],
  春望: [
    say('鹤鸣', 15, '草木深三个字，没有写一个人，可人都不在了。'),
    say('苦楝', 70, '家书抵万金。想起外婆缝在棉袄里的那封信。'),
  ],
  枫桥夜泊: [
    say('江南听雨', 5, '苏州人来报到。寒山寺的钟声除夕夜还在敲。', {
      by: '拾月',
      hours: 4,
      text: '替我听一声。',
    }),
    say('枕书', 40, '失眠的人写的诗，救了很多失眠的人。'),
  ],
  水调歌头·明月几时有: [
    say('拾月', 7, '“不应有恨，何事长向别时圆”——问完月亮，他就原谅了它。'),
    say('云中书', 30, '中秋那天和爸妈视频，三个人一起念完的。', { by: '冬至', hours: 28, text: '看哭了。' }),
    say('归舟', 81, '小序里写“兼怀子由”，整首词都是写给弟弟的。'),
  ],
  念奴娇·大江东去: [
    say('长安故人', 18, '写赤壁，其实写的是四十七岁的自己。'),
    say('小舟', 52, '背到“强虏灰飞烟灭”的时候真的很爽！'),
  ],
  如梦令·昨夜雨疏风骤: [
    say('木棉', 8, '“知否，知否”，两声像轻轻推了一下窗。'),
    say('半夏', 35, '海棠不香，雨后尤其不香，可是谁在乎呢。'),
  ],
  青玉案·东风夜放花千树: [
    say('望舒', 11, '灯火越热闹，“阑珊处”越安静。'),
    say('晚来', 64, '每年元宵都来听一次，今年是第五次。'),
  ],
  关雎: [
    say('一苇', 10, '原来“参差”在这里读 cēn cī，“芼”读 mào。跟着拼音走，心里踏实。'),
    say('白露', 55, '最喜欢“辗转反侧”。两千多年前的人也睡不着。'),
  ],
  蒹葭: [
    say('白露', 3, '每年白露这天，朋友们都来这里找我。今年也谢谢大家。', {
      by: '一苇',
      hours: 2,
      text: '生日快乐，宛在水中央。',
    }),
    say('山月', 66, '一直在找，一直没找到，却一点也不苦。'),
  ],
  子衿: [
    say('归舟', 13, '“纵我不往，子宁不来？”——最早的一句埋怨，也最温柔。'),
    say('南枝', 90, '读慢一点，能听见城楼上的风。'),
  ],
  桃夭: [say('木棉', 22, '妹妹出嫁，我在婚礼上念的就是这一首。')],
  岳阳楼记: [
    say('小舟', 1, '明天默写！！求保佑“浩浩汤汤”不要写错。', {
      by: '沈先生',
      hours: 1,
      text: '读 shāng shāng，写三点水。早点睡。',
    }),
    say('石上泉', 38, '去年登楼，风很大，同行的人一起背到“衔远山，吞长江”，声音都散在湖上。'),
    say('知微', 85, '范仲淹写这篇的时候，并没有去岳阳楼。'),
  ],
  桃花源记: [
    say('东篱', 14, '“便要还家，设酒杀鸡作食”，不问来历，先吃饭。这就是桃源了。'),
    say('砚边', 49, '抄了三遍，每遍都在“豁然开朗”那里换墨。'),
  ],
  陋室铭: [
    say('明前茶', 17, '租的房子朝北，抄了这篇贴在墙上，居然亮堂了一点。'),
    say('冬至', 77, '八十一个字，押一个韵到底，难怪好背。'),
  ],
  师说: [say('沈先生', 26, '“弟子不必不如师”。每届毕业典礼，我都用这一句收尾。')],
  醉翁亭记: [
    say('阿禾', 37, '一共二十一个“也”，不信你数。', { by: '青简', hours: 36, text: '数了，二十一个。' }),
  ],
  游子吟: [
    say('云中书', 16, '行李箱里有一件妈妈织的毛衣，从来没有穿过，舍不得。'),
    say('豆豆妈妈', 58, '以前读的是“游子”，现在读的是“慈母”。'),
  ],
  江雪: [
    say('晚来', 6, '千、万、孤、独，四句的第一个字连起来。'),
    say('砚边', 42, '画过很多次，留白总是留得不够。'),
  ],
  黄鹤楼: [say('一粟', 21, '前四句几乎不合律，可谁也不舍得改。')],
  短歌行·其一: [say('鹤鸣', 24, '“呦呦鹿鸣，食野之苹”是直接从《诗经》里拿来的。老曹读书很熟。')],
  学而·第一章: [
    say('陈老师', 9, '“说”通“悦”，三年二班的同学请注意。'),
    say('知微', 47, '三句话，三个“乎”，像有人在门口笑着问你。'),
  ],
  九月九日忆山东兄弟: [say('南枝', 31, '山东是华山以东，王维是山西人。这个坑我替大家踩过了。')],
  送杜少府之任蜀州: [say('山月', 23, '毕业那年，室友把“天涯若比邻”写在我的箱子上。')],
};

/**
 * A post needs an author, an age, a text and a number of likes; the rest can be combined freely.
 * 石上泉 has both a picture and a work at 3 hours, 砚边 only a picture at 7, and 小满 neither at 5. The
 * ages in `POSTS` rise from 0.4 to 260, so a new entry belongs where its age fits and not simply
 * at the end.
 */
export interface Post {
  /**
   * A username, as in `Remark`. The author may also turn up among the comments of the same post:
   * 拾月 answers there as a reply, 石上泉 with a remark of the same level.
   */
  by: string;
  /**
   * Age in hours, with fractions for the recent ones: 0.4 is 24 minutes, 1.5 an hour and a half,
   * and the last post, at 260, is almost eleven days old. Comments must have smaller ages than
   * their post, so when a post is made younger, its comments have to move with it.
   */
  hours: number;
  /**
   * May run over several lines: `\n` starts a new one, and two in a row leave an empty line
   * between, as in the post of 知微 at 15 hours. Naming a work in 《 》 attaches nothing. The post
   * about 《兰亭》 carries no work, since only `work` does that.
   */
  text: string;
  /**
   * A heading for the longer posts; most entries go without one. It is separate from the title of
   * a work: 豆豆的第一百首 heads a post whose `work` is 登鹳雀楼.
   */
  title?: string;
  /** Title of the work that it carries. */
  work?: string;
  /** Scene of its picture. */
  scene?: string;
  /** At most one from each member. */
  likes: number;
  /**
   * Runs from the oldest to the newest, the other way round from `WORK_COMMENTS`, so that it reads
   * as a conversation: under the first post 0.3 comes before 0.2. A question and its answer can
   * therefore stand as two remarks in a row, like 求坐标 at 2.6 and the place at 2.5. Left out when
   * nobody has commented.
   */
  comments?: Remark[];
}

/** Moments, the newest first. */
export const POSTS: Post[] = [
  {
    by: '拾月',
    hours: 0.4,
    text: '下班路上月亮很低，像挂在红绿灯上。等灯的九十秒，刚好听完一首。',
    work: '静夜思',
    likes: 12,
    comments: [
      say('半夏', 0.3, '那你今天要感谢红灯。'),
      say('山月', 0.2, '我这边也看见了。', { by: '拾月', hours: 0.1, text: '同一个！' }),
    ],
  },
  {
    by: '豆豆妈妈',
    hours: 1.5,
    title: '豆豆的第一百首',
    text: '从去年冬天开始，每天睡前一首，今天整整一百首。\n他自己选的第一百首是《登鹳雀楼》，因为“可以再上一层”。',
    work: '登鹳雀楼',
    likes: 31,
    comments: [
      say('陈老师', 1.4, '给豆豆记一朵大红花。', { by: '豆豆妈妈', hours: 1.3, text: '他说要两朵。' }),
      say('老周读诗', 1.1, '了不起。我用了三年才到三百首。'),
      say('小舟', 0.9, '弟弟比我强……'),
    ],
  },
  {
    by: '石上泉',
    hours: 3,
    text: '昨夜宿在山里。关了手电，溪水的声音一下子大起来。',
    scene: 'hills',
    work: '山居秋暝',
    likes: 18,
    comments: [say('竹影', 2.6, '求坐标。'), say('石上泉', 2.5, '临安，过了最后一个村子再走四十分钟。')],
  },
  {
    by: 'demo',
    hours: 4,
    title: '开车听',
    text: '整理了一个开车听的听单，都是大嗓门的诗。提醒：《将进酒》听到一半，请看一眼时速。',
    work: '将进酒',
    likes: 21,
    comments: [
      say('老周读诗', 3.8, '收藏了。我骑自行车听。', { by: 'demo', hours: 3.7, text: '那更要看路。' }),
      say('长安故人', 3.2, '加一首《侠客行》。'),
      say('小舟', 1.2, '坐公交能听吗？'),
    ],
  },
  {
    by: '小满',
    hours: 5,
    title: '本周听单：月下清听',
    text: '十二首写月亮的诗，从李白到苏轼。适合关灯以后听，不适合开会的时候听。',
    likes: 27,
  },
  {
    by: '砚边',
    hours: 7,
    text: '抄《兰亭》第四十遍。“之”字还是写不出二十种样子。',
    scene: 'page',
    likes: 15,
    comments: [say('青简', 6, '他自己后来也写不出来了。')],
  },
  {
    by: '阿禾',
    hours: 9,
    text: '霜降过了，地里只剩白菜。坐在田埂上听了一会儿陶渊明，觉得他草锄得确实一般。',
    work: '桃花源记',
    likes: 22,
    comments: [say('东篱', 8, '“草盛豆苗稀”，他自己也承认。')],
  },
  {
    by: 'demo2',
    hours: 10,
    text: '阳台上的薄荷、紫苏和一棵不知名的草。查了半天，最像“苕”。',
    scene: 'willow',
    likes: 16,
    comments: [
      say('半夏', 9.5, '是凌霄的小苗，也就是《诗经》里的“苕”。你没认错。'),
      say('白露', 9, '羡慕有阳台的人。'),
    ],
  },
  {
    by: '长安故人',
    hours: 12,
    text: '大雁塔下有个小朋友给游客背《望岳》，背完鞠了一躬。全场鼓掌。',
    work: '望岳',
    likes: 19,
  },
  {
    by: '知微',
    hours: 15,
    text: '“近乡情更怯，不敢问来人。”\n\n今天到站，在出站口多站了五分钟。',
    likes: 28,
    comments: [
      say('云中书', 14, '懂。'),
      say('归舟', 13, '然后呢？', { by: '知微', hours: 12, text: '然后我妈从后面拍了我一下。' }),
    ],
  },
  {
    by: '林深',
    hours: 19,
    title: '录音小记',
    text: '给《雨霖铃》录了三个版本，最后留下的是最慢的那个。“执手相看泪眼”后面，停了整整两秒。',
    work: '雨霖铃·寒蝉凄切',
    likes: 25,
  },
  { by: '明前茶', hours: 23, text: '水开了，先不泡。听完一首再泡，温度刚好。', scene: 'bamboo', likes: 11 },
  {
    by: '小舟',
    hours: 26,
    text: '默写满分！！！“浩浩汤汤”写对了！！！',
    work: '岳阳楼记',
    likes: 31,
    comments: [
      say('沈先生', 25, '好。'),
      say('豆豆妈妈', 25, '哥哥真棒！'),
      say('知微', 24, '恭喜，你比范仲淹更熟了。'),
    ],
  },
  {
    by: '木棉',
    hours: 30,
    text: '楼下的红花开了，风一吹咚地掉一朵，很有分量。南方的落花是有声音的。',
    scene: 'plum',
    likes: 17,
  },
  {
    by: '老周读诗',
    hours: 34,
    title: '第一千天',
    text: '退休第三年，今天是每天一首的第一千天。\n老伴问我记住了几首，我说，记住了几首不要紧，要紧的是每天都有一首。',
    likes: 30,
    comments: [
      say('松窗', 33, '敬周老师。'),
      say('陈老师', 32, '我要把这句念给孩子们听。'),
      say('拾月', 31, '一千零一天见。'),
    ],
  },
  {
    by: '青简',
    hours: 40,
    text: '校对日常：屋顶的“天台”读 tái，李白梦见的“天台山”读 tāi。谢谢大家。',
    likes: 13,
  },
  {
    by: '晚来',
    hours: 46,
    text: '绿蚁新醅酒，红泥小火炉。\n万事俱备，只欠雪。',
    scene: 'night',
    likes: 20,
    comments: [say('明前茶', 45, '我带炉子。'), say('冬至', 44, '我带人。')],
  },
  { by: '归舟', hours: 52, text: '整理旧信，有一封只写了一句话：“此间一切都好，桂花开了。”', likes: 29 },
  {
    by: '陈老师',
    hours: 58,
    title: '课堂记录',
    text: '讲《江雪》，我问：他钓到鱼了吗？\n一个孩子说：他没有在钓鱼，他在钓雪。',
    work: '江雪',
    likes: 34,
    comments: [
      say('沈先生', 57, '这堂课可以下课了。'),
      say('砚边', 55, '画了一辈子，没有想到这一层。'),
      say('半夏', 54, '请保护好这位同学。'),
    ],
  },
  {
    by: '江南听雨',
    hours: 66,
    text: '今天的雨是“斜风细雨不须归”的那一种。所以没有带伞，也没有早退。',
    likes: 14,
  },
  {
    by: '望舒',
    hours: 73,
    text: '第一次听完《离骚》。三百七十多句，从黄昏听到天黑。',
    work: '离骚',
    likes: 23,
  },
  {
    by: '云中书',
    hours: 80,
    text: '房东老太太问我每天晚上在听什么。我给她放了《静夜思》，翻译了一遍。她说她家在葡萄牙，海边，也有这样的月亮。',
    likes: 32,
    comments: [say('白露', 79, '诗真的不需要签证。'), say('南枝', 77, '替我们问老太太好。')],
  },
  { by: '枕书', hours: 90, text: '睡眠定时十五分钟，从来没有听到第十六分钟。', likes: 16 },
  {
    by: '鹤鸣',
    hours: 98,
    text: '《小雅》里的鹤，《诗经》里的鹿，《庄子》里的鱼。先秦真是一个热闹的动物园。',
    likes: 12,
  },
  {
    by: '半夏',
    hours: 110,
    title: '蒹葭到底是什么',
    text: '蒹是还没抽穗的荻，葭是刚长出来的芦苇。\n所以“蒹葭苍苍”的时候，它们还年轻。',
    work: '蒹葭',
    scene: 'reeds',
    likes: 27,
    comments: [say('一苇', 109, '原来我是长大以后的名字。')],
  },
  { by: '冬至', hours: 121, text: '饺子和汤圆不必争。两碗都吃，诗也听两首。', likes: 18 },
  { by: '沈先生', hours: 133, text: '今天收到三十年前的学生来信，抬头写着“先生如晤”。', likes: 29 },
  {
    by: '竹影',
    hours: 146,
    text: '“宁可食无肉，不可居无竹。”\n搬家公司的师傅说，姐，这盆竹子比冰箱还难搬。',
    scene: 'bamboo',
    likes: 24,
  },
  {
    by: '一粟',
    hours: 160,
    text: '赤壁回来。江面很宽，什么英雄都看不见，只有运沙船。可还是站了很久。',
    work: '念奴娇·大江东去',
    likes: 21,
  },
  { by: '山月', hours: 175, text: '“却顾所来径，苍苍横翠微。”下山的时候，记得回头看一眼。', likes: 15 },
  {
    by: '苦楝',
    hours: 190,
    text: '外婆不识字，会背二十多首诗，都是她妈妈教的。她妈妈也不识字。',
    likes: 33,
    comments: [say('老周读诗', 189, '这才是诗经。'), say('松窗', 186, '谢谢你写下来。')],
  },
  {
    by: '南枝',
    hours: 210,
    text: '问个问题：有没有写“到家”的诗？找来找去，都是在路上的。',
    likes: 27,
    comments: [say('归舟', 209, '“柴门闻犬吠，风雪夜归人。”'), say('南枝', 208, '有了！谢谢。')],
  },
  { by: '白露', hours: 230, text: '今天露从今夜白。', scene: 'moonrise', likes: 33 },
  {
    by: 'demo',
    hours: 250,
    text: '半亩方塘一鉴开。小区的池子换水了，清得能看见三条鲤鱼和一只拖鞋。',
    likes: 14,
    comments: [say('一粟', 249, '为有源头活水来。'), say('明前茶', 248, '拖鞋是谁的？')],
  },
  { by: '东篱', hours: 260, text: '菊花开了一朵。一朵也算。', likes: 26 },
];

/** Private messages by the two who write, the oldest first: who, hours ago, text. The last ones may be unread. */
export const LETTERS: {
  /**
   * The two sides are named differently: `me` is an account id, 1 for `demo` and 2 for `demo2` as
   * in server/accounts.ts, and `other` is a username. Only the pair tells conversations apart, for
   * 松窗 writes to both accounts with the very same words. No pair occurs twice.
   */
  between: [me: number, other: string];
  /**
   * Counts messages from the end of `lines` that `me` has not read. They must be from `other`, so
   * the number can be no larger than the run of `other` after the last `me`: 老周读诗 closes with two
   * such lines and has 2. It can be smaller, as in the last conversation, which ends with a line
   * of `other` that has been read and has 0.
   */
  unread: number;
  /**
   * `me` is the account whose id stands first in `between`, so the same words would change sides
   * if the conversation were told from the other end. Ages fall from line to line because the
   * oldest comes first: 50.4, 49.9, 49.8, 30.3, 2.6, 2.55. The last step, 0.05 hours, is three
   * minutes. A line inserted out of turn would break that order.
   */
  lines: [who: 'me' | 'other', hours: number, text: string][];
}[] = [
  {
    between: [1, '老周读诗'],
    unread: 2,
    lines: [
      ['other', 50.4, '听雨轩主你好，你那个“开车听”的听单我收藏了。'],
      ['me', 49.9, '周老师好！您路上慢一点，《将进酒》容易踩油门。'],
      ['other', 49.8, '哈哈，我骑自行车。'],
      ['me', 30.3, '想请教一下，“无边落木萧萧下”的“落木”为什么不说“落叶”？'],
      ['other', 2.6, '叶字太软，带着水分。木字是干的，秋天到底了。'],
      ['other', 2.55, '你念两遍，嘴里就知道了。'],
    ],
  },
  {
    between: [1, '小满'],
    unread: 1,
    lines: [
      ['other', 26.2, '你好，我是编辑部的小满。你在《山居秋暝》下面写的那段，我们想放进下周的听单，可以吗？'],
      ['me', 25.6, '当然可以，很高兴。'],
      ['other', 5.3, '已经排好了，周五早上见。'],
    ],
  },
  {
    between: [1, '云中书'],
    unread: 0,
    lines: [
      ['me', 100.7, '看到你写房东老太太那一段，太好了。'],
      ['other', 96.1, '她今天学会了说“明月光”。'],
      ['me', 95.8, '请转告她，发音很标准。'],
    ],
  },
  {
    between: [1, '松窗'],
    unread: 0,
    lines: [
      ['other', 300.2, '欢迎来到这里。遇到读音、断句的错误，随时告诉我。'],
      ['me', 290.6, '好的，谢谢！'],
    ],
  },
  {
    between: [2, '白露'],
    unread: 1,
    lines: [
      ['me', 20.4, '《诗经》里的植物，我整理了一个听单，你看看还差什么？'],
      ['other', 18.1, '差“薇”呀，采薇采薇。你自己都忘了。'],
    ],
  },
  {
    between: [2, '松窗'],
    unread: 0,
    lines: [['other', 280.9, '欢迎来到这里。遇到读音、断句的错误，随时告诉我。']],
  },
];

/** Readings by members, the newest first. Those without a status were not offered to the square. */
export const FIRST_TAKES: {
  /**
   * Username of the reader. One member may have several readings, but no member reads the same
   * work twice here.
   */
  by: string;
  /**
   * Title of the work, which several members may have read: 静夜思 comes from both `demo` and 云中书, 春晓
   * from `demo` and 林深. Title and reader together pick out one entry.
   */
  work: string;
  /**
   * From 200 on, the ages grow in steps of 23 hours, 200, 223, 246 and so on to 545. Each step of
   * 23 instead of 24 shifts the time of day by an hour, so these readings do not all fall at the
   * same one.
   */
  hours: number;
  /**
   * Being absent is a fourth state besides the three named ones. The readings of `demo` show it
   * next to two others: 枫桥夜泊 has no status, 静夜思 is pending and 春晓 is rejected.
   */
  status?: 'pending' | 'approved' | 'rejected';
  /**
   * Words for the reader on why a reading was turned down. The type does not tie it to `rejected`,
   * but here only the rejected entry has one.
   */
  reason?: string;
}[] = [
  { by: 'demo', work: '枫桥夜泊', hours: 6 },
  { by: 'demo', work: '静夜思', hours: 30, status: 'pending' },
  { by: '林深', work: '雨霖铃·寒蝉凄切', hours: 19, status: 'approved' },
  { by: '豆豆妈妈', work: '登鹳雀楼', hours: 28, status: 'approved' },
  { by: '老周读诗', work: '登高', hours: 40, status: 'approved' },
  { by: '小舟', work: '岳阳楼记', hours: 45, status: 'approved' },
  { by: 'demo2', work: '关雎', hours: 50, status: 'approved' },
  { by: '山月', work: '送杜少府之任蜀州', hours: 64, status: 'approved' },
  { by: '云中书', work: '静夜思', hours: 82, status: 'approved' },
  { by: '望舒', work: '青玉案·东风夜放花千树', hours: 100, status: 'approved' },
  { by: 'demo', work: '春晓', hours: 120, status: 'rejected', reason: '后半段有回声，换一间屋子再录一次吧' },
  { by: '木棉', work: '桃夭', hours: 140, status: 'approved' },
  { by: '陈老师', work: '江雪', hours: 170, status: 'pending' },
  { by: '林深', work: '春晓', hours: 200, status: 'approved' },
  { by: '豆豆妈妈', work: '江雪', hours: 223, status: 'approved' },
  { by: '老周读诗', work: '相思', hours: 246, status: 'approved' },
  { by: '小舟', work: '锦瑟', hours: 269, status: 'approved' },
  { by: '山月', work: '将进酒', hours: 292, status: 'approved' },
  { by: '云中书', work: '山居秋暝', hours: 315, status: 'approved' },
  { by: '望舒', work: '望岳', hours: 338, status: 'approved' },
  { by: '林深', work: '黄鹤楼', hours: 361, status: 'approved' },
  { by: '豆豆妈妈', work: '陋室铭', hours: 384, status: 'approved' },
  { by: '老周读诗', work: '蒹葭', hours: 407, status: 'approved' },
  { by: '小舟', work: '游子吟', hours: 430, status: 'approved' },
  { by: '山月', work: '早发白帝城', hours: 453, status: 'approved' },
  { by: '云中书', work: '鹿柴', hours: 476, status: 'approved' },
  { by: '望舒', work: '竹里馆', hours: 499, status: 'approved' },
  { by: '林深', work: '桃花源记', hours: 522, status: 'approved' },
  { by: '豆豆妈妈', work: '春望', hours: 545, status: 'approved' },
];
