/** Tells the log when the random page is out of shape on this phone. */
import { neededElement } from '../kernel/element';
import { pause } from '../kernel/pause';
import { flag } from '../kernel/probe';
import { runChecks } from '../kernel/self-check';
import { isRandomLive } from './visit';

interface Subject {
  host: HTMLElement;
  /** The fog came on. */
  isOn: boolean;
  /**
   * A function, not a value: the cues may change while the check waits for the page to rise, and
   * the answer must fit the moment of measuring.
   */
  isTimed(): boolean;
}

/** The page has risen by then. */
const RISE_MS = 550;
const MEASURED = {
  search: '#player-search-trigger',
  title: '.full-player-title',
  vinyl: '#full-vinyl-stage',
  fav: '#full-btn-favorite',
  prog: '.full-player-progress',
  play: '.full-transport-btn--main:not([data-lmr-legacy-hidden])',
  cue: '#lmr-random-cue',
  prev: '#full-btn-prev',
  next: '#full-btn-next',
  hdr: '.full-player-header',
  stage: '.full-stage',
  lyrics: '.full-lyrics-stage',
  close: '#full-player-close',
};

type Boxes = Record<keyof typeof MEASURED, ReturnType<typeof pxBox>>;

/** Whether it shows, and its top, left, width and height. */
export function pxBox(element: Element | null) {
  // A missing element gets a top of -1 and no width. The comparisons of `isOutOfShape` ask for
  // values above 0, so it can't count as misplaced there.
  if (!element) return { v: 0, t: -1, l: 0, w: 0, h: 0 };
  const { top, left, width, height } = element.getBoundingClientRect();
  // The width also catches what isn't displayed, as its box is 0 wide; hidden visibility keeps its
  // box and needs a question of its own.
  const v: number = flag(width >= 2 && getComputedStyle(element).visibility !== 'hidden');
  return { v, t: Math.round(top), l: Math.round(left), w: Math.round(width), h: Math.round(height) };
}

/**
 * One true entry is enough. Tops grow downwards, so with a title at 100 and a record at 110, 100 +
 * 8 < 110 says that the title lies above the record, which is wrong here. A previous key from 60
 * to 108 and a play key at 190 leave a gap of 82, more than the 72 allowed.
 */
function isOutOfShape(boxes: Boxes, timed: number, satPx: number): boolean {
  const { search, title, vinyl, fav, prog, play, cue, prev, next, close } = boxes;
  const liesAbove = (a: { t: number }, b: { t: number }, by = 0) => a.t > 0 && b.t > 0 && a.t + by < b.t;
  const isFarFrom = (a: Boxes['play'], b: Boxes['play']) => a.l > 0 && b.l > 0 && b.l - (a.l + a.w) > 72;
  const isNarrow = ({ w }: Boxes['play'], least: number) => w > 0 && w < least;
  return [
    search.v === 1,
    liesAbove(title, vinyl, 8),
    liesAbove(fav, vinyl),
    liesAbove(prog, fav),
    liesAbove(play, prog),
    isNarrow(play, 64),
    isNarrow(vinyl, 220),
    timed !== cue.v,
    isFarFrom(prev, play),
    isFarFrom(play, next),
    vinyl.l > 48 && isNarrow(vinyl, 0.9 * innerWidth),
    vinyl.t > innerHeight - 24,
    close.v === 1 && satPx > 0 && close.t < satPx - 2,
  ].includes(true);
}

function reportUi({ host, isOn, isTimed }: Subject) {
  const panel = neededElement('panel-player');
  const entries = Object.entries(MEASURED).map(([name, selector]) => [
    name,
    pxBox(panel.querySelector(selector)),
  ]);
  const boxes = Object.fromEntries(entries) as Boxes;
  const { search, title, vinyl, fav, prog, play, cue, prev, next, hdr, stage, lyrics, close } = boxes;
  // An unset property parses to NaN, which becomes 0 and switches off the check against the
  // cut-off top.
  const satPx =
    Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--lmr-sat')) || 0;
  const ground = (element: Element) => getComputedStyle(element).backgroundColor.slice(0, 28);
  const timed = flag(isTimed());
  const exp = flag(panel.classList.contains('is-expanded'));
  const canvasN = host.querySelectorAll('canvas').length;
  const fogReason = !isOn ? 'fog-miss' : canvasN ? 'ok' : 'fog-empty';
  // The order matters: in a panel that isn't expanded the boxes say nothing, so that is named
  // first, and the fog is judged when the shape is right.
  const reason = !exp ? 'sheet-miss' : isOutOfShape(boxes, timed, satPx) ? 'ui-miss' : fogReason;
  return {
    reason,
    persist: reason !== 'ok',
    timed,
    exp,
    canvasN,
    visH: innerHeight,
    cutTop: Math.round(satPx),
    hostHidden: flag(host.hidden),
    hostH: host.clientHeight,
    hostT: pxBox(host).t,
    hostBg: ground(host),
    panelBg: ground(panel),
    bodyBg: ground(document.body),
    hdrH: hdr.h,
    stageT: stage.t,
    rCloseT: close.t,
    vinylT: vinyl.t,
    vinylH: vinyl.h,
    vinylW: vinyl.w,
    vinylL: vinyl.l,
    titleT: title.t,
    favT: fav.t,
    progT: prog.t,
    playT: play.t,
    playW: play.w,
    playL: play.l,
    prevL: prev.l,
    nextL: next.l,
    searchV: search.v,
    cueV: cue.v,
    cueT: cue.t,
    lyricsV: lyrics.v,
    tfm: getComputedStyle(panel.querySelector('.full-player')!).transform.slice(0, 48),
  };
}

export async function checkPage(subject: Subject): Promise<void> {
  // Measured earlier, the boxes would be those of a page still on its way up.
  await pause(RISE_MS);
  await runChecks([{ probe: 'random.page', key: 'random-ui', find: reportUi }], subject, isRandomLive);
}
