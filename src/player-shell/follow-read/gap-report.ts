/** What the log hears of a recording before it goes up: sentences that nobody recorded, seconds without a sound. */
import { probe } from '../../kernel/probe';
import type { SavedTake } from './recorder';
import { isSilent, type Loudness, loudnessOf, secondsOf, type Voice } from './wav';

const at = (all: Loudness[]) => all.flatMap((one, i) => (isSilent(one) ? [i] : [])).join(',');

export function reportGaps(recorded: ReadonlyMap<number, Voice>, parts: Voice[], lengthsMs: number[]): void {
  const n = parts.length;
  const wall = Date.now();
  const about = { n, via: 'web', wall };
  const hit = parts.filter((_, i) => recorded.has(i)).length;
  if (hit < n) {
    const slots = parts.map(({ byteLength }, i) => {
      const kind = recorded.has(i) ? 'file' : 'pad';
      return `${i}:${kind}:${byteLength}:ms=${lengthsMs[i] ?? ''}`;
    });
    const lists = {
      order: [...parts.keys()].join(','),
      slots: slots.join('|').slice(0, 400),
      cueMs: lengthsMs.join(',').slice(0, 120),
    };
    const key = `web-stitch:${wall}`;
    probe('follow-read.stitch', { reason: 'pad', hit, miss: n - hit, ...lists, ...about, key });
  }

  const seconds = secondsOf(parts).map(loudnessOf);
  if (!seconds.some(isSilent)) return;
  const segments = parts.map(loudnessOf);
  const segs = segments.map(
    ({ peak, rms, nz }, i) => `${i}:pk=${peak},rms=${rms},nz=${nz},b=${parts[i]!.byteLength}`,
  );
  const sec = seconds.map(({ peak, rms, nz }, i) => `${i}:${peak},${rms},${nz}`);
  probe('follow-read.wav-check', {
    reason: 'quiet',
    segs: segs.join('|').slice(0, 400),
    silent: at(segments),
    sec: sec.join('|').slice(0, 900),
    secSilent: at(seconds),
    ...about,
    key: `web-wav:${wall}`,
  });
}

/** The same, as far as the phone's own recorder tells it. */
export function reportPhoneGaps(
  { order, slots, wavSeg, silent, wavSec, secSilent }: SavedTake,
  n: number,
): void {
  const wall = Date.now();
  const cut = (text: string | undefined, length: number) => String(text ?? '').slice(0, length);
  const joined = { order: cut(order, 180), slots: cut(slots, 400) };
  probe('follow-read.stitch', { reason: 'save', n, ...joined, wall, key: `stitch-save:${wall}` });
  if (!wavSec) return;
  const loudness = { segs: cut(wavSeg, 400), silent, sec: cut(wavSec, 900), secSilent };
  const reason = secSilent ? 'quiet' : 'ok';
  probe('follow-read.wav-check', { reason, n, ...loudness, via: 'native', wall, key: `wav:${wall}` });
}
