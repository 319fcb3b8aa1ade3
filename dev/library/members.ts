// The sample community: plain data. Ids 1 and 2 are the accounts that one signs in with.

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
