import type { EnginePcm } from '../../../src/kernel/native-bridge';
import type { Natives } from '../natives';

const EVERY_MS = 50;
const SAMPLES = 64;

type Capturable = HTMLAudioElement & { captureStream?(): MediaStream };

/** Measures how loud the sounding item is, without standing in the way of its sound. */
export class Meter {
  private context: AudioContext | null = null;
  private timer = 0;

  constructor(
    private readonly natives: Natives,
    private readonly told: (pcm: EnginePcm) => void,
  ) {}

  measure(audio: HTMLAudioElement): void {
    this.rest();
    try {
      const stream = (audio as Capturable).captureStream?.();
      if (!stream?.getAudioTracks().length) return;
      this.context = this.natives.newAudioContext();
      const analyser = this.context.createAnalyser();
      analyser.fftSize = 1024;
      this.context.createMediaStreamSource(stream).connect(analyser);
      this.timer = this.natives.setInterval(() => this.told(read(analyser)), EVERY_MS);
    } catch {
      // Sound of another origin can't be measured; it plays all the same.
    }
  }

  rest(): void {
    this.natives.clearInterval(this.timer);
    // A context keeps whatever it has listened to until it is closed.
    void this.context?.close();
    this.context = null;
  }
}

function read(analyser: AnalyserNode): EnginePcm {
  const wave = new Float32Array(analyser.fftSize);
  analyser.getFloatTimeDomainData(wave);
  const square = wave.reduce((sum, value) => sum + value * value, 0) / wave.length;
  const step = wave.length / SAMPLES;
  const samples = Array.from({ length: SAMPLES }, (_, n) =>
    Math.min(255, Math.round(128 + 128 * wave[n * step]!)),
  );
  return { rms: Number(Math.sqrt(square).toFixed(4)), samples };
}
