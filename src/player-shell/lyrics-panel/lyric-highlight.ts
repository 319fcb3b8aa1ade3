import { probe } from '../../kernel/probe';
import { enrichAround } from './line-painter';
import { centreRow } from './lyric-scroll';
import type { LyricCue } from './lyric-types';
import type { PanelView } from './panel-view';

/** The row that sounds at a time. Where two meet or overlap it is the later one. */
export function rowAt(cues: readonly LyricCue[], time: number): number {
  for (let i = cues.length - 1; i >= 0; i--) {
    if (cues[i]!.start <= time && time <= cues[i]!.end) return i;
  }
  return -1;
}

/** Marks the active row and its translation in the painted lines, and no other. */
export function markActive(view: PanelView): void {
  for (const line of view.body.querySelectorAll('.lyric-line:is(.active, .is-active)')) {
    line.classList.remove('active', 'is-active', 'active-translation');
  }
  view.body.classList.toggle('is-following', view.timed || view.active >= 0);
  if (view.active < 0) return view.onHighlight(-1, null);
  enrichAround(view, view.active);
  const line = view.lines[view.active];
  line?.classList.add('active', 'is-active');
  const next = line?.nextElementSibling;
  if (next?.classList.contains('translation')) next.classList.add('active', 'active-translation');
  view.onHighlight(view.active, line ?? null);
  requestAnimationFrame(() => window.LmrPlayerSheets?.checkLook(view));
}

export function highlight(view: PanelView, index: number, smooth = true): void {
  if (index === view.active) return;
  view.active = index;
  markActive(view);
  centreRow(view, index, smooth);
}

/** Steps through the rows. Answers the second to play from, or null where the rows have no time. */
export function stepRow(view: PanelView, delta: number): number | null {
  const { active, cues } = view;
  if (!cues.length) return null;
  const to = Math.min(cues.length - 1, Math.max(0, Math.max(0, active) + delta));
  highlight(view, to);
  const { start } = cues[to]!;
  probe('lyric-seek.line', {
    reason: to === active ? 'same' : delta > 0 ? 'next' : 'prev',
    key: `${active}>${to}`,
    from: active,
    to,
    n: cues.length,
    t: start,
  });
  return view.timed ? start : null;
}
