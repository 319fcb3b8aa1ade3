/** Two video elements, one above the other: the first pane plays, the second holds the next video ready. */
import { clamp } from '../kernel/clamp';
import { probe } from '../kernel/probe';
import type { WorkId } from '../kernel/work';
import { part, posterOf } from './pager-layer';
import type { Pager, Start, Surface } from './pager-state';
import { absPlay, isWide, type VideoPlayInfo } from './video-records';

const FIRST_FRAME_MS = 1000;

const holds = (video: HTMLVideoElement, id: WorkId) => video.dataset['vid'] === String(id) && !video.error;

function park(video: HTMLVideoElement): void {
  video.pause();
  video.removeAttribute('src');
  delete video.dataset['vid'];
  video.load();
  video.hidden = true;
  video.parentElement!.style.backgroundImage = '';
}

function firstFrame(video: HTMLVideoElement): Promise<unknown> {
  return new Promise(resolve => {
    if (video.readyState >= video.HAVE_CURRENT_DATA) return resolve(null);
    for (const event of ['loadeddata', 'playing']) video.addEventListener(event, resolve, { once: true });
    setTimeout(resolve, FIRST_FRAME_MS);
  });
}

export function createHtmlSurface(pager: Pager) {
  const { state, layer } = pager;
  const strip = part('strip');
  const live = () => strip.firstElementChild!.firstElementChild as HTMLVideoElement;
  const standby = () => strip.lastElementChild!.firstElementChild as HTMLVideoElement;

  function markWide(video: HTMLVideoElement, wide: boolean): void {
    video.parentElement!.classList.toggle('is-land-src', wide && !state.land);
    video.classList.toggle('is-wide', wide);
  }

  function load(video: HTMLVideoElement, id: WorkId, info: VideoPlayInfo): void {
    video.hidden = false;
    if (holds(video, id)) return;
    video.src = absPlay(info.playback_url);
    video.dataset['vid'] = String(id);
    markWide(video, isWide(info));
    video.parentElement!.style.backgroundImage = isWide(info) ? '' : posterOf(info.cover);
  }

  function play(video: HTMLVideoElement): void {
    video.muted = false;
    // A browser that wants a tap first refuses; the play button then shows.
    video.play().catch(() => paintPlayBtn());
  }

  function paintPlayBtn(): void {
    const { paused, ended, hidden, error } = live();
    layer.paintPlayBtn(Boolean(hidden) || ended || !paused || error !== null);
  }

  function seekTo(to: number, reason: string, key: string): void {
    const { currentTime: from, duration } = live();
    if (!Number.isFinite(duration)) return;
    live().currentTime = clamp(to, 0, duration);
    probe('video.seek', { reason, key, from, to: live().currentTime });
  }

  for (const video of [live(), standby()]) {
    const whileLive = (event: string, run: () => void) =>
      video.addEventListener(event, () => video === live() && !video.hidden && run());
    whileLive('timeupdate', () => layer.paintBar(video.currentTime, video.duration));
    whileLive('play', paintPlayBtn);
    whileLive('pause', paintPlayBtn);
    whileLive('ended', () => {
      pager.nav.move(1);
      if (state.phase !== 'moving') layer.paintPlayBtn(false);
    });
    whileLive('error', () => pager.playback.reportBroken());
    video.addEventListener('loadedmetadata', () => {
      const wide = video.videoWidth > video.videoHeight;
      markWide(video, wide);
      if (wide && video === live() && state.phase !== 'moving') layer.applyPagerOrient(true);
    });
  }

  const surface: Surface = {
    positionMs: async () => Math.floor(live().currentTime * 1000),
    seekRatio: share => seekTo(live().duration * share, 'bar', 'sk'),
    seekBy: seconds => seekTo(live().currentTime + seconds, 'swipe', 'sw'),
    togglePlay: () => (live().paused ? play(live()) : live().pause()),
    pause: () => live().pause(),
  };

  return {
    ...surface,
    live,
    standby,
    paintPlayBtn,
    isShown: () => !live().hidden,
    blank: () => void [live(), standby()].forEach(park),

    /** The panes change places. It is the one that has left that is moved, since moving may pause a video. */
    swapPanes: () => strip.append(strip.firstElementChild!),

    /** The video that slides in moves from its first pixel on, and the one that leaves falls silent. */
    startIncoming(id: WorkId, info: VideoPlayInfo | undefined): void {
      live().pause();
      if (!info) return park(standby());
      load(standby(), id, info);
      play(standby());
    },

    /** Settles, once there is a picture, with how the video got into the element. */
    async start({ id, info, resumeMs }: Start): Promise<string> {
      const video = live();
      const isReady = holds(video, id);
      layer.setPagerChrome(false);
      park(standby());
      load(video, id, info);
      if (resumeMs) video.currentTime = resumeMs / 1000;
      play(video);
      window.LumoraAudioAccess?.bindReporter(video);
      if (isReady) probe('video.preload', { reason: 'html-hit', key: 'pl-html', id });
      else probe('video.play', { reason: 'html', key: 'html', id });
      await firstFrame(video);
      return isReady ? 'html-hit' : 'html-src';
    },

    /** Played for a moment, an element holds decoded frames. */
    async preload(id: WorkId, info: VideoPlayInfo): Promise<void> {
      const video = standby();
      video.muted = true;
      load(video, id, info);
      await video.play();
      // A swipe may have started it in earnest meanwhile.
      if (video.muted) video.pause();
    },
  };
}
