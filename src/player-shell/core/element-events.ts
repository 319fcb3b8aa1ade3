import { isOfflinePlayUrl } from './address/play-address';
import { elementHolds } from './html-engine';
import type { PlayerCore } from './player-core';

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
  // A work that waits for a press has a length, too.
  listen('durationchange', tellTime);
  listen('play', () => {
    // The phone may start the element by itself, from a headset or after a call.
    if (!core._wantPlaying) return audio.pause();
    core.engine.keepAlive(true);
    core.analyser.resume();
    core.emit('playstate', true);
  });
  listen('pause', () => {
    core.engine.keepAlive(false);
    core.emit('playstate', false);
  });
  listen('ended', () => {
    core.engine.keepAlive(false);
    // Another work is on its way already.
    if (!elementHolds(core)) return;
    core.emit('ended');
    core._onTrackEnded();
  });
  listen('playing', () => core.heard());
  listen('error', () => broke(core));
}

function broke(core: PlayerCore): void {
  const { audio, track } = core;
  const code = audio.error?.code ?? 0;
  const overtaken = core._htmlLoadToken !== 0 && core._htmlLoadToken !== core._loadToken;
  if (code === MediaError.MEDIA_ERR_ABORTED || !audio.hasAttribute('src') || overtaken) return;
  // It would count as playing all the same.
  audio.pause();
  // A loudspeaker that fails is no fault of the file.
  const copy = isOfflinePlayUrl(audio.src) && !/AUDIO_RENDERER/.test(audio.error?.message ?? '');
  const otherwise = code ? `音频播放失败（${code}）` : '音频播放失败';
  const unreadable = code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED && audio.crossOrigin !== null;
  const expired = core._isSignedUrlStale(track);
  core.failure.sourceBroke({ url: audio.src, copy, expired, unreadable }, otherwise);
}
