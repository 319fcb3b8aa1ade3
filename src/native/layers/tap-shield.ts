/**
 * The second half of a double tap was meant for what has opened or closed the layer. It must not press
 * what the user finds there now. A tap elsewhere is meant for what it hits, and counts at once.
 */
import { html, toElement } from '../../kernel/html';
import { painted } from '../../kernel/painted';

/** By then the slowest sheet has come to rest, too. */
const DOUBLE_TAP_MS = 450;
/** Both halves of a double tap lie within it. */
const SPOT_PX = 64;
/** After that, the layer has come by something else than the last tap. */
const ANSWER_MS = 1000;

/** A finger that is only down may still be on its way to a swipe. */
let lastTap = { x: 0, y: 0, at: -Infinity, isThrough: false };
let shield: HTMLElement | undefined;
let timer = 0;

export function watchTaps(): void {
  const note = ({ type, detail, clientX: x, clientY: y }: MouseEvent) => {
    const isThrough = type === 'click';
    // A click without a count is a key's or a script's, and has no place.
    if (!isThrough || detail) lastTap = { x, y, at: performance.now(), isThrough };
  };
  for (const type of ['pointerdown', 'click'] as const) {
    window.addEventListener(type, note, { capture: true, passive: true });
  }
}

function build(): HTMLElement {
  const size = `min-width: ${SPOT_PX}px; min-height: ${SPOT_PX}px`;
  // Over the phone's own video the page hides whatever it doesn't know.
  const present = 'visibility: visible; pointer-events: auto';
  const element = toElement(html`
    <div aria-hidden="true" style="position: fixed; z-index: var(--lmr-z-shield); ${size}; ${present}"></div>`);
  // A tap beside a field would close the keyboard.
  element.addEventListener('mousedown', event => event.preventDefault());
  return element;
}

/** What comes unasked may come under a finger on its way to anything, so it is shielded as a whole. */
export async function shieldFromTaps(unasked: boolean): Promise<void> {
  const { x, y, at } = lastTap;
  const isAnswer = !unasked && performance.now() - at < ANSWER_MS;
  shield ??= build();
  shield.style.inset = isAnswer ? `${y - SPOT_PX / 2}px auto auto ${x - SPOT_PX / 2}px` : '0';
  document.body.append(shield);
  clearTimeout(timer);
  // A tap may wait while a slow phone draws the layer.
  await painted();
  clearTimeout(timer);
  timer = window.setTimeout(() => shield!.remove(), DOUBLE_TAP_MS);
}

/** A layer has closed. What has gone by itself, or by a key, keeps no tap from what lies below. */
export function shieldWhatIsBelow(): void {
  if (lastTap.isThrough && performance.now() - lastTap.at < DOUBLE_TAP_MS) void shieldFromTaps(false);
}
