import { hasStreamFlag, isOfflinePlayUrl } from './address/play-address';
import { isNativeEngineFlagOn } from './engine-flag';
import type { PlayerCore } from './player-core';

const FFT_SIZE = 256;
const SMOOTHING = 0.72;

/** Not every browser can copy the sound. */
type Capturable = HTMLAudioElement & { captureStream?(): MediaStream };

/**
 * The sound of the audio element, for those who draw it; null when the page may not read it. It listens
 * to a copy: an element that is itself routed through a context falls silent with the next address that
 * the page may not read.
 */
export function getAnalyser(core: PlayerCore): AnalyserNode | null {
  const { audio } = core;
  if (core._usingNative || isNativeEngineFlagOn() || !isReadable(audio)) return null;
  // A copy falls silent with its source.
  if (core._analyser && core._analysedLoad === core._htmlLoadToken) return core._analyser;
  try {
    const [copied] = (audio as Capturable).captureStream?.().getAudioTracks() ?? [];
    if (!copied) return null;
    core._audioCtx ??= new AudioContext();
    const analyser = core._audioCtx.createAnalyser();
    analyser.fftSize = FFT_SIZE;
    analyser.smoothingTimeConstant = SMOOTHING;
    core._audioCtx.createMediaStreamSource(new MediaStream([copied])).connect(analyser);
    resumeAnalyser(core);
    core._analysedLoad = core._htmlLoadToken;
    core._analyser = analyser;
    return analyser;
  } catch (error) {
    console.error('The sound can not be analysed', error);
    return null;
  }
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
