import { pause } from '../../kernel/pause';
import { createLatest } from '../../kernel/request/latest';
import { writeText } from '../../kernel/storage/storage';
import { whenIdle } from '../../kernel/when-idle';
import { sameWork } from '../../kernel/work';
import { currentCore } from '../core/current-core';
import { onceSheets } from '../sheets/late-sheets';
import { enrichRest, paintLines } from './line-painter';
import type { PaintCause } from './lyric-checks';
import { cuesFromTrack, rowSources } from './lyric-cues';
import { highlight, markActive, rowAt, stepRow } from './lyric-highlight';
import { bindScrolling, centreRow, followVoice, keepPlace, moveTo } from './lyric-scroll';
import { hasField } from './lyric-text';
import type { LyricCue, LyricWork } from './lyric-types';
import { type LyricButtons, paintToolbar } from './lyrics-toolbar';
import { lacksSentences, offersPinyin, offersTranslation, type PanelView } from './panel-view';
import { textScale } from './text-scale';

interface LyricsPanelOptions extends LyricButtons {
  /** The element that the lines are painted into. */
  containerEl: HTMLElement;
  /** The box that scrolls, when it is another one. */
  scrollEl?: HTMLElement | null;
  /** Hears of every other row that becomes the current one; -1 when the lines are painted without one. */
  onHighlight?(index: number, line: HTMLElement | null): void;
  onToast?(text: string): void;
}

export interface LyricsPanel {
  setTrack(track: LyricWork | null | undefined): void;
  /** The position of the recording, in seconds. */
  updateTime(seconds: number): void;
  /** Steps to another row; the answer is the second to play from, null where the rows have no time. */
  seekLine(delta: number): number | null;
  /** "long" for the whole page, anything else for the view beside the record. */
  setViewMode(mode: string): void;
  setShowPinyin(on: boolean): void;
  setShowTranslation(on: boolean): void;
  updateToolbar(): void;
  hasTimedLyrics(): boolean;
  noSrtYinHint(): boolean;
  getCues(): LyricCue[];
}

/** A long text starts with these rows; the others follow when the player has come to rest. */
const FIRST_ROWS = 20;
/** What was painted is checked when nothing else is to do, at the latest after this time. */
const CHECK_MS = 1000;
const REST_CHECK_MS = 40;
const REST_CHECKS = 13;

/** Whether the player is closed or has finished opening. */
function isAtRest(): boolean {
  const opening = document.body.classList.contains('lmr-full-player-open');
  return !opening || document.documentElement.classList.contains('lmr-player-sheet-settled');
}

async function untilRest(): Promise<void> {
  for (let check = 0; check < REST_CHECKS && !isAtRest(); check++) await pause(REST_CHECK_MS);
}

/** Rows of lists may know only the beginning of their texts. */
function withHead(work: LyricWork): LyricWork {
  if (work.srt?.trim() || !work.srt_head?.trim()) return work;
  return { ...work, srt: work.srt_head, yuanwen: work.yuanwen_head || work.yuanwen || '', _lmrLyricsHead: 1 };
}

export function createLyricsPanel(options: LyricsPanelOptions): LyricsPanel {
  const { containerEl: body, btnPinyin, btnTranslation, onToast } = options;
  const scroller = options.scrollEl ?? body;
  const view: PanelView = {
    body,
    scroller,
    onHighlight: (index, line) => options.onHighlight?.(index, line),
    work: {},
    cues: [],
    timed: false,
    settled: false,
    showPinyin: false,
    showTranslation: false,
    short: true,
    time: -1,
    active: -1,
    overlong: false,
    lines: [],
    waiting: new Map(),
    height: 0,
    glide: 0,
    held: false,
    moved: false,
  };
  const newest = createLatest();
  /** The work has not been painted yet: it begins at the top. */
  let isNew = true;
  /** No row of the work is left out. */
  let whole = false;
  /** What the rows were made from, and then the lines on the page. */
  let madeFrom: unknown[] = [];
  let painted: unknown[] = [];
  let nextPaint: PaintCause | null = null;

  function followTime(smooth: boolean): void {
    const row = view.timed ? rowAt(view.cues, view.time) : -1;
    if (row >= 0) highlight(view, row, smooth);
  }

  function repaint(cause: PaintCause): void {
    const { work, cues, showPinyin, showTranslation } = view;
    const translated = showTranslation && offersTranslation(view);
    const content = [work.id, showPinyin, translated, cues.length, cues];
    if (
      content.every((part, i) => part === painted[i] || JSON.stringify(part) === JSON.stringify(painted[i]))
    ) {
      paintToolbar(view, options);
      followTime(true);
      return;
    }
    painted = content;
    const paintAround = (focus: number) => {
      paintLines(view, focus);
      markActive(view);
      paintToolbar(view, options);
      void enrichRest(view, focus);
    };
    if (isNew && view.active < 0) {
      paintAround(0);
      moveTo(view, 0);
    } else keepPlace(view, paintAround);
    isNew = false;
    followTime(false);
    void whenIdle(CHECK_MS, CHECK_MS).then(() =>
      onceSheets(checks => checks.checkPaint(view, cause, btnTranslation)),
    );
  }

  /** However many changes a frame brings, it paints once. */
  function paintSoon(cause: PaintCause): void {
    const due = nextPaint !== null;
    nextPaint = cause;
    if (due) return;
    requestAnimationFrame(() => {
      const latest = nextPaint!;
      nextPaint = null;
      repaint(latest);
    });
  }

  /** The player tells of one work several times. */
  function showRows(maxCues: number): void {
    const wanted = [maxCues, ...rowSources(view.work)];
    if (wanted.every((source, i) => source === madeFrom[i])) return;
    madeFrom = wanted;
    const { cues, timed, full } = cuesFromTrack(view.work, maxCues);
    view.cues = cues;
    view.timed = timed;
    whole = full;
    paintSoon({ via: 'overlay', deferred: !whole });
  }

  async function setTrack(track: LyricWork | null | undefined): Promise<void> {
    const given = track ?? {};
    const playing = currentCore()?.getState().track;
    const known = playing && sameWork(given, playing) ? playing : given;
    const current = newest.begin();
    if (!sameWork(given, view.work)) {
      view.time = -1;
      whole = false;
      view.active = -1;
      isNew = true;
    }
    // The player's own record may still wait for its texts.
    view.work = withHead(known.srt || known.yuanwen ? known : given);
    view.settled = known.lyricSourcesReady === 1;
    const isShown = whole && view.cues.length > 0;
    showRows(isShown || isAtRest() ? 0 : FIRST_ROWS);
    if (whole) return;
    await untilRest();
    if (current()) showRows(0);
  }

  function setShowPinyin(on: boolean): void {
    view.showPinyin = on;
    if (on) body.style.setProperty('--text-scale', String(textScale()));
    writeText('pinyinMode', String(on));
    repaint({ via: 'click' });
  }

  function setShowTranslation(on: boolean): void {
    view.showTranslation = on;
    writeText('translationMode', String(on));
    repaint({ via: 'click' });
  }

  btnPinyin?.addEventListener('click', () => {
    if (offersPinyin(view)) setShowPinyin(!view.showPinyin);
    else onToast?.('暂无拼音');
  });
  btnTranslation?.addEventListener('click', () => {
    const found = hasField(view.work.yiwen) || view.cues.some(cue => cue.yi);
    onceSheets(checks => checks.reportTranslationTap(view, found));
    if (found) setShowTranslation(!view.showTranslation);
    else onToast?.('暂无译文');
  });
  bindScrolling(view);

  return {
    setTrack,
    updateTime(seconds) {
      view.time = seconds;
      const { timed, cues } = view;
      window.LmrLyricClock?.pulse(timed, cues.length, timed ? rowAt(cues, seconds) : -1, seconds);
      // Lines that are due in this frame find their place when they are painted.
      if (nextPaint) return;
      followTime(true);
      followVoice(view);
    },
    seekLine(delta) {
      const start = stepRow(view, delta);
      if (start !== null) view.time = start;
      return start;
    },
    setViewMode(mode) {
      const short = mode !== 'long';
      body.classList.toggle('is-short-lyrics', short);
      if (short === view.short) return;
      view.short = short;
      for (const line of body.children) line.classList.toggle('short-lyric-line', short);
      requestAnimationFrame(() => centreRow(view, view.active, false));
    },
    setShowPinyin,
    setShowTranslation,
    updateToolbar: () => paintToolbar(view, options),
    hasTimedLyrics: () => view.timed,
    noSrtYinHint: () => view.settled && lacksSentences(view),
    getCues: () => [...view.cues],
  };
}
