import { hasStreamFlag, isOfflinePlayUrl } from './address/play-address';
import { isNativeEngineFlagOn } from './engine-flag';
import type { PlayerCore } from './player-core';

const FFT_SIZE = 256;
const SMOOTHING = 0.72;

/** Not every browser can copy the sound. */
type Capturable = HTMLAudioElement & { captureStream?(): MediaStream };

/**
 * The sound of the audio element, for those who draw it. It listens to a copy: an element that is itself
 * routed through a context falls silent with the next address that the page may not read.
 */
export class SoundAnalyser {
  private context: AudioContext | null = null;
  private stream: MediaStream | undefined;
  private copy: { sound: MediaStreamTrack; node: AnalyserNode } | null = null;

  constructor(private readonly core: PlayerCore) {}

  /** Null when the page may not read the sound. */
  node(): AnalyserNode | null {
    const { _usingNative, audio } = this.core;
    if (_usingNative || isNativeEngineFlagOn() || !isReadable(audio)) return null;
    try {
      // One that is asked for after the end of a sound stays silent while that is played again.
      if (!audio.ended) this.stream ??= (audio as Capturable).captureStream?.();
      const sound = this.latestTrack();
      // Until it is played again there is none.
      if (!sound || this.copy?.sound === sound) return this.copy?.node ?? null;
      // A context keeps, and goes on computing, whatever it has listened to, until it is closed.
      this.context?.close().catch(() => {});
      this.context = new AudioContext();
      const node = this.context.createAnalyser();
      node.fftSize = FFT_SIZE;
      node.smoothingTimeConstant = SMOOTHING;
      this.context.createMediaStreamSource(new MediaStream([sound])).connect(node);
      this.resume();
      this.copy = { sound, node };
      return node;
    } catch (error) {
      console.error('The sound can not be analysed', error);
      return null;
    }
  }

  /** The element gives every stream that it was ever asked for a track of each later sound: one must do. */
  private latestTrack(): MediaStreamTrack | undefined {
    const live = this.stream?.getAudioTracks().filter(({ readyState }) => readyState === 'live') ?? [];
    const latest = live.pop();
    for (const former of live) {
      former.stop();
      this.stream!.removeTrack(former);
    }
    return latest;
  }

  resume(): void {
    if (this.context?.state === 'suspended') this.context.resume().catch(() => {});
  }
}

function isReadable(audio: HTMLAudioElement): boolean {
  const source = audio.currentSrc || audio.src;
  if (!source || audio.readyState === HTMLMediaElement.HAVE_NOTHING) return false;
  if (isOfflinePlayUrl(source)) return true;
  if (/audio_proxy\.php/i.test(source) && hasStreamFlag(source)) return true;
  return source.startsWith(`${location.origin}/`);
}
