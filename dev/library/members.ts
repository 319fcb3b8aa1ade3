// The sample community: plain data. Ids 1 and 2 are the accounts that one signs in with, see accounts.ts;
// the members below follow from 3 on, in this order. Only one of each role has a password.

export const FIRST_MEMBER = 3;

export const MEMBERS: [name: string, signature: string, level?: string][] = [
  ['小满', '编辑部的小满，负责每周的听单', '编辑'],
  ['松窗', '有事留言，晚饭后回复', '管理员'],
  ['拾月', '捡到一枚旧月亮'],
  ['半夏', '药草、植物、和写它们的诗'],
  ['老周读诗', '退休第三年，每天一首', '推荐官'],
  ['南枝', '越鸟巢南枝'],
  ['豆豆妈妈', '陪娃背诗，娃没背下来，我背下来了'],
  ['归舟', '云中谁寄锦书来'],
  ['青简', '校对。读到错字会难受'],
  ['一苇', '谁谓河广，一苇杭之'],
  ['白露', '蒹葭苍苍那一天生的'],
  ['陈老师', '三年二班语文，欢迎家长常来听', '推荐官'],
  ['江南听雨', '画船还没有，雨是有的'],
  ['知微', '读得慢'],
  ['木棉', '南方以南，花开在叶子前面'],
  ['望舒', '前望舒使先驱兮'],
  ['长安故人', '在西安，离诗很近'],
  ['阿禾', '种田，也读书'],
  ['砚边', '抄一首，洗一次笔'],
  ['山月', '暮从碧山下，山月随人归'],
  ['晚来', '晚来天欲雪'],
  ['石上泉', '每周末进山'],
  ['枕书', '睡前听十分钟'],
  ['明前茶', '茶凉了再续'],
  ['云中书', '在国外，靠它们想家'],
  ['冬至', '冬至阳生春又来'],
  ['林深', '声音工作者，偶尔跟读', '编辑'],
  ['竹影', '窗外真的有竹子'],
  ['小舟', '初二，正在背《岳阳楼记》'],
  ['鹤鸣', '鹤鸣于九皋，声闻于野'],
  ['苦楝', '楝花风是最后一番花信'],
  ['东篱', '菊花还没开'],
  ['沈先生', '教书三十年，听人读书还是头一回'],
  ['一粟', '渺沧海之一粟'],
];

/** Titles of what the two sample accounts have played and kept, the newest first. */
export const FIRST_LISTS: Record<number, { history: string[]; favourites: string[] }> = {
  1: {
    history: ['枫桥夜泊', '春望', '登高', '山居秋暝', '将进酒', '念奴娇·大江东去', '岳阳楼记', '静夜思'],
    favourites: ['山居秋暝', '将进酒', '登高', '水调歌头·明月几时有', '桃花源记', '江雪', '蒹葭'],
  },
  2: {
    history: ['关雎', '子衿', '桃夭', '如梦令·昨夜雨疏风骤', '春晓'],
    favourites: ['如梦令·昨夜雨疏风骤', '青玉案·东风夜放花千树', '子衿', '陋室铭', '游子吟'],
  },
};

/** Listening lists that members have made, the sample accounts' own among them. */
export const FIRST_PLAYLISTS: { by: string; name: string; works: string[]; keptBy: number[] }[] = [
  { by: 'demo', name: '睡前三首', works: ['静夜思', '枫桥夜泊', '山居秋暝'], keptBy: [] },
  {
    by: 'demo',
    name: '开车听',
    works: ['将进酒', '念奴娇·大江东去', '出塞', '满江红·怒发冲冠'],
    keptBy: [2],
  },
  { by: 'demo2', name: '诗经里的植物', works: ['关雎', '蒹葭', '桃夭'], keptBy: [] },
  { by: '陈老师', name: '三年二班本周背诵', works: ['春晓', '登鹳雀楼', '江雪', '早发白帝城'], keptBy: [2] },
  { by: '老周读诗', name: '老了才懂的诗', works: ['登高', '短歌行·其一', '黄鹤楼', '春望'], keptBy: [1] },
];
