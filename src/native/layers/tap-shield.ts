/**
 * A tap means what lay there when it was decided on. The second half of a double tap must not press what the
 * first has brought under the finger, nor a single one the row that has just taken the place of another.
 */
import { html, toElement } from '../../kernel/html';
import { painted } from '../../kernel/painted';

/** Nobody has seen what is new sooner and tapped it. */
export const REST_MS = 350;
/** Who leaves several pages taps as fast as this, and a double tap is faster. */
const NEXT_BACK_MS = 250;
/** Both halves of a double tap lie within it. */
const SPOT_PX = 32;
/** Where neighbours of what is tapped are looked for. None is smaller than the steps. */
const AROUND_PX = [-SPOT_PX, -SPOT_PX / 2, 0, SPOT_PX / 2, SPOT_PX];
/** After that, a layer has come by something else than the last tap or Back. */
export const ANSWER_MS = 1000;

const KEYS = `a, button, input, select, textarea, label, [contenteditable], [role="button"], [role="tab"],
  [role="option"], [role="switch"]`;
/** A row may hear the taps on its whole face. */
const CONTROLS = `${KEYS}, li, [data-id]`;

/** Something that can be tapped. */
interface Met {
  control: Element;
  row?: string;
  name: string;
}

/** And where it lay. */
interface Place extends Met {
  box: DOMRect;
}

interface Tap {
  x: number;
  y: number;
  at: number;
  met: Met;
  /** The keys there, and close by. */
  lay: Place[];
  rest: Rest;
}

/** Rows that have just moved. */
interface Move {
  host: Element;
  lay: Place[];
  rest: Rest;
}

/** Counts what is still to be painted. */
interface Rest {
  pending: number;
  until: number;
}

declare global {
  interface Window {
    LmrTaps?: {
      /** Called before rows leave, come or change places. A tap that is on its way to one presses no other. */
      rowsMove(list: Element): void;
      /** What the last tap has begun still moves until then. */
      lasts(end: Promise<unknown>): void;
      /** The phone's own screen was tapped, of which the page hears no touch. */
      onPhone(): void;
    };
  }
}

/** A finger that is only down may still be on its way to a swipe. */
let lastTouch = { x: 0, y: 0, at: -Infinity, isThrough: true };
/** The browser has taken the finger over, to scroll. */
let isDragged = false;
let around: Place[] = [];
let last: Tap | undefined;
let move: Move | undefined;
let shield: HTMLElement | undefined;
/** It lies over all, for what has come unasked. */
let isWhole = false;
let timer = 0;

function controlAt(target: Element): Element {
  const found = target.closest(CONTROLS) ?? target;
  return (found instanceof HTMLLabelElement && found.control) || found;
}

function metOf(control: Element): Met {
  const row = control.closest<HTMLElement>('[data-id], li, tr');
  const { id } = row?.dataset ?? {};
  // What is no control may be the whole page.
  const words = control.matches(CONTROLS)
    ? (control.getAttribute('aria-label') ?? control.textContent)
    : control.className;
  const data = control instanceof HTMLElement ? Object.values(control.dataset) : [];
  const name = [
    control.closest('[id]')?.id,
    id ?? row?.textContent,
    control.localName,
    words,
    ...data,
  ].join();
  return { control, row: id, name };
}

const placeOf = (control: Element): Place => ({ ...metOf(control), box: control.getBoundingClientRect() });

/** Also one that was built anew, and not one that now stands for another row. */
const isSame = (a: Met, b: Met) => a.row === b.row && (a.control === b.control || a.name === b.name);

const isBack = ({ control }: Met) => control.getAttribute('aria-label') === '返回';

const covers = ({ box }: Place, x: number, y: number) =>
  x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;

const overlap = (a: DOMRect, b: DOMRect) =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;

function elementAt(x: number, y: number): Element {
  const top = document.elementFromPoint(x, y);
  const found = top === shield ? document.elementsFromPoint(x, y)[1] : top;
  return found ?? document.documentElement;
}

function placesAround(x: number, y: number): Place[] {
  const hits = AROUND_PX.flatMap(dx => AROUND_PX.map(dy => controlAt(elementAt(x + dx, y + dy))));
  return [...new Set(hits)].filter(control => control.matches(KEYS)).map(placeOf);
}

/** The tap was meant for something that lies there no longer. */
function isStray({ clientX: x, clientY: y }: MouseEvent, at: number, met: Met): boolean {
  const lay = (places: Place[]) => places.filter(place => covers(place, x, y));
  const isOld = (places: Met[]) => places.some(place => isSame(place, met));
  if (last && isResting(last.rest, at) && Math.hypot(x - last.x, y - last.y) <= SPOT_PX) {
    const isNextBack = isBack(met) && isBack(last.met) && at - last.at >= NEXT_BACK_MS;
    if (!isNextBack && !isOld([last.met, ...lay(last.lay)])) return true;
  }
  if (!move || !isResting(move.rest, at) || !move.host.contains(met.control)) return false;
  const before = lay(move.lay);
  return before.length > 0 && !isOld(before);
}

const isResting = ({ pending, until }: Rest, at: number) => pending > 0 || at < until;

async function prolong(rest: Rest, end?: Promise<unknown>): Promise<void> {
  rest.pending++;
  await end;
  await painted();
  rest.pending--;
  rest.until = performance.now() + REST_MS;
}

function newRest(): Rest {
  const rest = { pending: 0, until: 0 };
  void prolong(rest);
  return rest;
}

function onPress({ clientX: x, clientY: y, timeStamp: at }: PointerEvent): void {
  lastTouch = { x, y, at, isThrough: false };
  isDragged = false;
  around = placesAround(x, y);
}

/** Whoever scrolls looks at what comes, and nothing there lies where it lay before. */
function onScroll({ target }: Event): void {
  if (!isDragged) return;
  last = undefined;
  if (!move) return;
  // Words also scroll by themselves, and what lies beside them stays.
  const seen = (target instanceof Element ? target : document.documentElement).getBoundingClientRect();
  move.lay = move.lay.filter(({ box }) => !overlap(box, seen));
}

/** The click's own target counts, for a form may have folded since the finger came down. */
function onMouse(event: MouseEvent): void {
  const { type, detail, target, clientX: x, clientY: y, timeStamp } = event;
  const isThrough = type === 'click';
  // A click without a count is a key's, a script's or a screen reader's, and has no place.
  if (isThrough && !detail) return;
  // What a tap means was settled before the finger came down.
  const at = lastTouch.isThrough ? timeStamp : lastTouch.at;
  if (isThrough) lastTouch = { x, y, at: timeStamp, isThrough };
  const isShielded = target === shield;
  if (isShielded) {
    // It is no tap beside a menu or a field, which would close the one, and the keyboard of the other.
    event.stopImmediatePropagation();
    event.preventDefault();
    // Who taps on and on has not looked up yet.
    if (isWhole) return void (isThrough && timer && liftIn(REST_MS));
  }
  const met = metOf(controlAt(isShielded ? elementAt(x, y) : (target as Element)));
  if (isStray(event, at, met)) {
    event.preventDefault();
    event.stopImmediatePropagation();
    // Who taps on and on has not looked up yet.
    if (isThrough && last) last.rest.until = Math.max(last.rest.until, at + NEXT_BACK_MS);
    return;
  }
  if (!isThrough) return;
  last = { x, y, at, met, lay: around, rest: newRest() };
  if (isShielded && met.control instanceof HTMLElement) met.control.click();
}

let onPhoneAt = -Infinity;
export const tappedAt = () => Math.max(lastTouch.at, onPhoneAt);

export function watchTaps(): void {
  window.LmrTaps = {
    rowsMove,
    lasts: end => void (last && prolong(last.rest, end)),
    onPhone() {
      onPhoneAt = performance.now();
    },
  };
  const early = { capture: true };
  const passive = { ...early, passive: true };
  window.addEventListener('pointerdown', onPress, passive);
  window.addEventListener('pointercancel', () => (isDragged = true), passive);
  window.addEventListener('scroll', onScroll, passive);
  for (const type of ['mousedown', 'click'] as const) window.addEventListener(type, onMouse, early);
}

function rowsMove(list: Element): void {
  const host = list.closest('[data-layer]') ?? list;
  // Who taps now has seen what lay there before the first of several changes.
  if (move?.host === host && isResting(move.rest, performance.now())) return void prolong(move.rest);
  const isInView = ({ top, bottom, width }: DOMRect) => width > 0 && bottom > 0 && top < innerHeight;
  // Whoever measures a row that the browser has left out makes it lay that row out.
  const isLaidOut = (key: Element) => key.checkVisibility?.({ contentVisibilityAuto: true }) !== false;
  const inView = [...host.querySelectorAll(KEYS)].filter(
    key => isLaidOut(key) && isInView(key.getBoundingClientRect()),
  );
  move = { host, lay: inView.map(placeOf), rest: newRest() };
}

function build(): HTMLElement {
  // Over the phone's own video the page hides whatever it doesn't know.
  const present = 'visibility: visible; pointer-events: auto';
  return toElement(html`
    <div aria-hidden="true" style="position: fixed; inset: 0; z-index: var(--lmr-z-shield); ${present}"></div>`);
}

/** Not at all with 0. */
function liftIn(ms: number): void {
  clearTimeout(timer);
  timer = ms && window.setTimeout(() => shield!.remove(), ms);
}

/**
 * A layer has come, or gone. Some screens hear touches, so an element keeps them off where the last one was.
 * What comes unasked may come under a finger on its way to anything, so it is shielded as a whole.
 */
export async function shieldFromTaps(unasked: boolean): Promise<void> {
  const { x, y, at } = lastTouch;
  isWhole = unasked || performance.now() - at >= ANSWER_MS;
  shield ??= build();
  shield.style.clipPath = isWhole ? 'none' : `circle(${SPOT_PX}px at ${x}px ${y}px)`;
  document.body.append(shield);
  liftIn(0);
  if (last && !isWhole) void prolong(last.rest);
  // A tap may wait while a slow phone draws the layer.
  await painted();
  liftIn(REST_MS);
}

/** A layer has closed. What has gone by itself, or by a key, keeps no tap from what lies below. */
export function shieldWhatIsBelow(): void {
  if (lastTouch.isThrough && performance.now() - lastTouch.at < REST_MS) void shieldFromTaps(false);
}
