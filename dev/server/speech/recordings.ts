import { Reply } from '../exchange';
import type { Library } from '../library/library';
import { parseRange } from '../static-files';
import type { Cue } from './timeline';
import { SAMPLE_RATE, type Voice } from './voice';
import { SILENCE, waveHeader } from './wave';

/** Readings of the works. Their length is known beforehand, so an answer starts with its first sentence. */
export class Recordings {
  constructor(
    private readonly library: Library,
    private readonly voice: Voice,
  ) {}

  /** Speaks the beginning ahead of the player's request. */
  warm(workId: number): void {
    const cue = this.library.cues(workId)[0];
    if (cue) this.voice.speak(cue.spoken).catch(() => {});
  }

  answer(workId: number, range: string | undefined): Reply {
    const cues = this.library.cues(workId);
    const samples = cues[cues.length - 1]?.to ?? 0;
    const header = waveHeader(samples, SAMPLE_RATE);
    const size = header.length + samples;
    const wanted = parseRange(range, size);
    const { from, to } = wanted ?? { from: 0, to: size - 1 };
    return new Reply(this.read(cues, header, from, to + 1), {
      status: wanted ? 206 : 200,
      type: 'audio/wav',
      headers: {
        // An address names one sound for as long as it lives.
        'cache-control': 'private, max-age=3600',
        'accept-ranges': 'bytes',
        'content-length': to - from + 1,
        ...(wanted && { 'content-range': `bytes ${from}-${to}/${size}` }),
      },
    });
  }

  /** The bytes from `from` to before `to`, sentence by sentence, the next one spoken while this one is sent. */
  private async *read(cues: Cue[], header: Buffer, from: number, to: number): AsyncGenerator<Uint8Array> {
    if (from < header.length) yield header.subarray(from, to);
    const first = from - header.length;
    const end = to - header.length;
    const wanted = cues.filter(cue => cue.to > first && cue.from < end);
    for (const [index, cue] of wanted.entries()) {
      const sound = await this.voice.speak(cue.spoken);
      const next = wanted[index + 1];
      if (next) this.voice.speak(next.spoken).catch(() => {});
      const piece = Buffer.alloc(cue.to - cue.from, SILENCE);
      sound.copy(piece);
      yield piece.subarray(Math.max(0, first - cue.from), end - cue.from);
    }
  }
}
