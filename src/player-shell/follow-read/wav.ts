/** Voice as the recordings keep it: 16,000 samples a second of 16 bits, one channel. */
import type { FollowReadUpload } from '../../kernel/native-bridge';

const RATE = 16_000;
const HEADER_BYTES = 44;
/** For a sentence whose length nobody tells. */
const GAP_MS = 400;
/** What stays below is no sound. */
const SILENCE = 256;

export type Voice = Int16Array<ArrayBuffer>;

export interface Loudness {
  /** The loudest sample. */
  peak: number;
  rms: number;
  /** How many samples can be heard. */
  nz: number;
}

/** How many samples so much time takes. */
export const samplesIn = (ms: number) => Math.round((ms * RATE) / 1000);
export const silence = (ms: number): Voice => new Int16Array(samplesIn(ms));

export const isSilent = ({ peak }: Pick<Loudness, 'peak'>) => peak <= SILENCE;

/** Takes every so many samples; speech needs no better. */
export function toVoice(block: Float32Array, rate: number): Voice {
  const step = rate / RATE;
  return Int16Array.from({ length: Math.floor(block.length / step) }, (_, at) => {
    const sample = Math.max(-1, Math.min(1, block[Math.floor(at * step)]!));
    return sample * (sample < 0 ? 0x8000 : 0x7fff);
  });
}

export function loudnessOf(voice: Voice): Loudness {
  let peak = 0;
  let squares = 0;
  let nz = 0;
  for (const sample of voice) {
    const size = Math.abs(sample);
    if (size > peak) peak = size;
    if (size > SILENCE) nz++;
    squares += size * size;
  }
  return { peak, rms: Math.round(Math.sqrt(squares / (voice.length || 1))), nz };
}

/** The parts in their order, with silence where one is missing or was left early: each line keeps its time. */
export function inOrder(parts: ReadonlyMap<number, Voice>, lengthsMs: number[]): Voice[] {
  const count = lengthsMs.length || Math.max(-1, ...parts.keys()) + 1;
  return Array.from({ length: count }, (_, at) => {
    const part = parts.get(at);
    const least = silence(lengthsMs[at] ?? GAP_MS);
    if (!part || part.length >= least.length) return part ?? least;
    least.set(part);
    return least;
  });
}

/** The first second, the second one, and so on. */
export function secondsOf(parts: Voice[]): Voice[] {
  const whole = new Int16Array(parts.reduce((sum, { length }) => sum + length, 0));
  let end = 0;
  for (const part of parts) {
    whole.set(part, end);
    end += part.length;
  }
  return Array.from({ length: Math.ceil(end / RATE) }, (_, at) => whole.subarray(at * RATE, (at + 1) * RATE));
}

export function toWav(parts: Voice[]): Blob {
  const bytes = parts.reduce((sum, { byteLength }) => sum + byteLength, 0);
  const header = new DataView(new ArrayBuffer(HEADER_BYTES));
  const word = (at: number, text: string) =>
    [...text].forEach((sign, i) => {
      header.setUint8(at + i, sign.charCodeAt(0));
    });
  word(0, 'RIFF');
  header.setUint32(4, HEADER_BYTES - 8 + bytes, true);
  word(8, 'WAVEfmt ');
  header.setUint32(16, 16, true);
  header.setUint16(20, 1, true);
  header.setUint16(22, 1, true);
  header.setUint32(24, RATE, true);
  header.setUint32(28, 2 * RATE, true);
  header.setUint16(32, 2, true);
  header.setUint16(34, 16, true);
  word(36, 'data');
  header.setUint32(40, bytes, true);
  return new Blob([header, ...parts], { type: 'audio/wav' });
}

export function uploadForm(take: FollowReadUpload, wav: Blob): FormData {
  const { workId, cueCount, durationMs, cueMs, kind } = take;
  const fields = { work_id: workId, cue_count: cueCount, duration_ms: durationMs, cue_ms: cueMs, kind };
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.set(name, String(value));
  form.set('file', wav, 'session.wav');
  return form;
}
