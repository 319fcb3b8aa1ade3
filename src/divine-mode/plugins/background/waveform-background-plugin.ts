/** Coloured ink that blooms on black with the loudness of the reading. */
import { clamp } from '../../../kernel/clamp';
import { type Colour, hsvToRgb, NO_COLOUR, parseColour, rgbToHsv } from '../../../kernel/colour';
import type { DivineModeManager } from '../../manager';
import { wantsStillness } from '../../page-marks';
import { playerCore } from '../../player-core';
import type { DivinePluginContext } from '../../plugin';
import { readableShare } from './fog/fog-theme';
import { backgroundMeta, baseColourOf, LayerPlugin } from './shared/layer-plugin';
import { fullCanvas, pixelRatio, runFrames, StageLayer } from './shared/stage-layer';

const BINS = 48;
const HUES = [0, 42, -38, 96, -72];
const BLOB = [
  [0, 1],
  [0.22, 0.55],
  [0.55, 0.16],
  [1, 0],
] as const;
/** By then the last ink has faded, and a black canvas needs no more paint. */
const FADED_FRAMES = 60;
/**
 * Measured on this.time, which gains 0.016 per frame, so it means 125 drawn frames rather than
 * clock seconds.
 */
const ASK_AGAIN_SEC = 2;
/** How loud the reading seems, and for how many frames, where nothing may move or nothing can be heard. */
const STILL = { amp: 0.35, frames: 12 };

/** As "r, g, b". */
function shiftHue({ r, g, b }: Colour, degrees: number): string {
  // Hue is a fraction of a turn. The + 1 keeps the sum positive before the remainder: hue 0.05
  // shifted by -72 degrees is 0.05 - 0.2 + 1, so 0.85.
  const [hue, saturation, value] = rgbToHsv(r, g, b);
  return hsvToRgb((hue + degrees / 360 + 1) % 1, saturation, value)
    .map(Math.round)
    .join();
}

function deepHue({ r, g, b }: Colour, degrees: number): string {
  // The base's own brightness is dropped in favour of full value, and its saturation is tripled up
  // to 0.7. A grey base has saturation 0 and stays grey at each shift. Channels run from 0 to 1
  // here until the final 255.
  const [hue, saturation] = rgbToHsv(r, g, b);
  const full = hsvToRgb((hue + degrees / 360 + 1) % 1, Math.min(0.7, saturation * 3), 1);
  return `rgb(${full.map(channel => Math.floor(channel * readableShare(full) * 255))})`;
}

/**
 * Below the 0.02 gate, noise counts as silence, and NaN fails the test too. An rms of 0.2 at half
 * volume gives 0.24.
 */
const level = (rms: number, volume = 1) => (rms > 0.02 ? Math.min(1, rms * 2.4 * volume) : 0);

export class WaveformBackgroundPlugin extends LayerPlugin {
  static override meta = backgroundMeta('waveform-background', '彩色墨水随音量晕染');

  layer: StageLayer | null = null;
  time = 0;
  amp = 0;
  baseColor = NO_COLOUR;
  /**
   * The latest waveform as bytes around 128. Null tells refreshSmooth to let the curve sink to
   * flat.
   */
  private tdata: Uint8Array<ArrayBuffer> | null = null;
  private readonly smooth = new Float32Array(BINS);
  private quietFrames = 0;
  private askAgainAt = 0;
  /** The page plays what it can't listen to: the ink lies still. */
  private isDeaf = false;
  private lieStill = () => {};

  protected build(manager: DivineModeManager, context: DivinePluginContext): void {
    this.baseColor = baseColourOf(manager, context);
    const base = parseColour(this.baseColor) ?? parseColour(NO_COLOUR)!;
    const layer = (this.layer = new StageLayer('lmr-waveform-layer'));
    const canvas = layer.element.appendChild(fullCanvas());
    layer.element.style.background = '#000';
    const brush = canvas.getContext('2d', { alpha: false });
    if (!brush) return;
    // Ink adds up to white under a loud voice, and the words are white: it is seen through its own deep colours.
    layer.element.style.backgroundImage = `linear-gradient(100deg, ${[-72, -38, 0, 42, 96].map(degrees => deepHue(base, degrees))})`;
    canvas.style.mixBlendMode = 'multiply';
    // Of radius 1, so that five gradients serve every blob of every frame.
    const palette = HUES.map(degrees => {
      const ink = brush.createRadialGradient(0, 0, 0, 0, 0, 1);
      for (const [at, alpha] of BLOB) ink.addColorStop(at, `rgba(${shiftHue(base, degrees)}, ${alpha})`);
      return ink;
    });
    const isStill = wantsStillness();
    // A first guess from what the browser offers. readAmp corrects it once there is PCM or a
    // loaded work to ask about.
    this.isDeaf = !window.LmrPlayerCore?.usesNativeEngine() && !('captureStream' in Audio.prototype);
    const syncSize = () => {
      // Setting a canvas size wipes it, so still ink has to be painted again here. The passes add
      // up light, and as time stands still they all land on the same spots.
      canvas.width = Math.floor(layer.size.width * pixelRatio());
      canvas.height = Math.floor(layer.size.height * pixelRatio());
      const frames = isStill || this.isDeaf ? STILL.frames : 0;
      for (let frame = 0; frame < frames; frame++) this.paintInk(brush, palette, STILL.amp);
    };
    // Kept so that drawFrame can wipe the canvas and lay still ink at the moment the sound turns
    // out to be unreachable.
    this.lieStill = syncSize;
    syncSize();
    layer.onResize(syncSize);
    if (!isStill) layer.whileShown(() => runFrames(() => this.drawFrame(brush, palette)));
  }

  cleanup(): void {
    this.layer?.remove();
    this.layer = this.tdata = null;
    this.smooth.fill(0);
  }

  /**
   * Returns a loudness from 0 to 1 and, on the way, updates tdata and isDeaf, which drawFrame
   * relies on right afterwards. Native PCM comes first, then the analyser of the audio element.
   */
  readAmp(): number {
    const core = playerCore();
    const audio = core?.audio;
    const playing = (audio?.src && !audio.paused && !audio.ended) || core?.getState().playing;
    const pcm = playing && core?.getNativePcm();
    if (pcm) {
      this.isDeaf = false;
      const { samples } = pcm;
      if (samples?.length) {
        // A byte array wraps, so 300 would turn into 44 without the clamp. Values that aren't
        // finite become 128, the middle line of silence.
        this.samples(samples.length).set(
          Array.from(samples, byte => (Number.isFinite(byte) ? clamp(byte, 0, 255) : 128)),
        );
      }
      return level(Number(pcm.rms));
    }
    // Written as a negated comparison, so that a volume of NaN also counts as silent.
    if (!playing || !audio || audio.muted || !(audio.volume > 0.001)) {
      this.tdata = null;
      return 0;
    }
    if (this.time < this.askAgainAt) return 0;
    const analyser = core?.getAnalyser();
    // A work that has yet to arrive has no sound to listen to.
    if (audio.readyState >= audio.HAVE_CURRENT_DATA) this.isDeaf = !analyser;
    if (!analyser) {
      // A core that fails to make one tries anew, and logs it, each time it is asked.
      this.askAgainAt = this.time + ASK_AGAIN_SEC;
      return 0;
    }
    const bytes = this.samples(analyser.fftSize);
    analyser.getByteTimeDomainData(bytes);
    let power = 0;
    // 128 is the zero line of the bytes. If each byte were 192, the root mean square would be 64,
    // or 0.5 after the division by 128, which level lifts to the full 1 at full volume.
    for (let at = 0; at < bytes.length; at++) power += (bytes[at]! - 128) * (bytes[at]! - 128);
    return level(Math.sqrt(power / bytes.length) / 128, audio.volume);
  }

  private samples(count: number): Uint8Array<ArrayBuffer> {
    // The buffer is reused while the length stays the same, so what it holds lasts only until the
    // next reading.
    if (this.tdata?.length !== count) this.tdata = new Uint8Array(count);
    return this.tdata;
  }

  private refreshSmooth(): void {
    const { tdata, smooth } = this;
    const n = tdata?.length ?? 0;
    for (let bin = 0; bin < BINS; bin++) {
      // With 2048 samples, bin 0 covers 0 to 42 and bin 1 starts at 42, so neighbours can share a
      // sample. The last bin would reach 2048 and is held to 2047. Without samples last is -1, so
      // the inner loop never touches the null tdata.
      const first = Math.floor((bin * n) / BINS);
      const last = Math.min(n - 1, Math.floor(((bin + 1) * n) / BINS));
      let sum = 0;
      for (let at = first; at <= last; at++) sum += tdata![at]! - 128;
      // Moves 32% of the way to the bin's mean per frame, or loses 18% of its height when there
      // are no samples. The curve glides instead of jumping.
      smooth[bin]! += n > 1 ? (sum / 128 / (last - first + 1) - smooth[bin]!) * 0.32 : -smooth[bin]! * 0.18;
    }
  }

  private sampleSmooth(nx: number): number {
    const place = clamp(nx, 0, 1) * (BINS - 1);
    // Capped so that a right neighbour exists. At nx 1 the place is 47, the bin 46 and the
    // fraction 1, which gives the last value exactly. At 0.5 it is halfway between bins 23 and 24.
    const bin = Math.min(BINS - 2, Math.floor(place));
    return this.smooth[bin]! + (this.smooth[bin + 1]! - this.smooth[bin]!) * (place - bin);
  }

  private drawFrame(brush: CanvasRenderingContext2D, palette: CanvasGradient[]): void {
    const { width, height } = brush.canvas;
    this.time += 0.016;
    // Read before readAmp, which may change it. The still picture is then laid once, on the
    // change, and left alone in the frames after.
    const wasDeaf = this.isDeaf;
    const target = this.readAmp();
    if (this.isDeaf) {
      this.quietFrames = 0;
      if (!wasDeaf) this.lieStill();
      return;
    }
    // Silence pulls the level down by 42% a frame, while sound moves it by 22%: from 0 towards 1
    // it goes 0.22, then 0.39.
    this.amp += (target - this.amp) * (target < 0.01 ? 0.42 : 0.22);
    // Easing alone would approach zero without settling there.
    if (this.amp < 0.004) this.amp = 0;
    const { amp } = this;
    this.refreshSmooth();
    this.quietFrames = amp < 0.01 ? this.quietFrames + 1 : 0;
    if (this.quietFrames > FADED_FRAMES) return;
    // A thin black veil fades the older ink instead of erasing it, which leaves the trails. Near
    // silence the veil is thicker, so the rest clears sooner.
    brush.fillStyle = `rgba(0, 0, 0, ${amp < 0.012 ? 0.2 : 0.075})`;
    brush.fillRect(0, 0, width, height);
    if (amp >= 0.01) this.paintInk(brush, palette, amp);
  }

  private paintInk(brush: CanvasRenderingContext2D, palette: CanvasGradient[], amp: number): void {
    const { width: w, height: h } = brush.canvas;
    const { time: t } = this;
    const { sin, cos } = Math;
    const spread = h * (0.08 + 0.3 * amp);
    const paintBlob = (x: number, lift: number, radius: number, colour: number, alpha: number) => {
      // Maps the square from -1 to 1, and the unit gradient in it, onto the blob. x is a share of
      // the width, but the radius is a share of the height on both axes, so blobs stay round on a
      // wide canvas.
      brush.setTransform(radius * h, 0, 0, radius * h, x * w, 0.52 * h + lift * spread);
      brush.globalAlpha = alpha;
      brush.fillStyle = palette[colour % 5]!;
      brush.fillRect(-1, -1, 2, 2);
    };
    // The restore at the end matters to the next frame: its veil needs the plain transform, full
    // alpha and normal blending, or it would miss part of the canvas and darken nothing.
    brush.save();
    brush.globalCompositeOperation = 'lighter';
    // Eight blobs stand evenly across the width and follow the curve at their own place, with slow
    // sines so that they sway even when the curve is flat.
    for (let i = 0; i < 8; i++) {
      const nx = (i + 0.5) / 8;
      const env = this.sampleSmooth(nx);
      const drift = sin(0.48 * t + 1.17 * i) * 0.22 + cos(0.31 * t + 0.7 * i) * 0.1;
      const local = Math.min(1, Math.abs(env) * 1.35 + amp * 0.65);
      const radius = (0.11 + 0.2 * amp) * (0.7 + 0.55 * local);
      paintBlob(nx + sin(0.19 * t + i) * 0.02, env + drift, radius, i, 0.09 + 0.16 * amp * local);
    }
    // Five smaller blobs wander between 12% and 88% of the width, and pick up the curve wherever
    // they happen to be.
    for (let j = 0; j < 5; j++) {
      const nx = 0.5 + 0.38 * sin(0.17 * t + 1.9 * j);
      const lift = this.sampleSmooth(nx) * 0.7 + sin(0.4 * t + 2.3 * j) * 0.35;
      paintBlob(nx, lift, 0.07 + 0.12 * amp, j + 2, 0.06 + 0.1 * amp);
    }
    brush.restore();
  }
}
