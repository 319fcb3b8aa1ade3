/** The phone's own video player, which draws beneath the page. */
import { clamp } from '../kernel/clamp';
import { isOn, nativePlugin, onNative, type Removable, type VideoState } from '../kernel/native-bridge';
import { pause } from '../kernel/pause';
import { probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { within, withinOrNull } from '../kernel/request/within';
import type { WorkId } from '../kernel/work';
import type { Pager, Start, Surface } from './pager-state';
import { absPlay, type VideoPlayInfo } from './video-records';

const START_MS = 10_000;
const ANSWER_MS = 1500;
const FIRST_PUSH_MS = 1600;
const POLL_MS = 1000;
const FRAME_POLL = { ms: 80, most: 17, goodWhenLetterboxed: 4 };

/**
 * The plugin is looked up by prepare alone. Its other methods are called with "?.", as a phone may
 * lack them.
 */
const plugin = () => nativePlugin('LumoraVideo', 'prepare');
/** For calls whose failure changes nothing for the page. */
const attempt = <T>(call: Promise<T> | undefined) => withinOrNull(ANSWER_MS, call);
const getState = () => attempt(plugin()?.getState?.());

export function createNativeSurface(pager: Pager) {
  const { layer } = pager;
  // In milliseconds, as last told by the phone or moved by a swipe.
  let last = { position: 0, duration: 0 };
  // Set only once the phone has answered the latest preload; empty means that none can be taken.
  let preloadId = '';
  const preloads = createLatest();
  let stopFollowing = () => {};

  /** The phone holds one video ahead, so an answer about an earlier one no longer counts. */
  function forgetPreload(): void {
    preloads.drop();
    preloadId = '';
  }

  /** The phone tells the progress; one that doesn't is asked. */
  function follow(): void {
    // Belongs to this one round of following, so an answer still under way when it stops is
    // ignored.
    let isFollowed = true;
    let wasPlaying = false;
    let hasEnded = false;
    let poll = 0;
    const apply = (told: VideoState | null) => {
      if (!told || !isFollowed) return;
      const playing = isOn(told.playing);
      last = { position: Number(told.positionMs) || 0, duration: Number(told.durationMs) || 0 };
      layer.paintBar(last.position, last.duration);
      // The report is flushed on the change from playing to not playing, not again with each
      // message during a pause.
      if (playing) window.LumoraAudioAccess?.tickListenDelta();
      else if (wasPlaying) void window.LumoraAudioAccess?.flushReport();
      wasPlaying = playing;
      layer.paintPlayBtn(playing);
      // The phone may repeat that the video has ended; only the first such message moves on.
      if (isOn(told.ended) && !hasEnded) pager.nav.move(1);
      hasEnded = isOn(told.ended);
    };
    const stopAsking = () => {
      clearTimeout(watch);
      clearInterval(poll);
    };
    const pushes: Removable | null = onNative('LumoraVideo', 'progress', told => {
      stopAsking();
      apply(told);
    });
    if (pushes) probe('video.progress', { reason: 'push', key: 'prg-push' });
    const startAsking = () => {
      probe('video.progress', { reason: 'poll', key: 'prg-poll' });
      poll = window.setInterval(() => getState().then(apply), POLL_MS);
    };
    // With a listener in place, the phone has 1.6 seconds for its first push before it is asked.
    // Any push, even a late one, ends the asking for good.
    const watch = setTimeout(startAsking, pushes ? FIRST_PUSH_MS : 0);
    // Otherwise a seek on the bar would reckon with the duration of the video before.
    last = { position: 0, duration: 0 };
    stopFollowing = () => {
      isFollowed = false;
      stopAsking();
      pushes?.remove();
    };
  }

  async function playPreloaded({ id, isWanted }: Start): Promise<boolean> {
    // Has to be read before forgetPreload clears the id. The preload is forgotten in either case:
    // it is used up now, or another video takes the player.
    const isHeld = preloadId === String(id);
    forgetPreload();
    const taken = isHeld ? await attempt(plugin()?.takePreload?.()) : null;
    // False sends the caller on to prepare the video, unless the start is no longer wanted.
    if (!taken || !isWanted()) return false;
    if (!isOn(taken.ready)) {
      probe('video.preload', { reason: 'miss', key: 'pl-miss', id });
      return false;
    }
    const plays = await attempt(
      plugin()
        ?.play?.()
        .then(() => true),
    );
    if (plays) probe('video.preload', { reason: 'hit', key: 'pl-hit', id });
    return plays === true;
  }

  /** A wide picture takes longer to find its place between the black bars. */
  async function firstFrame(isWanted: () => boolean): Promise<void> {
    // Counts the answers that must show playback: four when letterboxed, else one. At most 17 are
    // asked for, with 16 pauses of 80 ms, so the pauses add up to 1280 ms.
    let missing = layer.isLetterboxed() ? FRAME_POLL.goodWhenLetterboxed : 1;
    for (let polls = 0; polls < FRAME_POLL.most && missing > 0 && isWanted(); polls++) {
      if (polls) await pause(FRAME_POLL.ms);
      const told = await getState();
      // A phone that doesn't answer ends the wait, not the video.
      if (!told) return;
      if (isOn(told.playing) || told.positionMs > 0) missing--;
    }
  }

  const seek = (ms: number) => void attempt(plugin()?.seek?.({ ms: Math.floor(ms) }));

  const surface: Surface = {
    positionMs: async () => Number((await getState())?.positionMs) || 0,
    async seekRatio(share) {
      // Before the first progress message the duration is 0, so the phone is asked. If it has none
      // either, nothing is sought.
      const duration = last.duration || Number((await getState())?.durationMs);
      if (!duration) return;
      seek(duration * share);
      probe('video.seek', {
        reason: 'bar',
        key: 'sk',
        from: last.position,
        to: Math.floor(duration * share),
      });
    },
    seekBy(seconds) {
      const from = last.position;
      // Moved at once, without waiting for the phone, so that quick swipes add up: two of 8
      // seconds from 5000 lead to 21000. While the duration is unknown there is no upper limit.
      last.position = clamp(from + seconds * 1000, 0, last.duration || Number.POSITIVE_INFINITY);
      layer.paintBar(last.position, last.duration);
      seek(last.position);
      probe('video.seek', { reason: 'swipe', key: 'sw', from: from / 1000, to: last.position / 1000 });
    },
    async togglePlay() {
      const told = await getState();
      // The pager may have been closed while the phone was answering.
      if (!told || !pager.state.open) return;
      void attempt(isOn(told.playing) ? plugin()?.pause?.() : plugin()?.play?.());
      layer.paintPlayBtn(!isOn(told.playing));
    },
    pause: () => void attempt(plugin()?.pause?.()),
  };

  return {
    ...surface,
    isThere: () => plugin() !== null,
    stopFollowing: () => stopFollowing(),
    setLandscape: (on: boolean) => void attempt(plugin()?.setLandscape?.({ on })),

    async blank(): Promise<void> {
      // Comes before detach, so that no message about the vanishing video reaches the bar or moves
      // the pager on.
      stopFollowing();
      forgetPreload();
      await attempt(plugin()?.detach?.());
    },

    /** Settles once there is a picture. Rejects when the phone can't play it, or takes too long. */
    async start(start: Start): Promise<string> {
      const { id, info, resumeMs, isWanted } = start;
      layer.setPagerChrome(true);
      // Wanted is asked again after each wait, since a false from playPreloaded may also mean that
      // the user has moved on.
      if (!(await playPreloaded(start)) && isWanted()) {
        const video = {
          url: absPlay(info.playback_url),
          title: String(info.title ?? ''),
          workId: String(id),
        };
        // Not wrapped in attempt: a failure here has to reach the caller, as nothing would play.
        await within(START_MS, plugin()!.prepare(video));
        if (isWanted()) await within(START_MS, Promise.resolve(plugin()?.play?.()));
      }
      if (!isWanted()) return '';
      follow();
      // After follow, which sets the known position back to 0.
      if (resumeMs) seek(resumeMs);
      probe('video.play', { reason: 'native', key: `p-${id}`, id });
      await firstFrame(isWanted);
      return 'native';
    },

    async preload(id: WorkId, info: VideoPlayInfo): Promise<void> {
      forgetPreload();
      const isLatest = preloads.begin();
      const loading = plugin()?.preload?.({ url: absPlay(info.playback_url) });
      if (!loading) return;
      // A rejection goes to the caller and leaves preloadId empty.
      await loading;
      // An answer overtaken by a newer preload, or by a start or blank in the meantime, must not
      // set the id.
      if (isLatest()) preloadId = String(id);
    },
  };
}
