/** Voice as the recordings keep it: 16,000 samples a second of 16 bits, one channel. */
const RATE = 16_000;
const HEADER_BYTES = 44;
/** For a sentence whose length nobody tells. */
const GAP_MS = 400;

export type Voice = Int16Array<ArrayBuffer>;

export const silence = (ms: number): Voice => new Int16Array(Math.round((ms * RATE) / 1000));

/** Takes every so many samples; speech needs no better. */
export function toVoice(block: Float32Array, rate: number): Voice {
  const step = rate / RATE;
  return Int16Array.from({ length: Math.floor(block.length / step) }, (_, at) => {
    const sample = Math.max(-1, Math.min(1, block[Math.floor(at * step)]!));
    return sample * (sample < 0 ? 0x8000 : 0x7fff);
  });
}

/** The parts in their order, with silence where one is missing. */
export function toWav(parts: ReadonlyMap<number, Voice>, lengthsMs: number[]): Blob {
  const count = lengthsMs.length || Math.max(-1, ...parts.keys()) + 1;
  const body = Array.from({ length: count }, (_, at) => parts.get(at) ?? silence(lengthsMs[at] ?? GAP_MS));
  const bytes = body.reduce((sum, { byteLength }) => sum + byteLength, 0);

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
  return new Blob([header, ...body], { type: 'audio/wav' });
}
