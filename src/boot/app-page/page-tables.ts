/** Named files of the page. The server's own pages carry tables with other addresses. */
declare global {
  interface Window {
    /**
     * Optional, as this and the fonts are unset until their publish function has run.
     */
    LMR_CONTENT_IMAGES?: Record<string, string>;
    LMR_CONTENT_FONTS?: Record<string, string>;
    /** Script lists that the page leaves out, with their files; they load when first needed. */
    __LMR_LAZY_LISTS__?: Record<string, string[]>;
  }
}

/**
 * From the key that scripts look up to the file's name, without folder and ending, which
 * `publishImages` adds. A picture can change its file here while its key stays.
 */
const IMAGES = {
  play: 'play-p-b',
  pause: 'pause-p-b',
  playlist: 'playlist-b',
  close: 'close',
  defaultCover: 'default_cover',
  navHome: 'b-shouye',
  navHomeActive: 'b-shouye1',
  navDiscover: 'b-faxian',
  navDiscoverActive: 'b-faxian1',
  navProfile: 'b-wode',
  navProfileActive: 'b-wode1',
  iconTingdan: 'tingdan-i',
  iconShoucang: 'shoucang-i',
  iconLishi: 'lishi-i',
  iconYun: 'yun-i',
  iconDownload: 'b-xiazai',
  iconTicai: 'b-ticai',
  iconHeji: 'b-heji',
  playFull: 'play-p',
  pauseFull: 'pause-p',
  loopList: 'loop_list',
  loopOne: 'loop_one',
  loopOnce: 'loop_once2',
  loopKeep: 'loop_keep',
  prevBtn: 'prev-btn',
  nextBtn: 'next-btn',
  playlistFull: 'playlist',
  tingdan: 'tingdan',
  fav: 'fav',
  favNone: 'favnone',
  pinyinOff: 'py-off',
  pinyinOn: 'py-on',
  yiwenOff: 'yi-off',
  yiwenOn: 'yi-on',
  imageMode: 'ImageMode',
  searchTrigger: 'se3',
  commentIcon: 'comment-icon',
  lyricPrev: 'ju-prev',
  lyricNext: 'ju-next',
};

export function publishImages(): void {
  // `play` becomes `images/play-p-b.png`. Without a leading slash the address depends on the
  // page's own folder or base, unlike those of the fonts.
  const addresses = Object.entries(IMAGES).map(([key, name]) => [key, `images/${name}.png`]);
  window.LMR_CONTENT_IMAGES = Object.fromEntries(addresses);
}

export function publishFonts(): void {
  // Replaces a table that is already there, as `publishImages` does too.
  window.LMR_CONTENT_FONTS = {
    zhuokai: '/app/lumora/fonts/zhuokai.ttf',
    dakai: '/app/lumora/fonts/dakai.ttf',
  };
}

export function publishLazyLists(): void {
  // Keeps a table that the page already has; otherwise an empty one lets readers look up a name
  // without a check.
  window.__LMR_LAZY_LISTS__ ??= {};
}
