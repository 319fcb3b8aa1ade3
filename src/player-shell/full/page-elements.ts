/*
 * Looks up the elements of the player's page once and returns them under short names. The table of
 * ids drives both the lookup and the type, so a new entry becomes a field of the result without
 * further code. The markup has to be in the document before the lookup runs, and the result keeps
 * pointing at those same elements if the markup is replaced later.
 */
import { neededElement } from '../../kernel/element';

/** The elements of the player's page, by the names under which its rooms know them. */
const IDS = {
  btnClose: 'full-player-close',
  title: 'full-player-title',
  meta: 'full-player-meta',
  coverBg: 'full-cover-bg',
  coverBgFallback: 'full-cover-bg-fallback',
  colorBg: 'full-color-bg',
  immersiveHost: 'full-immersive-host',
  coverArtStage: 'full-cover-art-stage',
  coverArtLarge: 'full-cover-art-large',
  colorTitleStage: 'full-color-title-stage',
  modeFab: 'full-btn-player-mode',
  modeSheet: 'full-player-mode-sheet',
  modeOverlay: 'full-player-mode-overlay',
  modeList: 'full-player-mode-list',
  modeClose: 'full-player-mode-close',
  seek: 'full-seek-bar',
  timeCurrent: 'full-time-current',
  timeDuration: 'full-time-duration',
  noSrtHint: 'full-no-srt-hint',
  followReadHint: 'full-follow-read-hint',
  followReadHintLong: 'full-follow-read-hint-long',
  followReadHintLand: 'full-follow-read-hint-land',
  btnFollowExit: 'full-btn-follow-exit',
  btnFollowExitLong: 'full-btn-follow-exit-long',
  btnFollowExitLand: 'full-btn-follow-exit-land',
  btnPlay: 'full-btn-play',
  btnPrev: 'full-btn-prev',
  btnNext: 'full-btn-next',
  btnPrevLyric: 'full-btn-prev-lyric',
  btnNextLyric: 'full-btn-next-lyric',
  btnOpenPlaylist: 'full-btn-open-playlist',
  btnComment: 'full-btn-comment',
  commentCount: 'full-comment-count',
  commentOverlay: 'full-comment-overlay',
  commentList: 'full-comment-list',
  commentTitle: 'full-comment-title',
  commentClose: 'full-comment-close',
  commentInputWrap: 'full-comment-input-wrap',
  btnShare: 'full-btn-share',
  shareSheet: 'full-share-sheet',
  dim: 'full-player-dim',
  searchBox: 'player-search-container',
  searchInput: 'player-search-input',
  searchDrop: 'player-search-results',
  searchCancel: 'player-search-cancel',
  searchTrigger: 'player-search-trigger',
  miniPlay: 'mini-play-btn',
  vinylStage: 'full-vinyl-stage',
  albumArt: 'full-album-art',
  albumArtDisc: 'full-album-art-disc',
  albumArtLabel: 'full-album-art-label',
  tonearm: 'full-tonearm',
  lyricsPanel: 'full-lyrics-panel',
  lyricsScroll: 'full-lyrics-scroll',
  lyricsBody: 'full-lyrics-body',
  btnPinyin: 'full-btn-pinyin',
  btnTranslation: 'full-btn-translation',
  btnSleep: 'full-btn-sleep',
  btnMyRead: 'full-btn-my-read',
  btnStudy: 'full-btn-study',
  studySheet: 'full-study-sheet',
  followRecSheet: 'full-follow-rec-sheet',
  followSaveSheet: 'full-follow-save-sheet',
  btnLoop: 'full-btn-loop',
} as const;

/**
 * The names come from the table itself; as a plain HTMLElement each needs no line here. Only
 * elements whose own properties are used, such as an input's value or an image's src, are narrowed
 * below. The two extra names, panel and bgLayer, aren't in the table because they are found
 * separately.
 */
export type PageElements = Record<keyof typeof IDS | 'panel' | 'bgLayer', HTMLElement> & {
  seek: HTMLInputElement;
  searchInput: HTMLInputElement;
  coverBg: HTMLImageElement;
  coverArtLarge: HTMLImageElement;
  albumArtDisc: HTMLImageElement;
};

/**
 * Turns each pair of the table into a name with its element: btnPlay with 'full-btn-play' becomes
 * the field btnPlay holding that element. The panel comes first because the background layer is
 * searched for inside it, by class and not by id.
 */
export function findPageElements(): PageElements {
  const panel = neededElement('panel-player');
  const found = Object.entries(IDS).map(([name, id]) => [name, neededElement(id)]);
  // Object.fromEntries loses the single types here, so the compiler doesn't compare them with the
  // markup. Whoever changes a tag there, say the seek bar's input, has to change the type above as
  // well.
  return { ...Object.fromEntries(found), panel, bgLayer: panel.querySelector('.full-player-bg') };
}
