import { hasStreamFlag, isOfflinePlayUrl } from './address/play-address';
import { isNativeEngineFlagOn } from './engine-flag';
import type { PlayerCore } from './player-core';

const FFT_SIZE = 256;
const SMOOTHING = 0.72;

/** The sound of the audio element, for those who draw it; null when the page may not read it. */
export function getAnalyser(core: PlayerCore): AnalyserNode | null {
  if (core._usingNative || isNativeEngineFlagOn()) return null;
  if (core._analyser) return core._analyser;
  if (!isReadable(core.audio)) return null;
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

export function resumeAnalyser({ _audioCtx: context }: PlayerCore): void {
  if (context?.state === 'suspended') context.resume().catch(() => {});
}

function isReadable(audio: HTMLAudioElement): boolean {
  const source = audio.currentSrc || audio.src;
  if (!source) return false;
  if (isOfflinePlayUrl(source)) return true;
  if (/audio_proxy\.php/i.test(source) && hasStreamFlag(source)) return true;
  return source.startsWith(`${location.origin}/`);
}
