import type { WorkTrack } from '../../kernel/work';

declare module '../../kernel/work' {
  interface WorkTrack {
    /** The server has answered about the work's stored sentence split. */
    lyricCloudSeen?: number;
    /** Every source of the work's lyrics has been heard. */
    lyricSourcesReady?: number;
    /** The last fetch of the work's texts succeeded. */
    lyricFetchOk?: number;
    /** Milliseconds that the last split on the phone took. */
    __lyricParseMs?: number;
    /** Only the first lines are known yet. */
    _lmrLyricsHead?: number;
  }
}

/** A work as far as lyrics care: every field may be missing. */
export type LyricWork = Partial<WorkTrack>;

export type LyricAlign = 'center' | 'left';

/** One row of lyrics, as every view of the app and the native screen know it. */
export interface LyricCue {
  start: number;
  end: number;
  text: string;
  /** A title or author row. */
  meta: boolean;
  /** Syllables joined by spaces. */
  py: string;
  /** The translation. */
  yi: string;
  align: LyricAlign;
  /** The row's lines on the screen. */
  breakLines: string[];
}

/** Sentences of a text, each with its translation; the title has none. */
export interface YinPack {
  rows: { start: number; end: number; text: string }[];
  translations: string[];
}

export interface LyricCuePack {
  /** The rows come from the recording's subtitles. */
  timed: boolean;
  /** The pack holds every row of the work. */
  full: boolean;
  cues: LyricCue[];
  yinPack: YinPack | null;
  hasPinyin: boolean;
  hasTrans: boolean;
}
