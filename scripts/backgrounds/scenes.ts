/** The backgrounds as SVG. An upright phone shows their middle third, so that is where things stand. */
export const [WIDTH, HEIGHT] = [1600, 1200];

/**
 * The state is shared by everything that imports `random`. A fixed start makes the same calls in
 * the same order give the same results, so one more call in between shifts all that follow.
 */
let seed = 7_654_321;
/**
 * The modulus is prime and the seed isn't zero, so the state never falls to zero and the result
 * stays strictly between 0 and 1. The product stays far below 2^53, so it is exact.
 */
export const random = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;

const many = (count: number, draw: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => draw(at)).join('');
/**
 * Spreads the colours evenly: three of them stand at 0, 0.5 and 1. It needs at least two, since a
 * single one would divide zero by zero.
 */
const stops = (colours: string[]) =>
  many(colours.length, at => `<stop offset="${at / (colours.length - 1)}" stop-color="${colours[at]}"/>`);
const fade = (id: string, ...colours: string[]) =>
  `<linearGradient id="${id}" x2="0" y2="1">${stops(colours)}</linearGradient>`;
const box = (x: number, y: number, width: number, height: number, fill: string, more = '') =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" fill="${fill}" ${more}/>`;
const oval = (x: number, y: number, rx: number, ry: number, fill: string, more = '') =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}" ${more}/>`;
/**
 * The id comes from the centre, so two halos in one picture need different centres. The colour
 * must have six hex digits, because two more for the opacity are appended to it.
 */
const halo = (x: number, y: number, rx: number, ry: number, colour: string, alpha: string) =>
  `<radialGradient id="h${x}-${y}">${stops([colour + alpha, `${colour}00`])}</radialGradient>${oval(x, y, rx, ry, `url(#h${x}-${y})`)}`;
const scene = (ground: string[], ...parts: string[]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}">${fade('ground', ...ground)}${box(0, 0, WIDTH, HEIGHT, 'url(#ground)')}${parts.join('')}</svg>`;

/**
 * `y` is the mean height and also shifts the waves and names the gradient, so two ridges of one
 * picture need different values. The three sines add up to at most 1.64, so a rise of 34 keeps the
 * ridge within 56 of `y`.
 */
function hills(y: number, rise: number, ...colours: string[]): string {
  const lift = (x: number) =>
    Math.sin(x / 130 + y) + 0.5 * Math.sin(x / 57 + 2 * y) + 0.14 * Math.sin(x / 19 + y);
  // 321 points, 5 apart, run from 0 to 1600, the full width. A wider scene needs more of them.
  const ridge = many(321, at => `L${at * 5} ${y - rise * lift(at * 5)}`);
  return `${fade(`r${y}`, ...colours)}<path d="M0 ${HEIGHT}${ridge}V${HEIGHT}z" fill="url(#r${y})"/>`;
}

/**
 * The parts are painted in order, and the group that tilts the bright band opens in one part and
 * closes in a later one. The sum of two random numbers gathers the small stars near the band's
 * middle line, at most 170 away from it.
 */
export const night = () =>
  scene(
    ['#050a18', '#0b1630', '#18284a', '#33496f', '#33496f'],
    `<g transform="rotate(-52 800 400)">${halo(800, 400, 900, 170, '#8f9fe0', '30')}`,
    many(1500, () =>
      oval(
        random() * WIDTH,
        400 + (random() + random() - 1) * 170,
        0.8,
        0.8,
        '#dfe6ff',
        `opacity="${random() * 0.6}"`,
      ),
    ),
    '</g>',
    many(500, () => oval(random() * WIDTH, random() * 900, 0.9, 0.9, '#fff', `opacity="${random() * 0.6}"`)),
    hills(990, 34, '#1b2a49', '#2a3d60'),
    hills(1051, 30, '#101b33', '#1b2a49'),
    hills(1124, 22, '#070d1c', '#050914'),
  );

/**
 * The last colour of the hills is that of the ground's lower end, so their feet dissolve into
 * mist. Where it stands twice, the fading is over halfway down.
 */
export const ink = () =>
  scene(
    ['#f6f2e8', '#efebe0'],
    oval(940, 250, 40, 40, '#c8553d', 'opacity=".7"'),
    hills(800, 52, '#b9c1bd', '#efebe0', '#efebe0'),
    hills(893, 58, '#8e9a96', '#efebe0', '#efebe0'),
    hills(1004, 44, '#66736f', '#e2e0d6', '#efebe0'),
    '<path d="M690 1120q50 22 104-4q-52 8-104 4zm44 0l8-24l10 24zM700 330q10-10 18 2q8-12 20-6q-14 0-20 11q-6-11-18-7z" fill="#2b3331"/>',
  );

/**
 * The path starts at its foot, so a larger scale makes a flame grow upwards from the same spot.
 */
const flame = (x: number, scale: number, colour: string) =>
  `<path transform="translate(${x} 985) scale(${scale})" d="M0 0C-44-4-52-50-26-84c4 16 12 20 16 20C-16-104 4-136 22-152c-4 34 34 52 34 96C56-20 30 0 0 0z" fill="${colour}" opacity=".8"/>`;

/**
 * The wall has 24 rows of 15 bricks, and the odd rows are shifted by 58, half a step. The opacity
 * grows with the index: its factor is 0 at the first brick and about 0.35 at number 180, so the
 * wall gets lighter towards the fire.
 */
export const hearth = () =>
  scene(
    ['#140b09', '#24130e'],
    many(24 * 15, at =>
      box(
        (at % 15) * 116 - (Math.floor(at / 15) % 2) * 58,
        Math.floor(at / 15) * 44,
        111,
        39,
        '#6b3520',
        `rx="4" opacity="${(0.2 + random() * 0.25) * (at / 360) ** 1.5}"`,
      ),
    ),
    halo(800, 900, 640, 560, '#c8632a', '60'),
    '<path d="M590 1030V810q0-100 210-100t210 100v220z" fill="#120806" stroke="#5c2f1c" stroke-width="30"/>',
    box(0, 1026, WIDTH, 174, '#1c0f0b'),
    box(530, 1020, 540, 26, '#4a2718', 'rx="6"'),
    halo(800, 930, 210, 200, '#e2642a', 'a0'),
    halo(800, 1100, 380, 70, '#e2642a', '48'),
    '<filter id="soft" x="-30%" y="-30%" width="160%" height="160%"><feGaussianBlur stdDeviation="6"/></filter>',
    `<g filter="url(#soft)">${flame(745, 0.95, '#c8481c') + flame(850, 0.85, '#c8481c') + flame(795, 1.45, '#d8621f') + flame(797, 0.7, '#f2a04c')}</g>`,
    [5, -6]
      .map(turn =>
        box(
          680,
          982,
          240,
          28,
          '#2a1611',
          `rx="14" stroke="#7a3416" stroke-width="2" transform="rotate(${turn} 800 996)"`,
        ),
      )
      .join(''),
    many(40, () =>
      oval(690 + random() * 220, 1008 + random() * 10, 3, 1.6, '#f2953c', `opacity="${random()}"`),
    ),
  );

/**
 * The centre and the radius of each leaf. The first number also sets its turn and its shade.
 */
const LEAVES = [
  [570, 130, 100],
  [720, 50, 70],
  [1050, 250, 80],
  [1010, 900, 120],
  [880, 1090, 130],
  [570, 1040, 110],
  [250, 820, 130],
  [90, 700, 80],
  [1380, 850, 140],
  [1500, 380, 100],
  [210, 330, 90],
  [1250, 1100, 110],
] as const;

/**
 * The outer scale halves the height, as if seen at a slant, and the turn happens inside it, so the
 * notch moves while the flattening stays. An `x` of 570 turns by 210 degrees and takes the first
 * green, while 720 divides by 20 and takes the second. The veins run from 30 to 330 degrees and
 * spare the notch at 0.
 */
const leaf = ([x, y, r]: readonly [number, number, number]) =>
  `<g transform="translate(${x} ${y}) scale(${r / 100} ${r / 200})">${oval(4, 18, 102, 102, '#0a2426', 'opacity=".5"')}<g transform="rotate(${x})">
  <path d="M0 0L99 12A100 100 0 1 1 99-12z" fill="${x % 20 ? '#2a6653' : '#33735c'}"/>${many(11, at => `<path d="M6 0H88" transform="rotate(${30 + at * 30})" stroke="#4b8c70" stroke-width="1.5"/>`)}</g></g>`;

/**
 * The petals go from the outermost to the upright one, which therefore lies on top. Their fill is
 * the `petal` gradient, which the scene around them has to define.
 */
const lotus = (x: number, y: number, scale: number) =>
  `<g transform="translate(${x} ${y}) scale(${scale})"><path d="M0 0q-8 50 2 96" stroke="#4b8c70" stroke-width="4" fill="none"/>${[-74, 74, -48, 48, -23, 23, 0].map(turn => `<path d="M0 0C-28-20-22-56 0-78C22-56 28-20 0 0z" transform="rotate(${turn})" fill="url(#petal)" stroke="#d08aa0" stroke-width=".8"/>`).join('')}</g>`;

/** `phase` runs from 0 to 1 through one round of the ripples. */
export function pond(phase: number): string {
  const ripples = (x: number, y: number, lead: number) =>
    many(2, at => {
      // The two rings are half a round apart: with phase 0 and a lead of 0.3 their ages are 0.3
      // and 0.8. The opacity is zero at both ends of an age, so the jump from 1 back to 0 isn't
      // seen.
      const age = (phase + lead + at / 2) % 1;
      return oval(
        x,
        y,
        6 + age * 110,
        2 + age * 44,
        'none',
        `stroke="#9fd0c0" stroke-width="2" opacity="${0.36 * (1 - age) * Math.min(1, age * 8)}"`,
      );
    });
  // The ripples come first, so leaves and flowers cover them. The red shape sways by a sine over
  // one whole round, so it too is back in place when the loop starts again.
  return scene(
    ['#1b4a49', '#12383a', '#0d2b2f'],
    fade('petal', '#b4587a', '#7d4a63'),
    ripples(700, 860, 0) + ripples(880, 260, 0.3) + ripples(380, 620, 0.15) + ripples(1260, 560, 0.4),
    `<path transform="translate(470 130) rotate(${1.5 * Math.sin(phase * 2 * Math.PI)} 200 150)" d="M190 150c26-16 60-14 82 4 12-2 20-10 28-12-4 10-4 18 0 28-10-2-18-8-28-8-24 14-58 10-82-12z" fill="#c96f4c" opacity=".8"/>`,
    LEAVES.map(leaf).join(''),
    lotus(965, 810, 0.9) + lotus(610, 950, 0.65) + lotus(290, 740, 0.9) + lotus(1350, 770, 0.8),
  );
}
