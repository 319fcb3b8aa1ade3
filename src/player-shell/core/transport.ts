import { clamp } from '../../kernel/clamp';
import { type Held, heldBy } from './held-track';
import { resumeElement } from './html-engine';
import { otaHoldPlay, releaseOtaHoldPlay } from './ota-hold';
import type { PlayerCore } from './player-core';
import type { GoOn, Pauser } from './player-types';

/** After so long a silence the listening is over: nothing begins by itself any more. */
export const OVER_MS = 600_000;
/** How long an engine that was told to play may stay silent before it shows as paused. */
export const START_GRACE_MS = 1600;

const UNPLAYABLE = '无法播放';
/** A silent work that is moved to its end stays so far before it: nobody has heard it out, so none follows. */
const SHORT_OF_END_S = 0.2;
export const NOT_BY_ITSELF = '无法自动播放，请点击播放';

export function wantSound(core: PlayerCore): void {
  core._wantPlaying = true;
  core._keepPlayUntil = performance.now() + START_GRACE_MS;
}

export function pause(core: PlayerCore, by: Pauser): Promise<void> {
  // Whoever reads along doesn't take over a pause that somebody else has made.
  if (core._wantPlaying || by !== 'reading') core.pausedBy = by;
  return silence(core);
}

/** The player makes way for itself: what the listener wants stays as it is. */
export async function silence(core: PlayerCore): Promise<void> {
  if (!core._usingNative) {
    // A silent element tells nothing, but whoever waited for the sound has to hear that none comes.
    if (core.audio.paused) core.emit('playstate', false);
    core.audio.pause();
    return;
  }
  core._nativePlaying = false;
  core.emit('playstate', false);
  await core.engine
    .plug()
    ?.pause?.()
    .catch(() => {});
}

function isSounding(core: PlayerCore): boolean {
  return core._usingNative ? core._nativePlaying : core.audio.hasAttribute('src') && !core.audio.paused;
}

/** What the second player of random listening sounds must not be loaded again. */
function heldNow(core: PlayerCore): Held {
  const standby = window.__lmrStandbyHandoff || window.LmrAudioStandby?.holding();
  if (core._usingNative && !core.engine.plug()) return 'no';
  return core._usingNative && standby ? 'fresh' : heldBy(core, core.track);
}

export function toggle(core: PlayerCore): void {
  if (isSounding(core)) {
    void core.pause();
    return;
  }
  releaseOtaHoldPlay();
  if (core._usingNative && !core.engine.plug()) return;
  if (!core.track && !core._usingNative) return;

  void goOn(core);
}

/**
 * Goes on with the current work, whoever asks: from its start when it had ended, with a new address when
 * its own has run out. One that still loads begins by itself.
 */
export async function goOn(core: PlayerCore, how: GoOn = { otherwise: UNPLAYABLE }): Promise<boolean> {
  const { track, inFlight } = core;
  wantSound(core);
  const held = heldNow(core);
  if (held === 'fresh' || !track)
    return core._usingNative ? core.engine.resume(how) : resumeElement(core, how);
  if (how.fromStart) return core.load(track, { force: true, from: 0 });
  if (inFlight && inFlight === core._loadToken) return true;
  if (held === 'stale' && core._usingNative) return core.engine.reloadFresh(track).catch(() => false);
  if (held === 'no') return core.load(track, { force: true });
  return core.load(track, { force: true, from: core.audio.ended ? 0 : core.audio.currentTime });
}

/** Goes on after an interruption that the user didn't ask for. */
export function resumeIfWanted(core: PlayerCore): void {
  if (otaHoldPlay()) core._wantPlaying = false;
  // After a failed load the engine may still hold the work before.
  if (!core._wantPlaying || heldNow(core) === 'no') return;
  wantSound(core);
  const { audio } = core;
  if (!core._usingNative) {
    if (audio.paused && !audio.ended) audio.play().catch(() => {});
  } else if (core._nativePlaying) core._startNativePoll();
  else if (!core._nativeEndedHandled) {
    core.engine
      .plug()
      ?.play?.()
      .then(() => core._startNativePoll())
      .catch(() => {});
  }
}

/** Plays the current track from its start. */
export async function replay(core: PlayerCore): Promise<boolean> {
  return core.track ? goOn(core, { fromStart: true, otherwise: UNPLAYABLE }) : false;
}

function known(duration: number): boolean {
  return Number.isFinite(duration) && duration > 0;
}

export function seek(core: PlayerCore, time: number): void {
  const wanted = Number(time) || 0;
  const within = (duration: number) =>
    clamp(wanted, 0, core._wantPlaying ? duration : Math.max(0, duration - SHORT_OF_END_S));
  if (!core._usingNative) {
    const { audio } = core;
    if (!known(audio.duration)) return;
    audio.currentTime = within(audio.duration);
    core.emit('seek', audio.currentTime, audio.duration);
    return;
  }
  let seconds = wanted;
  core._nativeEndedHandled = false;
  if (known(core._nativeDuration)) {
    seconds = within(core._nativeDuration);
    core._pendingNativeSeek = null;
    core._nativeTime = seconds;
    core.emit('seek', seconds, core._nativeDuration);
  } else core._pendingNativeSeek = wanted;
  core.engine
    .plug()
    ?.seek?.({ seconds })
    .catch(() => {});
}

export function seekRatio(core: PlayerCore, ratio: number): void {
  const part = clamp(Number(ratio) || 0, 0, 1);
  const duration = core._usingNative ? core._nativeDuration : core.audio.duration;
  if (known(duration)) seek(core, part * duration);
  else if (core._usingNative) core._pendingNativeSeekRatio = part;
}
