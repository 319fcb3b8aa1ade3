import { toPageUrl } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { idOf, isAtEnd } from '../../kernel/work';
import { hasStreamFlag } from './address/play-address';
import { isNativeEngineFlagOn } from './engine-flag';
import type { PlayerCore } from './player-core';
import type { GoOn, LoadRun } from './player-types';

/** A start that a pause or another source cut off. */
function isIgnorableStart(error: unknown): boolean {
  const { name, message } = (error ?? {}) as Partial<Error>;
  return name === 'AbortError' || /no supported source|interrupted by a new load/i.test(message ?? '');
}

/** Silences the element and lets go of its source. */
export function stripHtmlAudio(audio: HTMLAudioElement): void {
  audio.pause();
  audio.removeAttribute('src');
}

/** Starts the element. What keeps it silent is told, unless something else is about to sound. */
async function startElement(core: PlayerCore, otherwise: string): Promise<boolean> {
  try {
    await core.audio.play();
    return true;
  } catch (error) {
    return !isIgnorableStart(error) && core.failure.startRefused(error, otherwise);
  }
}

/** Gives a track to the page's audio element. False: it was overtaken, or it didn't start. */
export async function loadElement(
  core: PlayerCore,
  run: LoadRun,
  url: string,
  /** Why the phone's engine doesn't play it. */
  reason = 'not-for-engine',
): Promise<boolean> {
  const { track, token, from } = run;
  const overtaken = () => core._loadToken !== token;
  if (overtaken()) return false;
  if (core._usingNative) core.engine.leave();

  const { audio } = core;
  core.dueStart = null;
  core._htmlLoadToken = token;
  core._htmlTrackId = idOf(track);
  if (isNativeEngineFlagOn()) core.emit('html-fallback', { reason, trackId: core._htmlTrackId });
  audio.crossOrigin = hasStreamFlag(url) ? 'anonymous' : null;
  audio.src = /^(file|content):/i.test(url) ? toPageUrl(url) : url;
  audio.load();
  // Also for 0: a load that was overtaken early has left its own.
  audio.currentTime = from;
  core.dueStart = null;
  core.emit('trackchange', track);
  core.engine.elementLoaded();
  core.headStart.after(() => window.LumoraAudioAccess?.bindReporter(audio));
  // A pause while the address was on its way counts too.
  if (!core._wantPlaying) return true;

  const started = await startElement(core, '播放失败');
  if (!overtaken()) return started;
  dropOvertaken(core, run);
  return false;
}

/** A start that a newer load has overtaken must not sound while that one is still on its way. */
function dropOvertaken(core: PlayerCore, { track, token }: LoadRun): void {
  if (core._htmlLoadToken === token) core.audio.pause();
  const trackId = idOf(track);
  probe('player-start.load', { reason: 'stale-play', phase: '', trackId, key: `${trackId || 'na'}:stale` });
}

/** Goes on with the element's track, from its start when it had ended. */
export async function resumeElement(core: PlayerCore, { fromStart, otherwise }: GoOn): Promise<boolean> {
  const { audio } = core;
  if (fromStart || audio.ended || isAtEnd(audio.currentTime, audio.duration)) audio.currentTime = 0;
  return !audio.paused || startElement(core, otherwise);
}

/** During a switch the element still holds the work before. */
export function elementHolds(core: PlayerCore): boolean {
  return core._htmlTrackId === idOf(core.track);
}

/** The end of the buffer around the play head, else of the last piece. */
export function bufferedEnd(audio: HTMLAudioElement): number {
  const { buffered, currentTime } = audio;
  for (let i = 0; i < buffered.length; i++) {
    if (buffered.start(i) <= currentTime && currentTime <= buffered.end(i)) return buffered.end(i);
  }
  return buffered.length ? buffered.end(buffered.length - 1) : 0;
}
