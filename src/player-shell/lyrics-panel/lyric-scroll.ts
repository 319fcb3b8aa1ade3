import { clamp } from '../../kernel/clamp';
import { enrichAround } from './line-painter';
import type { PanelView } from './panel-view';

const GLIDE_MS = 380;
const GLIDE = { duration: GLIDE_MS, easing: 'ease-in-out' };
/** A far jump shows only the end of its way: this many heights of the box. */
const LONGEST_WAY = 1.2;
/** While the text is scrolled, pinyin is ready for this many rows above the first one in sight. */
const ROWS_ABOVE = 4;

/** How far letters may shrink, and by how much at a time, in percent. */
const LEAST_FIT = 45;
const FIT_STEP = 5;

/** How much of the box its edge fades. */
const fadeOf = (height: number) => Math.min(40, height * 0.09);
const roomIn = (height: number) => height - 2 * fadeOf(height);
const ease = (share: number) => (share < 0.5 ? 4 * share ** 3 : 1 - (2 - 2 * share) ** 3 / 2);

const isCalm = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

export const moveTo = ({ scroller }: PanelView, top: number) =>
  window.LmrStateWrite!.scrollTop(scroller, top);

/** The row's last box: its translation, if that is shown. */
function endOf(line: HTMLElement): HTMLElement {
  const next = line.nextElementSibling as HTMLElement | null;
  return next?.matches('.translation') && next.offsetHeight ? next : line;
}

/** Also right on a page that is drawn turned, unlike the boxes on the screen. */
function heightOf(line: HTMLElement): number {
  const last = endOf(line);
  return last.offsetTop + last.offsetHeight - line.offsetTop;
}

/** How far down the page an element stands, also while that is turned or moves. */
function pageTop(element: HTMLElement): number {
  let top = 0;
  for (let at: Element | null = element; at instanceof HTMLElement; at = at.offsetParent) top += at.offsetTop;
  return top;
}

/** The sign that sounds, where signs move on their own. Every one takes about as long as any other. */
function soundingSign({ active, cues, lines, time }: PanelView): HTMLElement | undefined {
  const signs = lines[active]?.querySelectorAll<HTMLElement>('.divine-char');
  if (!signs?.length) return;
  const { start, end } = cues[active]!;
  const at = Math.floor(((time - start) / (end - start)) * signs.length);
  return signs[clamp(at, 0, signs.length - 1)]!;
}

/** Where the box stands when the phrase that sounds is in its middle. */
function voicePlace(view: PanelView): number | null {
  const sign = soundingSign(view);
  if (!sign) return null;
  const { body, scroller } = view;
  const phrase = sign.closest<HTMLElement>('.divine-phrase');
  const { clientHeight } = scroller;
  const shown = phrase && phrase.offsetHeight <= roomIn(clientHeight) ? phrase : sign;
  const middle = pageTop(shown) - pageTop(scroller) + shown.offsetHeight / 2;
  // While the text glides, the box believes it to be longer.
  const last = pageTop(body) - pageTop(scroller) + body.offsetHeight - clientHeight;
  return Math.round(clamp(middle - clientHeight / 2, 0, Math.max(0, last)));
}

/** Signs appear one by one. Where the voice is ahead of them, as after a seek, nothing would be in sight for seconds. */
function hastenSigns(view: PanelView): void {
  const sign = view.overlong ? soundingSign(view) : undefined;
  const appearing = sign?.getAnimations()[0];
  if (!appearing) return;
  const wait = Number(appearing.effect!.getTiming().delay) - Number(appearing.currentTime);
  if (wait <= 0) return;
  for (const step of view.lines[view.active]!.getAnimations({ subtree: true })) {
    step.currentTime = Number(step.currentTime) + wait;
  }
}

/**
 * Where the box stands when the row is in its middle, or with its first words below the upper edge
 * when it is too high for that; null without a place.
 */
function restingPlace(view: PanelView, index: number): number | null {
  const voice = view.overlong ? voicePlace(view) : null;
  if (voice !== null) return voice;
  const { lines, scroller } = view;
  const line = lines[index];
  const box = scroller.getBoundingClientRect();
  if (!line || !box.height) return null;
  const { top } = line.getBoundingClientRect();
  const { bottom } = endOf(line).getBoundingClientRect();
  const end = Math.max(0, scroller.scrollHeight - scroller.clientHeight);
  const aim = Math.min((top + bottom - box.height) / 2, top - fadeOf(box.height));
  return clamp(scroller.scrollTop + aim - box.top, 0, end);
}

/** The immersive looks show the row that sounds, and no other. */
const standsAlone = ({ active, body }: PanelView) =>
  active >= 0 && body.matches('.is-bg-divine .is-following');

/** The letters of a row that stands alone shrink until all of it can be read. */
function fitRow(view: PanelView): void {
  const { active, body, lines, scroller } = view;
  const line = lines[active];
  const room = roomIn(scroller.clientHeight);
  view.overlong = false;
  if (!line || room <= 0 || !standsAlone(view)) return;
  body.style.removeProperty('--fit');
  for (let fit = 100 - FIT_STEP; fit >= LEAST_FIT; fit -= FIT_STEP) {
    if (heightOf(line) <= room) return;
    body.style.setProperty('--fit', String(fit / 100));
  }
  view.overlong = heightOf(line) > room;
}

function stopGlide(view: PanelView): void {
  cancelAnimationFrame(view.glide);
  view.glide = 0;
}

/** Those that `followVoice` has begun. */
function endSteps({ body }: PanelView): void {
  for (const step of body.getAnimations()) step.cancel();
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
  endSteps(view);
  fitRow(view);
  hastenSigns(view);
  const place = restingPlace(view, index);
  if (place === null || view.held) return;
  view.moved = false;
  stopGlide(view);
  const longest = view.scroller.clientHeight * LONGEST_WAY;
  const way = clamp(place - view.scroller.scrollTop, -longest, longest);
  if (smooth && !isCalm() && Math.abs(way) >= 1) glide(view, index, way);
  else moveTo(view, place);
}

/** A row that is too high for the box moves on with the voice, unless the reader looks elsewhere in it. */
export function followVoice(view: PanelView): void {
  const { body, held, moved, overlong, scroller } = view;
  if (!overlong) return;
  hastenSigns(view);
  if (held || moved || view.glide) return;
  const place = voicePlace(view);
  if (place === null) return;
  const way = place - scroller.scrollTop;
  if (Math.abs(way) < 1) return;
  // One step of the box; the text then glides there from where it is seen now, without any further layout.
  const { f: offset } = new DOMMatrixReadOnly(getComputedStyle(body).transform);
  endSteps(view);
  moveTo(view, place);
  if (isCalm()) return;
  body.animate([{ transform: `translateY(${way + offset}px)` }, { transform: 'none' }], GLIDE);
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
  for (const move of ['touchmove', 'wheel']) {
    scroller.addEventListener(move, () => void (view.moved = true), passive);
  }
  const enrichInSight = () => {
    if (view.waiting.size) enrichAround(view, topRow(view) + ROWS_ABOVE);
  };
  scroller.addEventListener('scroll', enrichInSight, passive);
  // The box gets its height when the player opens, and another one when the phone is turned.
  new ResizeObserver(() => {
    view.height = scroller.clientHeight;
    centreRow(view, view.active, false);
    enrichInSight();
  }).observe(scroller);
  // A row that stands alone is set anew when its characters begin to move.
  new ResizeObserver(() => {
    if (standsAlone(view)) requestAnimationFrame(() => centreRow(view, view.active, false));
  }).observe(view.body);
}
