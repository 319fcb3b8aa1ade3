/** What the panel tells the probe log about the lyrics that it shows. */
import { flag, probe } from '../../kernel/probe';
import { visibleWindow } from './line-painter';
import { trackYinDuiYiOn, useYinDuiYiLyricLayout } from './lyric-mode';
import { hasField, plainText } from './lyric-text';
import { isPaperLook, lacksSentences, offersTranslation, type PanelView, playerPanel } from './panel-view';
import { parseSrt, textLines } from './srt-parse';

/** Why the lines were painted. */
export interface PaintCause {
  via: 'overlay' | 'click';
  /** More rows follow. */
  deferred?: boolean;
}

/**
 * Finds the start time of each SRT cue, such as "00:01:02,345 -->". The g flag makes match return
 * all of them, so the length of its result is the number of cues.
 */
const TIME_STAMP = /\d{1,2}:\d{2}:\d{2}[,.]\d{3}\s*-->/g;
const SMALL_SCREEN = 768;

/**
 * "a？b？" splits into three pieces, so it counts 2.
 */
const count = (text: string, sign: string) => text.split(sign).length - 1;

/**
 * The fields that the tap report and the paint report share. The question marks are counted in the
 * plain original text, full-width and ASCII apart.
 */
function textFields(view: PanelView) {
  const text = plainText(view.work.yuanwen);
  return {
    timed: flag(view.timed),
    yin: flag(useYinDuiYiLyricLayout(view.work)),
    nCue: view.cues.length,
    hint: flag(lacksSentences(view)),
    qFw: count(text, '？'),
    qAsc: count(text, '?'),
  };
}

export function reportTranslationTap(view: PanelView, found: boolean): void {
  const reason = found ? 'ok' : 'empty';
  probe('lyric.yinduiyi', { via: 'click', reason, status: reason, ...textFields(view) });
}

function reportPaint(view: PanelView, { via, deferred = false }: PaintCause): void {
  const { work, timed, cues } = view;
  const fields = textFields(view);
  // Before any row is active the index may be negative; the window is then taken around row 0.
  const { from, to, size } = visibleWindow(view, Math.max(0, view.active));
  // Timed lyrics without a single cue are the one bad outcome here. A deferred paint is reported
  // as "defer" whatever the outcome, since more rows follow.
  const outcome = timed && !cues.length ? 'timed-empty' : 'ok';
  probe('lyric.yinduiyi', {
    via,
    status: timed ? 'timed' : fields.yin && via === 'click' ? 'yin' : 'plain',
    reason: deferred ? 'defer' : outcome,
    ...fields,
    srtN: work.srt?.trim().length ?? 0,
    parseN: parseSrt(work.srt).length,
    modeId: '',
    trackYin: flag(trackYinDuiYiOn(work)),
    deferred: flag(deferred),
    firstN: deferred ? cues.length : 0,
    skipLitePaint: 0,
    heavyMs: 0,
    riseCompute: 0,
    visFrom: from,
    visTo: to,
    winN: size,
    settled: flag(document.documentElement.classList.contains('lmr-player-sheet-settled')),
  });
}

/** Translations that are on and known have to stand on the page. */
function checkTranslation(view: PanelView, via: string, button: HTMLElement | null | undefined): void {
  const { work, cues, body } = view;
  const offered = offersTranslation(view);
  // Nothing can be missing when translations are off, not offered, or absent from the work.
  if (!view.showTranslation || !offered || !hasField(work.yiwen)) return;
  if (body.querySelector('.lyric-line.translation')) return;
  // Tells the two causes apart: cues that carry a translation which was not painted, or no cue
  // that carries one.
  const bodyN = cues.filter(cue => cue.yi).length;
  probe('lyric.yiwen', {
    via,
    reason: bodyN ? 'yi-miss-paint' : 'yi-empty',
    yiPaintN: 0,
    cueN: cues.length,
    transLen: cues.length,
    bodyN,
    metaN: cues.filter(cue => cue.meta).length,
    hasYiwen: 1,
    hasTrans: 1,
    btnOn: flag(button?.classList.contains('is-on')),
    filterInline: button?.querySelector('img')?.style.filter ?? '',
    showTranslation: 1,
  });
}

/**
 * Only the active row is measured. All others count as in sight, so "vis-drop" means that an
 * active row has no width or no height.
 */
function isInSight(line: HTMLElement): boolean {
  if (!line.classList.contains('active')) return true;
  const { width, height } = line.getBoundingClientRect();
  return width > 0 && height > 0;
}

/** On paper every row of the work has to be there. */
function checkRows(view: PanelView): void {
  // Compares the counts along the way from source text to cues to painted rows to rows in sight,
  // and reports on each paint on paper, with "ok" when nothing is lost.
  const { work, timed, cues, lines } = view;
  const panel = playerPanel(view);
  if (!isPaperLook(panel)) return;
  const mode = panel?.classList.contains('is-bg-color') ? 'color' : 'image';
  const timeN = work.srt?.match(TIME_STAMP)?.length ?? 0;
  const visN = lines.filter(isInSight).length;
  // Stays 0 for timed lyrics, which switches "fallback-drop" off for them.
  const yuanN = timed ? 0 : textLines(plainText(work.yuanwen)).length;
  const trackId = String(work.id ?? '');
  // The order decides: the first fault found is the one reported. Untimed text needs at least one
  // cue more than it has lines, so ten lines with ten cues give "fallback-drop".
  const faults: [found: boolean, name: string][] = [
    [timed && timeN > cues.length, 'parse-drop'],
    [lines.length < cues.length, 'render-drop'],
    [visN < lines.length, 'vis-drop'],
    [yuanN > 0 && cues.length < yuanN + 1, 'fallback-drop'],
  ];
  const reason = faults.find(([found]) => found)?.[1] ?? 'ok';
  probe('shell-lyrics.set', {
    reason,
    key: `${mode}:${trackId}:${reason}`,
    mode,
    timed: flag(timed),
    timeN,
    cueN: cues.length,
    nodeN: lines.length,
    visN,
    nativeCover: flag(document.body.classList.contains('lmr-full-player-open')),
    metaN: cues.filter(cue => cue.meta).length,
    yuanN,
    trackId,
  });
}

/**
 * Looks at the page as it stands, so it has to run after the rows are painted and view.lines is
 * filled.
 */
export function checkPaint(view: PanelView, cause: PaintCause, button?: HTMLElement | null): void {
  checkRows(view);
  checkTranslation(view, cause.via, button);
  reportPaint(view, cause);
}

/** What the style sheet promises of the current line on coloured paper; the first difference, or ''. */
function lineFault(line: Element, translation: Element | null): string {
  const bold = (weight: string) => weight === '700' || weight === 'bold';
  const sizeOf = (style: CSSStyleDeclaration) => Math.round(Number.parseFloat(style.fontSize));
  const style = getComputedStyle(line);
  // Sizes are compared in whole pixels, so 21.6 passes as 22.
  if (sizeOf(style) !== 22) return 'font-size';
  if (!bold(style.fontWeight)) return 'font-weight';
  if (style.color !== 'rgb(0, 0, 0)') return 'color';

  const top = line.querySelector('.py-top');
  const topStyle = top && getComputedStyle(top);
  // A line without pinyin has no .py-top, and its two checks are skipped.
  if (topStyle && sizeOf(topStyle) !== 13) return 'py-size';
  if (topStyle && topStyle.fontWeight !== '400') return 'py-weight';

  const told = translation && getComputedStyle(translation);
  if (told && sizeOf(told) !== 16) return 'yiwen-size';
  // The translation of the current line may be heavier than 400; others may not.
  if (told && told.fontWeight !== '400' && !translation.classList.contains('active')) return 'yiwen-weight';

  // The font size is known to round to 22 here, so this gives the line height as a multiple of it.
  // At a width of 390 the wanted value is 1.8: 39.6px passes, while 55px gives 2.5 and is
  // reported. A line height of "normal" gives NaN, which is never greater than 0.2, so it passes.
  const height = Number.parseFloat(style.lineHeight) / 22;
  const wanted = innerWidth <= SMALL_SCREEN ? 1.8 : 2.5;
  const off = line.classList.contains('pinyin-mode') && Math.abs(height - wanted) > 0.2;
  return off ? 'py-line-height' : '';
}

async function checkActiveLine(panel: HTMLElement): Promise<void> {
  if (!panel.classList.contains('is-bg-color')) return;
  const line = panel.querySelector('.full-lyrics-body .lyric-line.active:not(.translation)');
  // A cancelled animation rejects its promise; allSettled waits on regardless, where all would
  // throw.
  if (!line) return;
  // Its colour takes a moment to change.
  await Promise.allSettled(line.getAnimations().map(({ finished }) => finished));
  // During the wait the song may have moved on, the rows may have been painted anew or the paper
  // changed. The line is then no longer judged.
  const stands =
    line.isConnected && line.classList.contains('active') && panel.classList.contains('is-bg-color');
  const reason = stands && lineFault(line, panel.querySelector('.lyric-line.translation'));
  if (!reason) return;
  const { fontSize, fontWeight } = getComputedStyle(line);
  const top = line.querySelector('.py-top');
  probe('color-mode.lyrics', {
    reason,
    key: reason,
    fs: Math.round(Number.parseFloat(fontSize)),
    fw: fontWeight,
    pyFw: top ? getComputedStyle(top).fontWeight : '',
  });
}

/** The long view leaves room to read the last line well above the keys, and none to waste above. */
function checkLongView(panel: HTMLElement, body: HTMLElement): void {
  if (!panel.classList.contains('is-long-lyrics')) return;
  // Computed paddings come in pixels; what cannot be read as a number counts as 0.
  const { paddingTop, paddingBottom } = getComputedStyle(body);
  const padT = Number.parseFloat(paddingTop) || 0;
  const padB = Number.parseFloat(paddingBottom) || 0;
  // On a screen 800 high, more than 80 above is too much and less than 120 below too little. When
  // both are wrong, only the top is reported.
  const reason =
    padT > innerHeight * 0.1 ? 'long-top-padded' : padB < innerHeight * 0.15 ? 'long-no-20vh' : '';
  if (!reason) return;
  const mode = panel.classList.contains('is-bg-image') ? 'image' : 'color';
  probe('shell-lyrics.long-top', {
    reason,
    key: reason,
    padT: Math.round(padT),
    padB: Math.round(padB),
    mode,
  });
}

/**
 * Styles are only worth measuring while the panel is shown on paper in the open player. The check
 * of the current line finishes later by itself, and the caller does not wait for it.
 */
export function checkLook(view: PanelView): void {
  const panel = playerPanel(view);
  if (!panel || panel.hidden || !isPaperLook(panel)) return;
  if (!document.body.classList.contains('lmr-full-player-open')) return;
  void checkActiveLine(panel);
  checkLongView(panel, view.body);
}
