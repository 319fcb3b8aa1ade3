import { onNative } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { WorkTrack } from '../../kernel/work';
import type { PlayerCore } from './player-core';
import { hasStreamFlag, idOf, isNativeEngineFlagOn, isOfflinePlayUrl } from './player-utils';

const NEEDS_PRESS = '浏览器限制自动播放，请点击播放';
const FFT_SIZE = 256;
const SMOOTHING = 0.72;

/** A start that a pause or another source cut off. */
export function isIgnorableStart(error: unknown): boolean {
  const { name, message } = (error ?? {}) as Partial<Error>;
  return name === 'AbortError' || /no supported source|interrupted by a new load/i.test(message ?? '');
}

export function startError(error: unknown, otherwise: string): string {
  return (error as Error)?.name === 'NotAllowedError' ? NEEDS_PRESS : otherwise;
}

/** Gives a track to the page's audio element. False: it was overtaken, or it didn't start. */
export async function loadHtml(
  core: PlayerCore,
  track: WorkTrack,
  url: string,
  token: number,
  autoplay: boolean,
): Promise<boolean> {
  if (token !== core._loadToken) return false;
  if (autoplay) core._wantPlaying = true;
  if (core._usingNative) core.engine.leave();

  const { audio } = core;
  core._htmlLoadToken = token;
  core._htmlTrackId = idOf(track);
  audio.crossOrigin = hasStreamFlag(url) ? 'anonymous' : null;
  audio.src = url;
  audio.load();
  core.emit('trackchange', track);
  core.engine.elementLoaded();
  window.LumoraAudioAccess?.bindReporter(audio);
  if (!autoplay && !core._wantPlaying) return true;

  try {
    await audio.play();
  } catch (error) {
    if (token === core._loadToken) {
      if (!isIgnorableStart(error)) core.emit('error', startError(error, '播放失败'));
      return false;
    }
  }
  if (token === core._loadToken) return true;
  dropOvertaken(core, track, token);
  return false;
}

/** A start that a newer load has overtaken must not sound while that one is still on its way. */
function dropOvertaken(core: PlayerCore, track: WorkTrack, token: number): void {
  if (core._htmlLoadToken === token) core.audio.pause();
  const trackId = idOf(track);
  probe('player-start.load', { reason: 'stale-play', phase: '', trackId, key: `${trackId || 'na'}:stale` });
}

export function pauseHtml(core: PlayerCore): void {
  core.audio.pause();
}

/** The end of the buffer around the play head, else of the last piece. */
export function bufferedEnd(audio: HTMLAudioElement): number {
  const { buffered, currentTime } = audio;
  for (let i = 0; i < buffered.length; i++) {
    if (buffered.start(i) <= currentTime && currentTime <= buffered.end(i)) return buffered.end(i);
  }
  return buffered.length ? buffered.end(buffered.length - 1) : 0;
}

/** Turns what the element tells into the player's events, while it is the engine in use. */
export function bindElement(core: PlayerCore): void {
  const { audio } = core;
  const listen = (event: string, tell: () => void) =>
    audio.addEventListener(event, () => {
      if (!core._usingNative) tell();
    });
  const tellTime = () => core.emit('timeupdate', audio.currentTime, audio.duration);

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
  listen('error', () => {
    const code = audio.error?.code ?? 0;
    const overtaken = core._htmlLoadToken !== 0 && core._htmlLoadToken !== core._loadToken;
    if (code === MediaError.MEDIA_ERR_ABORTED || !audio.hasAttribute('src') || overtaken) return;
    core.emit('error', code ? `音频播放失败（${code}）` : '音频播放失败');
  });
}

export function bindPage(core: PlayerCore): void {
  const back = () => core.engine.foreground();
  window.addEventListener('pagehide', () => core.engine.pageHidden());
  window.addEventListener('pageshow', back);
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') back();
  });
  onNative('Lifecycle', 'appStateChange', ({ isActive }) => isActive && back());
  onNative('Lifecycle', 'resume', back);
}

function isAnalysable(audio: HTMLAudioElement): boolean {
  const source = audio.currentSrc || audio.src;
  if (!source) return false;
  if (isOfflinePlayUrl(source)) return true;
  if (/audio_proxy\.php/i.test(source) && hasStreamFlag(source)) return true;
  try {
    return new URL(source, location.href).origin === location.origin;
  } catch {
    return false;
  }
}

function resumeAnalyser({ _audioCtx: context }: PlayerCore): void {
  if (context?.state === 'suspended') context.resume().catch(() => {});
}

export function getAnalyser(core: PlayerCore): AnalyserNode | null {
  if (core._usingNative || isNativeEngineFlagOn()) return null;
  if (core._analyser) return core._analyser;
  if (!isAnalysable(core.audio)) return null;
  try {
    core._audioCtx ??= new AudioContext();
    // An element can be routed only once, and sounds through the context from then on.
    core._mediaSource ??= core._audioCtx.createMediaElementSource(core.audio);
    const analyser = core._audioCtx.createAnalyser();
    analyser.fftSize = FFT_SIZE;
    analyser.smoothingTimeConstant = SMOOTHING;
    core._mediaSource.connect(analyser).connect(core._audioCtx.destination);
    resumeAnalyser(core);
    core._analyser = analyser;
  } catch (error) {
    console.error('The sound can not be analysed', error);
  }
  return core._analyser;
}
