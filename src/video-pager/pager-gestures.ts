/** What fingers, the mouse and the keys do on the pager. */
import { clamp } from '../kernel/clamp';
import { flag, probe } from '../kernel/probe';
import { part } from './pager-layer';
import type { Direction, Pager } from './pager-state';

const SWIPE = { vertical: 48, horizontal: 36, seconds: 8 };
/** The column of buttons lies beyond this share of the width. */
const ACTIONS_FROM = 0.82;
const TAP = { doubleMs: 320, toggleMs: 300, clickMs: 500 };
const WHEEL = { px: 90, restMs: 450 };
const CONTROLS =
  '.lmr-vp-bar, .lmr-vp-close, .lmr-vp-rotate, .lmr-vp-actions, .lmr-vp-share-sheet, .full-comment-overlay, .lmr-vp-play';

/** By the event's path, since a control may have redrawn what was tapped. */
const isOnControl = (event: Event) =>
  event.composedPath().some(node => node instanceof Element && node.matches(CONTROLS));

/**
 * The longer direction decides, and it must pass its limit: (40, -60) is "up", (40, 30) is
 * "right". An exact diagonal such as (60, 60) counts as a tap, and so does 48 px straight down.
 */
export function swipeOf(dx: number, dy: number): 'up' | 'down' | 'left' | 'right' | 'tap' {
  const [across, along] = [Math.abs(dx), Math.abs(dy)];
  if (along > SWIPE.vertical && along > across) return dy < 0 ? 'up' : 'down';
  if (across > SWIPE.horizontal && across > along) return dx < 0 ? 'left' : 'right';
  return 'tap';
}

function bindTouches({ state, layer: { root }, share, nav, playback, meta }: Pager): void {
  // Undefined while no gesture is under way, which makes touchmove and touchend do nothing.
  let start: Touch | undefined;
  let lastTap = 0;
  let lastTouchEnd = 0;
  let toggle = 0;

  function tap(x: number, y: number): void {
    const now = Date.now();
    // Noted even for a tap that is ignored below, or the click that follows it would toggle
    // playback after all.
    lastTouchEnd = now;
    // Meant for the card that opened the pager, or for the video before.
    if (state.phase === 'loading' || state.phase === 'moving') return;
    const isDouble = now - lastTap < TAP.doubleMs;
    // After a double tap the count starts over, so a third quick tap is a first one again.
    lastTap = isDouble ? 0 : now;
    // A second tap 200 ms after the first cancels the toggle that the first had planned, so liking
    // doesn't pause the video.
    clearTimeout(toggle);
    if (isDouble) meta.likeOnce(x, y);
    else toggle = window.setTimeout(playback.togglePlay, TAP.toggleMs);
  }

  root.addEventListener(
    'touchstart',
    event => {
      // With a sheet open, the touch is left to the click listener, which dismisses the sheet.
      start = isOnControl(event) || share.sheetKind() ? undefined : event.touches[0];
    },
    { passive: true },
  );
  // A swipe that the browser takes for a fling makes it swallow the next tap.
  root.addEventListener('touchmove', event => start && event.cancelable && event.preventDefault(), {
    passive: false,
  });
  root.addEventListener('touchend', ({ changedTouches }) => {
    const [from, to] = [start, changedTouches[0]];
    start = undefined;
    // Judged by where the finger leaves: on a root 400 px wide, anything beyond 328 px is ignored.
    if (!from || !to || to.clientX > root.clientWidth * ACTIONS_FROM) return;
    const swipe = swipeOf(to.clientX - from.clientX, to.clientY - from.clientY);
    if (swipe === 'tap') tap(to.clientX, to.clientY);
    else if (swipe === 'up' || swipe === 'down') nav.move(swipe === 'up' ? 1 : -1);
    else playback.surface().seekBy(swipe === 'left' ? SWIPE.seconds : -SWIPE.seconds);
  });
  root.addEventListener('click', event => {
    if (isOnControl(event)) return;
    if (share.sheetKind()) share.dismissSheets();
    // A tap was dealt with as a touch already.
    else if (Date.now() - lastTouchEnd >= TAP.clickMs) playback.togglePlay();
  });
}

function bindWheel({ state, layer: { root }, share, nav }: Pager): void {
  let gathered = 0;
  let movedAt = 0;
  const turn = (event: WheelEvent) => {
    // The comments scroll by themselves.
    if (share.sheetKind() === 'cmt') return;
    // Possible only because the listener is registered as not passive.
    event.preventDefault();
    // What is turned during the rest isn't gathered, so the tail of one long turn doesn't skip a
    // second video.
    if (share.sheetKind() || state.phase === 'moving' || Date.now() - movedAt < WHEEL.restMs) return;
    // Small turns add up and opposite ones cancel out: three of 40 px make 120 and move on by one
    // video. What exceeds the limit is dropped.
    gathered += event.deltaY;
    if (Math.abs(gathered) < WHEEL.px) return;
    probe('video.wheel', { reason: gathered > 0 ? 'next' : 'prev', key: 'wh' });
    nav.move(Math.sign(gathered) as Direction);
    gathered = 0;
    movedAt = Date.now();
  };
  root.addEventListener('wheel', turn, { passive: false });
}

function bindBar({ playback }: Pager): void {
  const bar = part('bar');
  const seek = ({ clientX }: PointerEvent) => {
    const { left, width } = bar.getBoundingClientRect();
    // With the bar at 20 and 300 px wide, a pointer at 170 gives 0.5. A bar without width would
    // otherwise divide by zero, and a drag past either end stays within 0 and 1.
    playback.surface().seekRatio(clamp((clientX - left) / (width || 1), 0, 1));
  };
  bar.addEventListener('pointerdown', event => {
    event.preventDefault();
    // The bar goes on getting the moves of a finger that has slipped off it. The capture also
    // serves as the sign of a drag for pointermove, and the browser releases it when the pointer
    // is lifted.
    bar.setPointerCapture(event.pointerId);
    seek(event);
  });
  bar.addEventListener('pointermove', event => bar.hasPointerCapture(event.pointerId) && seek(event));
}

function bindKeys({ layer: { root }, share, nav, playback }: Pager): void {
  const keys: Record<string, () => void> = {
    ArrowDown: () => nav.move(1),
    ArrowUp: () => nav.move(-1),
    ArrowRight: () => playback.surface().seekBy(SWIPE.seconds),
    ArrowLeft: () => playback.surface().seekBy(-SWIPE.seconds),
  };
  root.addEventListener('keydown', ({ key, target }) => {
    if (share.sheetKind()) return;
    // Only with the focus on the pager itself, since the space bar presses a focused button.
    if (key === ' ' && target === root) playback.togglePlay();
    else keys[key]?.();
  });
}

/**
 * To be called once for a pager: the listeners are never removed, and a second set would act twice
 * on each gesture.
 */
export function bindGestures(pager: Pager): void {
  const { state, nav, playback } = pager;
  for (const bind of [bindTouches, bindWheel, bindBar, bindKeys]) bind(pager);
  part('play').addEventListener('click', playback.togglePlay);
  part('rotate').addEventListener('click', () => void playback.turnToLandscape());
  part('close').addEventListener('click', () => {
    // Told before closing, because leaving the pager sets state.land to false.
    probe('video.land.back', {
      reason: state.land ? 'land' : 'port',
      key: 'back',
      land: flag(state.land),
      pe: 'click',
    });
    nav.close();
  });
}
