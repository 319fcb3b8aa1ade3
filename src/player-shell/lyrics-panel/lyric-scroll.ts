import { clamp } from '../../kernel/clamp';
import { enrichAround } from './line-painter';
import type { PanelView } from './panel-view';

const GLIDE_MS = 380;
/** A far jump shows only the end of its way: this many heights of the box. */
const LONGEST_WAY = 1.2;
/** While the text is scrolled, pinyin is ready for this many rows above the first one in sight. */
const ROWS_ABOVE = 4;

const ease = (share: number) => (share < 0.5 ? 4 * share ** 3 : 1 - (2 - 2 * share) ** 3 / 2);

export const moveTo = ({ scroller }: PanelView, top: number) =>
  window.LmrStateWrite!.scrollTop(scroller, top);

/** Where the box stands when the row, with its translation, is in its middle; null without a place. */
function restingPlace({ lines, scroller }: PanelView, index: number): number | null {
  const line = lines[index];
  const box = scroller.getBoundingClientRect();
  if (!line || !box.height) return null;
  const next = line.nextElementSibling;
  const last = next?.classList.contains('translation') ? next : line;
  const middle = (line.getBoundingClientRect().top + last.getBoundingClientRect().bottom) / 2;
  const end = Math.max(0, scroller.scrollHeight - scroller.clientHeight);
  return clamp(scroller.scrollTop + middle - box.top - box.height / 2, 0, end);
}

function stopGlide(view: PanelView): void {
  cancelAnimationFrame(view.glide);
  view.glide = 0;
}

/** Lines around the row may still grow, so each frame looks anew where the row is. */
function glide(view: PanelView, index: number, way: number): void {
  let started = 0;
  const step = (now: number) => {
    started ||= now;
    const share = Math.min(1, (now - started) / GLIDE_MS);
    const place = restingPlace(view, index);
    view.glide = share < 1 && place !== null ? requestAnimationFrame(step) : 0;
    if (place !== null) moveTo(view, place - way * (1 - ease(share)));
  };
  view.glide = requestAnimationFrame(step);
}

/** Brings a row into the middle of the box. A finger that holds the text keeps it. */
export function centreRow(view: PanelView, index: number, smooth: boolean): void {
  const place = restingPlace(view, index);
  if (place === null || view.held) return;
  stopGlide(view);
  const longest = view.scroller.clientHeight * LONGEST_WAY;
  const way = clamp(place - view.scroller.scrollTop, -longest, longest);
  const calm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (smooth && !calm && Math.abs(way) >= 1) glide(view, index, way);
  else moveTo(view, place);
}

const edgeOf = (element: Element | undefined, edge: 'top' | 'bottom') =>
  element?.getBoundingClientRect()[edge] ?? 0;

/** The first row in sight. */
function topRow({ lines, scroller }: PanelView): number {
  const edge = edgeOf(scroller, 'top');
  let from = 0;
  let to = Math.max(0, lines.length - 1);
  while (from < to) {
    const middle = (from + to) >> 1;
    if (edgeOf(lines[middle], 'bottom') > edge) to = middle;
    else from = middle + 1;
  }
  return from;
}

/** Repaints the rows; the one that the reader looks at stays where it is. */
export function keepPlace(view: PanelView, repaint: (focus: number) => void): void {
  const row = view.active < 0 ? topRow(view) : view.active;
  const before = view.lines[row]?.getBoundingClientRect().top;
  repaint(row);
  if (view.active >= 0) centreRow(view, row, false);
  else if (before !== undefined)
    moveTo(view, view.scroller.scrollTop + edgeOf(view.lines[row], 'top') - before);
}

export function bindScrolling(view: PanelView): void {
  const { scroller } = view;
  const passive = { passive: true };
  const hold = ({ target }: Event) => {
    view.held = true;
    stopGlide(view);
    // The end of a touch goes to the node that it began on, which a repaint may have taken off the page.
    const ends = ['touchend', 'touchcancel'];
    const letGo = () => {
      view.held = false;
      for (const end of ends) target!.removeEventListener(end, letGo);
    };
    for (const end of ends) target!.addEventListener(end, letGo, passive);
  };
  scroller.addEventListener('touchstart', hold, passive);
  const enrichInSight = () => {
    if (view.unfinished) enrichAround(view, topRow(view) + ROWS_ABOVE);
  };
  scroller.addEventListener('scroll', enrichInSight, passive);
  // The box gets its height when the player opens, and another one when the phone is turned.
  new ResizeObserver(() => {
    view.height = scroller.clientHeight;
    centreRow(view, view.active, false);
    enrichInSight();
  }).observe(scroller);
}
