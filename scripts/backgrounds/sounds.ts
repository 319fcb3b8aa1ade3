/** Makes the three loops anew from noise and sines: `npx tsx scripts/backgrounds/sounds.ts`. Needs `lame`. */
import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { random } from './scenes';

const RATE = 22_050;
const SECONDS = 20;
const LENGTH = RATE * SECONDS;
/** The loops stay below a half, so they can be doubled. */
const PEAK = 2 * 32_767;
const FADE = RATE * 0.004;
const sine = (hertz: number, t: number) => Math.sin(2 * Math.PI * hertz * t);
const swell = (times: number, t: number) => sine(times / 2 / SECONDS, t) ** 2;

/** Noise around a pitch. */
function band(hertz: number, width: number): () => number {
  const pole = Math.exp((-Math.PI * width) / RATE);
  const turn = 2 * pole * Math.cos((2 * Math.PI * hertz) / RATE);
  const gain = Math.sqrt((1 - pole ** 2) * (1 - (turn / (1 + pole ** 2)) ** 2));
  let [last, before] = [0, 0];
  return () => {
    [last, before] = [gain * (random() * 2 - 1) + turn * last - pole ** 2 * before, last];
    return last;
  };
}

function cricket(hertz: number, chirps: number, t: number): number {
  const within = (t + hertz) % (SECONDS / chirps);
  return within < 0.16 ? sine(12.5, within) ** 4 * sine(hertz, t) : 0;
}

const [air, hiss, near, far, snap] = [
  band(120, 300),
  band(1500, 3000),
  band(4300, 500),
  band(3300, 700),
  band(2200, 2600),
];
let crackle = 0;

const LOOPS: Record<string, (t: number) => number> = {
  xiaye: t =>
    0.012 * air() +
    0.06 * cricket(4100.3, 24, t) * swell(2, t) +
    0.03 * cricket(3620.1, 31, t) +
    0.015 * cricket(4700.6, 43, t),
  chanming: t =>
    0.012 * air() +
    0.035 * near() * swell(3, t) * (0.6 + 0.4 * sine(42, t)) +
    0.02 * far() * swell(2, t) * (0.6 + 0.4 * sine(29, t)),
  'fireplace-loop-original-noise': t => {
    crackle = random() < 9 / RATE ? random() ** 3 : crackle * 0.992;
    return 0.045 * air() * (0.7 + 0.3 * swell(7, t)) + 0.004 * hiss() + 0.3 * crackle * snap();
  },
};

for (const [name, sound] of Object.entries(LOOPS)) {
  // A player leaves a tiny gap where an MP3 starts again: both ends meet it at zero, so nothing clicks.
  const samples = Int16Array.from(
    { length: LENGTH },
    (_, at) => PEAK * sound(at / RATE) * Math.min(1, at / FADE, (LENGTH - 1 - at) / FADE),
  );
  const file = fileURLToPath(new URL(`../../public/zanfer-assets/sound/${name}.mp3`, import.meta.url));
  // At a fixed rate this low a frame has no room for the tag that tells players to skip the encoder's padding.
  execFileSync('lame', [...'--quiet -r -s 22.05 -m m --abr 32 -'.split(' '), file], { input: samples });
}
