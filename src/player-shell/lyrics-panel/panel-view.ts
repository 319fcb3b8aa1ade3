import { isClassicShellMode, useYinDuiYiLyricLayout } from './lyric-mode';
import { hasField } from './lyric-text';
import type { LyricCue, LyricWork } from './lyric-types';

/** What the panel shows and where; its modules work on it together. */
export interface PanelView {
  readonly body: HTMLElement;
  readonly scroller: HTMLElement;
  readonly onHighlight: (index: number, line: HTMLElement | null) => void;
  work: LyricWork;
  cues: readonly LyricCue[];
  /** The rows follow the recording. */
  timed: boolean;
  /** Every source of the lyrics has been heard: what is missing now stays missing. */
  settled: boolean;
  showPinyin: boolean;
  showTranslation: boolean;
  /** The lines share the page with the record or the cover. */
  short: boolean;
  /** The position of the recording, in seconds, or -1. */
  time: number;
  /** The row that sounds, or -1. */
  active: number;
  /** It stands alone, and is too high for the box even in its smallest letters. */
  overlong: boolean;
  /** The line of each row, without the translations. */
  lines: HTMLElement[];
  /** The painted rows that still wait for their pinyin, by their places. */
  waiting: Map<number, LyricCue>;
  /** The height of the scrolling box, kept here because asking for it would lay the page out. */
  height: number;
  /** The frame that the gliding scroll waits for; 0 while nothing moves. */
  glide: number;
  /** A finger lies on the text. */
  held: boolean;
  /** The reader has scrolled away from the place that the row was given. */
  moved: boolean;
}

export const playerPanel = (view: PanelView) => view.body.closest<HTMLElement>('.panel-player');

/** The colour and the image mode, which show black words on the work's own colour or picture. */
export function isPaperLook(panel: Element | null): boolean {
  const looks = panel?.classList;
  if (!looks || looks.contains('is-bg-minimal')) return false;
  return looks.contains('is-bg-color') || looks.contains('is-bg-image');
}

/** Rows by sentence, which only works without subtitles have. */
export const isYinLayout = (view: PanelView) => !view.timed && useYinDuiYiLyricLayout(view.work);

const isBlank = (text: string | undefined) => !text?.trim();

/** A work whose sentences are promised but have no text: the page asks to scroll by hand. */
export function lacksSentences(view: PanelView): boolean {
  const { srt, yuanwen } = view.work;
  return isYinLayout(view) && isBlank(srt) && isBlank(yuanwen) && !view.cues.length;
}

export function offersPinyin({ work, cues }: PanelView): boolean {
  return hasField(work.biaotizhuyin) || hasField(work.zhuyintxt) || cues.some((cue, i) => i > 0 && cue.py);
}

/** Immersive looks have room for translations only while they show one line at a time. */
export function offersTranslation(view: PanelView): boolean {
  const told =
    useYinDuiYiLyricLayout(view.work) || hasField(view.work.yiwen) || view.cues.some(cue => cue.yi);
  if (!told || isClassicShellMode()) return told;
  const looks = playerPanel(view)?.classList;
  const immersive = looks?.contains('is-bg-divine') || looks?.contains('is-bg-immersive');
  return Boolean(immersive && !looks?.contains('is-long-lyrics'));
}
