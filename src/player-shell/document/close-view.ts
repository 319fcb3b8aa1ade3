/** Shows a page of the document as large as it is. Two fingers make it larger still, a tap closes it. */
import { clamp } from '../../kernel/clamp';
import { html, toElement } from '../../kernel/html';
import { flag, probe } from '../../kernel/probe';
import { threePlaces } from './document-probes';
import { PAPER_HEIGHT, PAPER_WIDTH } from './paper';

const BACK_KEY = 'player-doc-zoom';
/**
 * The paper is 1240 px wide at scale 1, so at this limit the frame is 4960 px wide.
 */
const LARGEST = 4;
/** The second half of a double tap lands on the page below. */
const DOUBLE_TAP_MS = 400;
/** Fingers that end a pinch don't lift together, and the last one is no tap. */
const AFTER_PINCH_MS = 350;

/**
 * Kept outside the function because each opening builds a new view. At -Infinity the time since
 * the last tap is Infinity, so the first opening is never held back.
 */
let tappedAwayAt = -Infinity;

/** How far apart two fingers are, and the place between them. */
function spanOf([a, b]: TouchList) {
  return {
    distance: Math.hypot(a!.clientX - b!.clientX, a!.clientY - b!.clientY),
    x: (a!.clientX + b!.clientX) / 2,
    y: (a!.clientY + b!.clientY) / 2,
  };
}

/**
 * Works on a copy of the page, so the one in the preview stays where it is and keeps its own
 * scale.
 */
export function openCloseView(sheet: HTMLElement, page: HTMLElement): void {
  if (performance.now() - tappedAwayAt < DOUBLE_TAP_MS) {
    return probe('player-doc.zoom', { reason: 'reopen-block', key: 'doc-zoom' });
  }
  const view = toElement(html`<div class="lmr-doc-zoom"><div></div></div>`);
  const frame = view.firstElementChild as HTMLElement;
  const paper = page.cloneNode(true) as HTMLElement;
  frame.append(paper);
  let scale = 1;
  let pinch: { distance: number; scale: number; x: number; y: number } | null = null;
  let pinchedAt = -Infinity;
  let hasMoved = false;

  const isAfterPinch = () => performance.now() - pinchedAt < AFTER_PINCH_MS;

  function report(reason: string, key: string, facts: object = {}): void {
    const { scrollLeft, scrollTop, scrollWidth, scrollHeight, clientWidth: clientW, clientHeight } = view;
    const place = {
      sl: Math.round(scrollLeft),
      st: Math.round(scrollTop),
      clientW,
      frameW: frame.offsetWidth,
    };
    // How far the view can scroll each way; 0 where the paper fits.
    const room = { slMax: scrollWidth - clientW, stMax: scrollHeight - clientHeight };
    // The facts come after place and room and would replace a value of the same name; the key
    // comes last, so they can't replace that.
    probe('player-doc.zoom', { reason, pinch: threePlaces(scale), ...place, ...room, ...facts, key });
  }

  // A transform doesn't change the room an element takes. The frame therefore gets the scaled size
  // itself, 2480 px wide at scale 2, or the view could not scroll to the edges of the paper.
  function draw(): void {
    paper.style.transform = `scale(${scale})`;
    frame.style.width = `${PAPER_WIDTH * scale}px`;
    frame.style.height = `${PAPER_HEIGHT * scale}px`;
  }

  view.addEventListener('touchstart', ({ touches }) => {
    hasMoved = false;
    if (touches.length !== 2) return;
    const { distance, x, y } = spanOf(touches);
    // The place is kept in paper units, free of the scale. Scrolled to 300 with the fingers'
    // middle at 100 and scale 2, it is 200; at scale 3 the view then scrolls to 200 * 3 - 100 =
    // 500.
    pinch = { distance, scale, x: (view.scrollLeft + x) / scale, y: (view.scrollTop + y) / scale };
  });
  // The listener must not be passive, or preventDefault would have no effect and the browser would
  // go on with its own gesture.
  view.addEventListener(
    'touchmove',
    event => {
      hasMoved = true;
      if (!pinch || event.touches.length !== 2) return;
      if (event.cancelable) event.preventDefault();
      const { distance, x, y } = spanOf(event.touches);
      // Measured from the start of the pinch, not from the last move, so rounding doesn't add up.
      // From scale 2, fingers going from 100 to 150 px apart give 3; at 250 px apart the 5 is cut
      // to 4.
      scale = clamp((pinch.scale * distance) / pinch.distance, 1, LARGEST);
      draw();
      // What lay between the fingers stays there.
      view.scrollTo(pinch.x * scale - x, pinch.y * scale - y);
    },
    { passive: false },
  );
  view.addEventListener('touchend', ({ touches }) => {
    // One finger lifted is enough to end the pinch; a second one put down later starts a new one
    // from the scale reached.
    if (pinch && touches.length < 2) {
      pinch = null;
      pinchedAt = performance.now();
    }
    // Waits for the last finger, then logs only a touch that moved or closely follows a pinch.
    if (touches.length || !(hasMoved || isAfterPinch())) return;
    report('tap-skip', 'doc-zoom-tap', { moved: flag(hasMoved), pinchHold: flag(isAfterPinch()) });
  });
  view.addEventListener('scroll', () => report('pan', 'doc-zoom-pan'), { once: true });
  view.addEventListener('click', () => {
    if (isAfterPinch()) return;
    report('tap-close', 'doc-zoom-tap');
    tappedAwayAt = performance.now();
    window.LmrLayers!.close(BACK_KEY);
  });

  draw();
  sheet.append(view);
  window.LmrLayers!.open({
    key: BACK_KEY,
    kind: 'page',
    element: view,
    hide() {
      view.remove();
      probe('player-doc.zoom', { reason: 'close', key: 'doc-zoom' });
    },
  });
  // How small the page stands in the preview: a parent 372 px wide gives 0.3.
  const listScale = threePlaces(page.parentElement!.clientWidth / PAPER_WIDTH);
  report('open', 'doc-zoom', { scale, listScale, typeset: 1 });
}
