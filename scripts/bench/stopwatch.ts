import type { LyricWork } from '../../src/player-shell/lyrics-panel/lyric-types';

/** Runs in every measured page, before its own scripts. */
export interface Stopwatch {
  /** From the navigation until the frame that shows the first work has been painted. */
  firstWorkMs?: number;
  /** Where a finger finds that work. */
  firstWorkAt?: { x: number; y: number };
  /** From the navigation until the mini player that names the first tapped work has been painted. */
  answerMs?: number;
  /** From the lifted finger to the first sound of a reading. */
  soundMs?: number;
  startFrames(): void;
  /** The times of the frames since then. */
  stopFrames(): number[];
  /** How long the lyrics panel takes for a work, and ready markup of the same rows, laid out both times. */
  paintLyrics(work: LyricWork, rounds: number): { app: number[]; plain: number[] };
}

declare global {
  interface Window {
    __stopwatch: Stopwatch;
  }
}

let frames: number[] = [];
let running = false;

function nextFrame(time: number): void {
  if (!running) return;
  frames.push(time);
  requestAnimationFrame(nextFrame);
}

/** A second player page that is open at once; the element holds the lines. */
function lyricsStage(): HTMLElement {
  const player = document.getElementById('panel-player')!.cloneNode(true) as HTMLElement;
  player.hidden = false;
  player.classList.add('is-expanded', 'is-bg-color', 'is-long-lyrics');
  document.body.append(player);
  return player.querySelector<HTMLElement>('#full-lyrics-body')!;
}

function createPanel(stage: HTMLElement) {
  const panel = window.LmrLyricsPanel!.create({ containerEl: stage, scrollEl: stage.parentElement });
  panel.setShowPinyin(true);
  return panel;
}

function timed(stage: HTMLElement, run: () => void): number {
  const start = performance.now();
  run();
  if (!stage.offsetHeight) throw new Error('The lyrics are not on the page');
  return performance.now() - start;
}

function paintLyrics(work: LyricWork, rounds: number): { app: number[]; plain: number[] } {
  // Work that waits for the next frame is done at once, so that no figure holds the wait.
  let due: FrameRequestCallback[] = [];
  window.requestAnimationFrame = frame => due.push(frame);
  const runFrame = () => {
    const frames = due;
    due = [];
    for (const frame of frames) frame(performance.now());
  };

  const [own, plain] = [lyricsStage(), lyricsStage()];
  const panel = createPanel(own);
  const times = { app: [] as number[], plain: [] as number[] };
  for (let round = 0; round < rounds; round++) {
    panel.setTrack({ id: 0, title: '空', yuanwen: '空' });
    runFrame();
    times.app.push(
      timed(own, () => {
        panel.setTrack({ ...work });
        runFrame();
      }),
    );
    const rows = own.innerHTML;
    plain.textContent = '';
    times.plain.push(
      timed(plain, () => {
        plain.innerHTML = rows;
      }),
    );
  }
  return times;
}

const stopwatch: Stopwatch = {
  paintLyrics,
  startFrames() {
    frames = [];
    running = true;
    requestAnimationFrame(nextFrame);
  },
  stopFrames() {
    running = false;
    return frames;
  },
};
window.__stopwatch = stopwatch;

/** Whichever comes first: a busy page puts messages off for several frames. */
function afterThisFrame(run: () => void): void {
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = run;
  port2.postMessage('');
  requestAnimationFrame(run);
}

function lookForWork(): void {
  const work = document.querySelector('#panel-home [data-work-id]');
  const box = work?.getClientRects()[0];
  if (!work || !box) return void requestAnimationFrame(lookForWork);
  stopwatch.firstWorkAt = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  afterThisFrame(() => {
    stopwatch.firstWorkMs ??= performance.now();
  });
}

function lookForAnswer(): void {
  const title = document.getElementById('mini-title');
  if (!title?.textContent || !title.getClientRects().length) return void requestAnimationFrame(lookForAnswer);
  afterThisFrame(() => {
    stopwatch.answerMs ??= performance.now();
  });
}
if (window === top) requestAnimationFrame(lookForWork);
addEventListener('click', lookForAnswer, { capture: true, once: true });

let liftedAt = 0;
addEventListener('pointerup', event => (liftedAt = event.timeStamp), true);

const { play } = HTMLMediaElement.prototype;
HTMLMediaElement.prototype.play = function () {
  this.addEventListener('playing', event => {
    if (this.currentSrc.includes('audio_proxy')) stopwatch.soundMs ??= event.timeStamp - liftedAt;
  });
  return play.call(this);
};
