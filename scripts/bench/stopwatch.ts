/** Runs in every measured page, before its own scripts. */
export interface Stopwatch {
  /** From the navigation until the frame that shows the first work has been painted. */
  firstWorkMs?: number;
  /** From the lifted finger to the first sound of a reading. */
  soundMs?: number;
  startFrames(): void;
  /** The times of the frames since then. */
  stopFrames(): number[];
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

const stopwatch: Stopwatch = {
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

function lookForWork(): void {
  const work = document.querySelector('#panel-home [data-work-id]');
  if (!work?.getClientRects().length) {
    requestAnimationFrame(lookForWork);
    return;
  }
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    stopwatch.firstWorkMs = performance.now();
  };
  port2.postMessage('after this frame');
}
requestAnimationFrame(lookForWork);

let liftedAt = 0;
addEventListener('pointerup', event => (liftedAt = event.timeStamp), true);

const { play } = HTMLMediaElement.prototype;
HTMLMediaElement.prototype.play = function () {
  this.addEventListener('playing', event => {
    if (this.currentSrc.includes('audio_proxy')) stopwatch.soundMs ??= event.timeStamp - liftedAt;
  });
  return play.call(this);
};
