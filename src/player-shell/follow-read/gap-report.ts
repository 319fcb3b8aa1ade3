/** What the log hears of a recording before it goes up: sentences that nobody recorded, seconds without a sound. */
import { probe } from '../../kernel/probe';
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
