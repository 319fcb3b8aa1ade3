import { idOf } from '../../kernel/work';
import { isOfflinePlayUrl } from './address/play-address';
import { resumeAnalyser } from './analyser';
import { heldBy } from './held-track';
import { elementHolds } from './html-engine';
import type { PlayerCore } from './player-core';

/** For so long after a failure the sound comes back by itself with the connection. */
const RECONNECT_MS = 180_000;

/** Turns what the audio element tells into the player's events, while it is the engine in use. */
export function bindElement(core: PlayerCore): void {
  const { audio } = core;
  const listen = (event: string, tell: () => void) =>
    audio.addEventListener(event, () => {
      if (!core._usingNative) tell();
    });
  const tellTime = () => {
    if (elementHolds(core)) core.emit('timeupdate', audio.currentTime, audio.duration);
  };

  listen('timeupdate', tellTime);
  listen('progress', tellTime);
  listen('play', () => {
    // The phone may start the element by itself, from a headset or after a call.
    if (!core._wantPlaying) return audio.pause();
    core.engine.keepAlive(true);
    resumeAnalyser(core);
    core.emit('playstate', true);
  });
  listen('pause', () => {
    core.engine.keepAlive(false);
    core.emit('playstate', false);
  });
  listen('ended', () => {
    core.engine.keepAlive(false);
    core.emit('ended');
    core._onTrackEnded();
  });
  bindFailures(core, listen);
}

/**
 * A source that breaks for a reason that passes is loaded again from the same position: a copy on the
 * phone that is gone, an address that ran out, a lost connection once it is back.
 */
function bindFailures(core: PlayerCore, listen: (event: string, tell: () => void) => void): void {
  const { audio } = core;
  let triedAgain = false;
  let failedAt = 0;
  const loadAgain = () => {
    const { _wantPlaying: autoplay, track } = core;
    void core.load(track, { force: true, autoplay, from: core.getState().currentTime });
  };

  listen('playing', () => {
    triedAgain = false;
  });
  listen('error', () => {
    const code = audio.error?.code ?? 0;
    const overtaken = core._htmlLoadToken !== 0 && core._htmlLoadToken !== core._loadToken;
    if (code === MediaError.MEDIA_ERR_ABORTED || !audio.hasAttribute('src') || overtaken) return;
    // A loudspeaker that fails is no fault of the file.
    const copy = isOfflinePlayUrl(audio.src) && !/AUDIO_RENDERER/.test(audio.error?.message ?? '');
    if (!triedAgain && (copy || core._isSignedUrlStale(core.track))) {
      triedAgain = true;
      const ready = copy ? window.LumoraAudioCache?.removeTrack(idOf(core.track)) : null;
      Promise.resolve(ready).then(loadAgain, loadAgain);
    } else core.emit('error', code ? `音频播放失败（${code}）` : '音频播放失败');
  });
  core.on('error', () => {
    failedAt = Date.now();
  });
  window.addEventListener('online', () => {
    const lost = core._wantPlaying && heldBy(core, core.track) === 'no';
    if (lost && Date.now() - failedAt < RECONNECT_MS) loadAgain();
  });
}
