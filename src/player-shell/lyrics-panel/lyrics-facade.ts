/*
 * Gathers the panel's factory, the row builders, the pinyin helpers and the split functions in one
 * object and puts it on window. The property is absent until installLyricsPanel has run, so
 * whoever reads it has to allow for that.
 */
import { cuesFromTrack, decorateCues } from './lyric-cues';
import { createLyricsPanel } from './lyrics-panel';
import { buildZhuyinPerLine, leadingLyricMetaCount, titlePinyinTokens } from './pinyin-align';
import { combineTextWithPinyin } from './pinyin-markup';
import { prefetchSplit, saveSplit } from './server-split';
import { peekSplit } from './split-store';
import { parseSrt } from './srt-parse';

/** Everything that other rooms ask of lyrics: their rows, and the panel that shows them. */
const facade = {
  create: createLyricsPanel,
  cuesFromTrack,
  decorateCues,
  leadingLyricMetaCount,
  buildZhuyinPerLine,
  combineTextWithPinyin,
  titlePinyinTokens,
  prefetchSplit,
  peekSplit,
  saveSplit,
  // Takes the text alone; a further argument never reaches the parser.
  parseSrt: (srt: string | null | undefined) => parseSrt(srt),
};

declare global {
  interface Window {
    LmrLyricsPanel?: typeof facade;
  }
}

export function installLyricsPanel(): void {
  window.LmrLyricsPanel = facade;
}
