/** What the log hears of a recording before it goes up: sentences that nobody recorded, seconds without a sound. */
import { probe } from '../../kernel/probe';
import type { HeldParts, SavedTake } from './recorder';
import { isSilent, type Loudness, loudnessOf, secondsOf, type Voice } from './wav';

/**
 * Positions of the silent entries, counted from 0: if the second and the fourth are silent, the
 * answer is "1,3". Empty when none is.
 */
const at = (all: Loudness[]) => all.flatMap((one, i) => (isSilent(one) ? [i] : [])).join(',');

const cut = (text: string | undefined, length: number) => String(text ?? '').slice(0, length);

export function reportParts({ n, lens, order, wave, dir, sort = 'name' }: HeldParts): void {
  const wall = Date.now();
  // Takes the size of the last part from the full list, since the cut one below may have lost its
  // end: "p-0.pcm=3200,p-1.pcm=6400" gives "6400".
  const lastB = /p-\d+\.pcm=(\d+)$/.exec(lens ?? '')?.[1] ?? '';
  const lists = { lens: cut(lens, 180), order: cut(order, 180), wave: cut(wave, 240), dir: cut(dir, 160) };
  const about = { n, sort, lastB, how: 'hasParts-list-files', via: 'hasParts', wall };
  probe('follow-read.stitch', { reason: n > 0 ? 'ok' : 'empty', ...about, ...lists, key: `stitch:${wall}` });
}

/**
 * Expects one part for each sentence, in order, with the recordings keyed by the same positions. A
 * position without a recording is reported as a pad.
 */
export function reportGaps(recorded: ReadonlyMap<number, Voice>, parts: Voice[], lengthsMs: number[]): void {
  const n = parts.length;
  const wall = Date.now();
  const about = { n, via: 'web', wall };
  // With three parts and recordings for 0 and 2, hit is 2 and miss is 1, and the reason becomes
  // pad. These counts stay complete even where the slots list is cut short.
  const hit = parts.filter((_, i) => recorded.has(i)).length;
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
  probe('follow-read.stitch', {
    reason: hit < n ? 'pad' : 'ok',
    hit,
    miss: n - hit,
    ...lists,
    ...about,
    key,
  });

  // Loudness is taken twice, by second and by sentence. Only a silent second makes the reason
  // quiet; silent sentences are just listed.
  const seconds = secondsOf(parts).map(loudnessOf);
  const segments = parts.map(loudnessOf);
  const segs = segments.map(
    ({ peak, rms, nz }, i) => `${i}:pk=${peak},rms=${rms},nz=${nz},b=${parts[i]!.byteLength}`,
  );
  const sec = seconds.map(({ peak, rms, nz }, i) => `${i}:${peak},${rms},${nz}`);
  probe('follow-read.wav-check', {
    reason: seconds.some(isSilent) ? 'quiet' : 'ok',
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
  const joined = { order: cut(order, 180), slots: cut(slots, 400) };
  probe('follow-read.stitch', { reason: 'save', n, ...joined, wall, key: `stitch-save:${wall}` });
  const loudness = { segs: cut(wavSeg, 400), silent, sec: cut(wavSec, 900), secSilent };
  // Missing figures by second come first: without them nothing can be said about silence, so the
  // record must not read ok.
  const reason = !wavSec ? 'no-sec' : secSilent ? 'quiet' : 'ok';
  probe('follow-read.wav-check', { reason, n, ...loudness, via: 'native', wall, key: `wav:${wall}` });
}
