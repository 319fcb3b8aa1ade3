import { html, type Markup, paint } from '../../kernel/html';
import { marksKept } from '../../kernel/text/marks-kept';
import { whenIdle } from '../../kernel/when-idle';
import { isClassicShellMode } from './lyric-mode';
import { ensureLyricHost } from './lyric-text-host';
import type { LyricCue } from './lyric-types';
import { offersTranslation, type PanelView } from './panel-view';
import { phrasedPinyin } from './pinyin-markup';
import { setGrid } from './verse-grid';

/** Texts up to this many rows get their pinyin at once, longer ones as it comes into sight. */
const SHORT_TEXT = 24;
const LINE_HEIGHT = 48;
const ROWS_WITHOUT_HEIGHT = 10;
const ROWS_AT_ONCE = 8;
const IDLE_LIMIT_MS = 400;

interface RowWindow {
  from: number;
  to: number;
  size: number;
}

/** The rows around one of them, as many as the box has room for. */
export function visibleWindow({ cues, height }: PanelView, focus: number): RowWindow {
  const size = height ? Math.max(6, Math.round(height / LINE_HEIGHT) + 4) : ROWS_WITHOUT_HEIGHT;
  const to = Math.min(cues.length, Math.max(0, focus - Math.floor(size / 2)) + size);
  return { from: Math.max(0, to - size), to, size };
}

const pinyinMarkup = ({ text, py }: LyricCue) => phrasedPinyin(text, py.split(' '));

function plainMarkup({ text, breakLines }: LyricCue): Markup {
  if (breakLines.length < 2) return marksKept(text);
  return html`<div class="punctuation-line-break-container">${breakLines.map(piece => html`<div>${marksKept(piece)}</div>`)}</div>`;
}

function lineMarkup(cue: LyricCue, index: number, short: string, pinyin: boolean, rich: boolean): Markup {
  const kinds = `lyric-line${short}${cue.meta ? ' is-heading' : ''}${pinyin ? ' pinyin-mode' : ''}`;
  return html`<div class="${kinds}" data-start="${cue.start}" data-end="${cue.end}" data-index="${index}" data-rich="${rich ? 1 : 0}" style="text-align:${cue.align}"><div class="full-lyric-text">${pinyin ? pinyinMarkup(cue) : plainMarkup(cue)}</div></div>`;
}

/** Paints every row anew, all at one stroke. The reader looks at the row `focus`. */
export function paintLines(view: PanelView, focus: number): void {
  const { body, cues } = view;
  const short = view.short ? ' short-lyric-line' : '';
  const translated = view.showTranslation && offersTranslation(view);
  const atOnce = cues.length <= SHORT_TEXT || !isClassicShellMode();
  const { from, to } = visibleWindow(view, focus);

  view.waiting = new Map();
  const lines = cues.map((cue, i) => {
    const hasPinyin = view.showPinyin && cue.py !== '';
    const rich = !hasPinyin || atOnce || (i >= from && i < to);
    if (!rich) view.waiting.set(i, cue);
    const line = lineMarkup(cue, i, short, hasPinyin && rich, rich);
    if (!translated || !cue.yi) return line;
    return html`${line}<div class="lyric-line translation${short}" data-index="${i}" style="text-align:${cue.align}">${cue.yi}</div>`;
  });
  if (view.showPinyin) setGrid(body, cues);
  paint(body, html`${lines}`);
  body.hidden = !cues.length;
  view.lines = Array.from(body.querySelectorAll<HTMLElement>('.lyric-line:not(.translation)'));
}

function enrich({ lines, waiting }: PanelView, row: number): void {
  const cue = waiting.get(row);
  if (!cue) return;
  waiting.delete(row);
  const line = lines[row]!;
  line.dataset['rich'] = '1';
  line.classList.add('pinyin-mode');
  paint(ensureLyricHost(line)!, pinyinMarkup(cue));
}

/** Gives the lines around a row the pinyin that they still wait for. */
export function enrichAround(view: PanelView, index: number): void {
  const { from, to } = visibleWindow(view, index);
  for (let row = from; row < to; row++) enrich(view, row);
}

/** The others follow while the page is idle, those below the row first: scrolling finds them ready. */
export async function enrichRest(view: PanelView, row: number): Promise<void> {
  const { waiting } = view;
  while (waiting.size) {
    await whenIdle(IDLE_LIMIT_MS, IDLE_LIMIT_MS);
    if (view.waiting !== waiting) return;
    const rows = [...waiting.keys()];
    const below = rows.filter(other => other > row);
    for (const next of [...below, ...rows].slice(0, ROWS_AT_ONCE)) enrich(view, next);
  }
}
