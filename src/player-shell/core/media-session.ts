/*
 * Ties the browser's media session, which draws the lock screen, to the player. A press goes to
 * the video pager first and then to the player or a caller's hook, while track and play state
 * updates flow back as metadata, state and position. Setting it up comes first for the buttons and
 * the moving position; detaching clears them and allows a new setup. While the native engine flag
 * is on, the updates do nothing, so the page leaves the lock screen alone.
 */
import { clamp } from '../../kernel/clamp';
import { probe } from '../../kernel/probe';
import { idOf, sameWork, trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import { currentCore } from './current-core';
import { isNativeEngineFlagOn } from './engine-flag';
import type { PlayerCore } from './player-core';

interface MediaSessionHooks {
  player: PlayerCore | null;
  /**
   * A hook that is given replaces the player's own action for its button; play and pause can't be
   * replaced.
   */
  onPrev?(): void;
  onNext?(): void;
  onSeekBackward?(): void;
  onSeekForward?(): void;
}

/** The lock screen's controls while the audio element plays; the phone's own engine draws its own. */
interface LockScreen {
  supported(): boolean;
  /** False when the page has no say on the lock screen. */
  init(hooks: MediaSessionHooks): boolean;
  updateTrack(track: WorkTrack | null, playing: boolean, audio?: HTMLAudioElement | null): void;
  setPlaying(playing: boolean, audio?: HTMLAudioElement | null): void;
  detach(): void;
}

declare global {
  interface Window {
    LumoraMediaSession?: LockScreen;
  }
}

const APP = 'Lumora';
const SKIP_S = 10;
const ACTIONS = ['play', 'pause', 'previoustrack', 'nexttrack', 'seekbackward', 'seekforward'] as const;

export function installMediaSession(): void {
  // While this is true, a further init returns true and ignores its hooks; detach resets it.
  let bound = false;

  // Web views of some phones have none.
  const session = () => (isNativeEngineFlagOn() ? undefined : navigator.mediaSession);

  function handlers({ player, ...hooks }: MediaSessionHooks): Record<(typeof ACTIONS)[number], () => void> {
    const skip = (seconds: number) => {
      const { currentTime = 0, duration = 0 } = player?.getState() ?? {};
      // At 4 s of 200 a skip back lands on 0, and at 195 s a skip forward lands on 200. With no
      // known duration the current time is the upper bound, so only skipping back moves.
      player?.seek(clamp(currentTime + seconds, 0, duration || currentTime));
    };
    return {
      play: () => player?.toggle(),
      // The player has just a toggle here, which would start a paused sound, hence the look at the
      // element first.
      pause: () => player && !player.audio.paused && player.toggle(),
      previoustrack: hooks.onPrev ?? (() => void player?.prev()),
      nexttrack: hooks.onNext ?? (() => void player?.next()),
      seekbackward: hooks.onSeekBackward ?? (() => skip(-SKIP_S)),
      seekforward: hooks.onSeekForward ?? (() => skip(SKIP_S)),
    };
  }

  function showPosition(audio: HTMLAudioElement | null | undefined): void {
    // Before its metadata has loaded an element's duration is NaN, and setPositionState throws on
    // that, as it does on a position beyond the duration.
    if (!audio || !Number.isFinite(audio.duration) || audio.duration <= 0) return;
    const { duration, playbackRate, currentTime } = audio;
    session()?.setPositionState?.({ duration, playbackRate, position: Math.min(currentTime, duration) });
  }

  function followPosition({ target }: Event): void {
    if (session()?.playbackState === 'playing') showPosition(target as HTMLAudioElement);
  }

  function detach(): void {
    bound = false;
    // Asks the navigator itself, since session() gives nothing when the native flag is on, which
    // is one case where init calls this.
    const { mediaSession } = navigator;
    if (!mediaSession) return;
    for (const action of ACTIONS) mediaSession.setActionHandler(action, null);
    mediaSession.playbackState = 'none';
  }

  /** The work that sounds, also while another one is wanted already. */
  function soundingTrack(given: WorkTrack): WorkTrack {
    const state = currentCore()?.getState();
    // The given track stands when nothing plays or both are the same work; otherwise the playing
    // one wins, and the mismatch is reported.
    if (!state?.playing || !state.track || sameWork(state.track, given)) return given;
    const engId = idOf(state.track);
    const key = `media-session.follow:${engId}`;
    probe('media-session.follow', { reason: 'want-not-eng', trackId: idOf(given), engId, key });
    return state.track;
  }

  window.LumoraMediaSession = {
    supported: () => Boolean(navigator.mediaSession),
    detach,

    init(hooks) {
      const controls = session();
      if (!controls) {
        detach();
        return false;
      }
      if (bound) return true;
      bound = true;
      for (const [action, run] of Object.entries(handlers(hooks))) {
        const key = action as MediaSessionAction;
        // A truthy answer from the pager ends the press there; without a pager, or with a falsy
        // answer, the player's handler runs.
        controls.setActionHandler(key, () => void (window.LmrVideoPager?.press(key) || run()));
      }
      hooks.player?.audio.addEventListener('timeupdate', followPosition);
      return true;
    },

    updateTrack(given, playing, audio) {
      const shown = session();
      if (!shown || !given) return;
      const track = soundingTrack(given);
      const own = currentCore()?.getPlaybackSource() === 'myRead' ? ' · 我的跟读' : '';
      const src = trackArtworkUrl(track);
      shown.metadata = new MediaMetadata({
        title: (track.title || APP) + own,
        artist: track.artist || track.genre_name || APP,
        album: APP,
        artwork: src ? [{ src, sizes: '512x512', type: 'image/jpeg' }] : [],
      });
      shown.playbackState = playing ? 'playing' : 'paused';
      if (playing) showPosition(audio);
    },

    setPlaying(playing, audio) {
      const shown = session();
      if (!shown) return;
      shown.playbackState = playing ? 'playing' : 'paused';
      if (playing) showPosition(audio);
    },
  };
}
