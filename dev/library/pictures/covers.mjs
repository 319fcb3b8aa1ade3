// Covers and portraits for the sample library, drawn from a seed. No dependencies.
//   coverSvg({ id, title, author })  -> SVG text, 400 x 400
//   avatarSvg({ id, name })          -> SVG text, 200 x 200
//   sceneSvg({ id, scene })          -> a cover without words; scenes are the keys of SCENES, the seed picks one if none fits

const PAPERS = [
  { paper: '#f4efe3', ink: '#2a3331', wash: '#3c4a47', tint: '#8d9a92', accent: '#b5503c', text: '#232b29' },
  { paper: '#e4eaea', ink: '#22333a', wash: '#37515b', tint: '#8aa3aa', accent: '#c8a45c', text: '#1d2c32' },
  { paper: '#e8ede1', ink: '#24483f', wash: '#3b6f62', tint: '#8fb3a3', accent: '#c2603f', text: '#1e3a33' },
  { paper: '#f1e5cd', ink: '#4b3a28', wash: '#7a5c3a', tint: '#c3a377', accent: '#b04a2a', text: '#3b2d1f' },
  { paper: '#efe6df', ink: '#45383c', wash: '#76646a', tint: '#c0aba6', accent: '#b8514a', text: '#372c30' },
  { paper: '#dce6e6', ink: '#1f4252', wash: '#2f6478', tint: '#86aebb', accent: '#c7653f', text: '#183544' },
];
/**
 * Palettes for the 'night' scene only. The accent serves as moon and reflection, the text is light
 * to stand out on dark paper, and `dark` makes lettering() choose a brighter red for the seal.
 */
const NIGHTS = [
  {
    paper: '#27394a',
    ink: '#101c27',
    wash: '#182735',
    tint: '#5c7488',
    accent: '#f0e6c8',
    text: '#f1ead7',
    dark: true,
  },
  {
    paper: '#24413b',
    ink: '#0d211d',
    wash: '#15302b',
    tint: '#64877d',
    accent: '#f0e6c8',
    text: '#f1ead7',
    dark: true,
  },
];

// What a title speaks of decides the picture; the rest is left to the seed.
const SUBJECTS = [
  [/雪|寒|冬/, ['snow']],
  [/夜|宿|更|梦/, ['night', 'night', 'river']],
  [/月|望|中秋/, ['moonrise', 'night']],
  [/竹|幽|馆/, ['bamboo']],
  [/梅|早春|墙角/, ['plum']],
  [/莲|荷|采|池|塘/, ['lotus']],
  [/柳|春|送|别|絮/, ['willow', 'willow', 'plum']],
  [/雨|雾|烟/, ['rain']],
  [/秋|枫|叶|落|登高/, ['autumn', 'hills']],
  [/江|河|舟|渔|渡|湖|海|赤壁|滁|洞庭|水/, ['river']],
  [/山|岳|峰|岭|蜀|关|塞|台|楼/, ['hills', 'pine']],
  [/松|寺|僧|隐|访/, ['pine']],
  [/雁|鸟|燕|鹤|雀|鸣|蝉/, ['reeds']],
  [/蒹葭|芦|草|风|国/, ['reeds']],
  [/论|说|记|序|书|传|赋|铭|子曰|学而|篇|表/, ['page', 'hills']],
];
/**
 * Used when a title matches no subject or a scene name is unknown. Entries must be keys of SCENES,
 * because the picked name is called directly. 'night' and 'snow' are absent, so they come up only
 * through a title, a named scene or, for snow, a landscape.
 */
const ANY = [
  'hills',
  'river',
  'bamboo',
  'plum',
  'lotus',
  'willow',
  'rain',
  'autumn',
  'pine',
  'reeds',
  'moonrise',
  'page',
];

// Black words lie over them, so no night is among them
const GROUND = 'translate(0 466)';
/**
 * Maps x to 1.375x - 150: the right edge stays at 400 while the left 109 units fall outside.
 * Willow and plum grow in from the top or the right edge, so they stay attached to the frame.
 */
const HANGING = 'translate(-150 0) scale(1.375)';
/**
 * Pairs of scene and transform. Hills and river stand twice, which gives each 2 chances in 11. The
 * scale 2.165 is 866 / 400, so bamboo and snow fill the full height, and only a slice of their
 * width shows.
 */
const LANDSCAPES = [
  ...['hills', 'hills', 'moonrise', 'river', 'river', 'reeds', 'lotus'].map(scene => [scene, GROUND]),
  ['willow', HANGING],
  ['plum', HANGING],
  ['bamboo', 'translate(-300 0) scale(2.165)'],
  ['snow', 'translate(-466 0) scale(2.165)'],
];

/**
 * The seed text holds id, title and author, so the same work gives the same picture again.
 * Everything below draws from the one stream `r`; adding, removing or reordering a draw changes
 * what follows it in existing covers.
 */
export function coverSvg({ id = 0, title = '', author = '' } = {}) {
  const r = random(`${id}|${title}|${author}`);
  // The first matching row wins, so the order of SUBJECTS matters: 江雪 gets snow from 雪 before its
  // 江 could make it a river. A scene repeated within a row is likelier; 静夜思 is a night in two of
  // three draws.
  const subject = SUBJECTS.find(([word]) => word.test(title));
  const scene = r.pick(subject ? subject[1] : ANY);
  const c = scene === 'night' ? r.pick(NIGHTS) : r.pick(PAPERS);
  // The text keeps the side that the picture leaves free
  const right = ['bamboo', 'plum', 'pine'].includes(scene) ? false : scene === 'page' || r.bool(0.72);
  // The side is the opposite of the text's. Bamboo, plum and pine ignore it and are always drawn
  // on the right, which is why their text is forced to the left above.
  const picture = SCENES[scene](r, c, right ? -1 : 1);
  return svg(400, c, r, picture + lettering(title, author, c, right));
}

/**
 * The side is not part of the seed, so both sides of one scene use the same random draws and only
 * lean differently. Object.hasOwn keeps inherited names such as 'toString' from passing as scenes.
 */
export function sceneSvg({ id = 0, scene = '', side = 1 } = {}) {
  const r = random(`${id}|${scene}`);
  const wanted = Object.hasOwn(SCENES, scene) ? scene : r.pick(ANY);
  const c = r.pick(wanted === 'night' ? NIGHTS : PAPERS);
  return svg(400, c, r, SCENES[wanted](r, c, side));
}

/**
 * A hanging scroll behind the player, 400 x 866: sky above, the scene where it grows from.
 * A lower one keeps the part with the scene.
 */
export function landscapeSvg({ id = 0, height = 866 } = {}) {
  const r = random(`${id}|landscape`);
  // The transform string doubles as a marker: comparing it with GROUND and HANGING below tells how
  // the scene is anchored.
  const [scene, place] = r.pick(LANDSCAPES);
  const c = r.pick(PAPERS);
  // Drawn from the stream even when it is not shown. Inside the GROUND transform its base of 60
  // lands at 526 of 866, behind and above the scene's own hills.
  const far = wash(r, ridge(r, { base: 60, height: 90, peaks: 3, lean: -1 }), c.tint, 0.3, 130);
  const body = place === GROUND && r.bool(0.6) ? far : '';
  // Shorter scrolls lose their top, unless the scene hangs. At height 600 the shift is -266, so a
  // GROUND scene fills 200 to 600; a hanging one stays at 0 and is cut at the foot instead.
  const top = place === HANGING ? 0 : height - 866;
  return svg(
    400,
    c,
    r,
    `<g transform="translate(0 ${top}) ${place}">${body}${SCENES[scene](r, c, 1)}</g>`,
    height,
  );
}

export function avatarSvg({ id = 0, name = '' } = {}) {
  const r = random(`${id}|${name}|a`);
  const c = r.pick(PAPERS);
  // The last letter or digit represents the person: 老周读诗 gives 诗. Spreading splits by code point,
  // so characters outside the basic plane stay whole; a name of only emoji or punctuation falls
  // back to 友.
  const letter = [...name.trim()].filter(ch => /\p{L}|\p{N}/u.test(ch)).pop() ?? '友';
  const hill = wash(r, ridge(r, { base: 340, height: 80, peaks: 2 }), c.wash, 0.85, 170);
  const text = `<text x="200" y="240" text-anchor="middle" font-size="160" font-weight="600" fill="${c.text}" font-family="${SONG}">${escapeXml(letter)}</text>`;
  return svg(200, c, r, hill + text);
}

/* Scenes. `s` is the side the picture leans to: -1 left, 1 right. */

const SCENES = {
  // Strings are joined in painting order. The sun comes first so that ridges can cover it, then
  // three ridges from pale and far to dark and near, then the geese on top.
  hills(r, c, s) {
    const sun = r.bool(0.6)
      ? disc(200 + s * r.int(70, 120), r.int(90, 150), r.int(22, 34), c.accent, 0.88)
      : '';
    return (
      sun +
      wash(r, ridge(r, { base: 250, height: 70, peaks: 4 }), c.tint, 0.55, 110) +
      wash(r, ridge(r, { base: 300, height: 130, peaks: 3, lean: s }), c.wash, 0.7, 170) +
      wash(r, ridge(r, { base: 390, height: 100, peaks: 3, lean: s }), c.ink, 0.92, 170) +
      (r.bool(0.5) ? geese(r, 200 + s * 60, 190, c.ink) : '')
    );
  },
  moonrise(r, c, s) {
    const x = 200 + s * r.int(50, 90);
    return (
      disc(x, r.int(130, 165), r.int(58, 76), '#fffaf0', 0.95) +
      wash(r, ridge(r, { base: 290, height: 70, peaks: 4 }), c.tint, 0.7, 120) +
      wash(r, ridge(r, { base: 360, height: 90, peaks: 3, lean: s }), c.wash, 0.85, 160) +
      ripples(r, c, 352, 5)
    );
  },
  // The two faint circles make a halo. Passing `x` gathers the ripples under the moon, and
  // replacing ink by accent gives them its colour; the boat comes last, so that it stands dark
  // against the reflection.
  night(r, c, s) {
    const x = 200 + s * r.int(60, 110);
    const y = r.int(90, 130);
    return (
      `<circle cx="${x}" cy="${y}" r="96" fill="${c.accent}" opacity=".06"/><circle cx="${x}" cy="${y}" r="62" fill="${c.accent}" opacity=".08"/>` +
      disc(x, y, r.int(26, 34), c.accent, 0.95) +
      wash(r, ridge(r, { base: 280, height: 80, peaks: 4 }), c.tint, 0.5, 130) +
      wash(r, ridge(r, { base: 330, height: 90, peaks: 3, lean: s }), c.ink, 0.9, 120) +
      ripples(r, { ...c, ink: c.accent }, 350, 6, x) +
      boat(x - s * r.int(10, 34), 368, 1.1, c.ink)
    );
  },
  // Both ridges fade within a shallow depth, 70 and 46, which leaves open water below them for the
  // ripples at 290 to 353 and the boat among them.
  river(r, c, s) {
    return (
      (r.bool(0.5) ? disc(200 + s * r.int(60, 120), r.int(100, 150), 24, c.accent, 0.85) : '') +
      wash(r, ridge(r, { base: 232, height: 60, peaks: 4, lean: s }), c.tint, 0.75, 70) +
      wash(r, ridge(r, { base: 250, height: 36, peaks: 3, lean: s }), c.wash, 0.7, 46) +
      ripples(r, c, 290, 8) +
      boat(200 + s * r.int(10, 70), r.int(312, 334), r.num(1.1, 1.35), c.ink)
    );
  },
  // The grey rectangle covers the palette's paper and must therefore come first. Every colour here
  // is fixed, so the chosen palette shows only in the lettering.
  snow(r, c, s) {
    return (
      `<rect width="400" height="400" fill="#cfd8da"/>` +
      wash(r, ridge(r, { base: 270, height: 110, peaks: 3, lean: s }), '#f7f9f8', 1, 260) +
      wash(r, ridge(r, { base: 320, height: 60, peaks: 3, lean: -s }), '#ffffff', 1, 260) +
      ripples(r, { ...c, ink: '#8b9a9e' }, 348, 5) +
      boat(200 + s * r.int(20, 80), 342, 1.15, '#2a3638') +
      flakes(r)
    );
  },
  rain(r, c, s) {
    let lines = '';
    for (let i = 0; i < 46; i++) {
      const x = r.int(-20, 430);
      const y = r.int(-10, 360);
      const l = r.int(16, 44);
      // Each streak leans left by 0.22 of its length: one of 30 runs 6.6 to the left. All 46 share
      // a single path, so overlapping streaks do not darken each other.
      lines += `M${x} ${y}l${n(-l * 0.22)} ${l}`;
    }
    return (
      wash(r, ridge(r, { base: 250, height: 80, peaks: 3, lean: s }), c.tint, 0.7, 130) +
      wash(r, ridge(r, { base: 350, height: 80, peaks: 3, lean: s }), c.wash, 0.75, 150) +
      hut(200 + s * r.int(50, 90), 318, c.ink) +
      `<path d="${lines}" stroke="${c.ink}" stroke-opacity=".22" stroke-width="1.1" fill="none"/>`
    );
  },
  bamboo(r, c) {
    let out = wash(r, ridge(r, { base: 400, height: 60, peaks: 3 }), c.tint, 0.6, 110);
    const stalks = [
      { x: r.int(286, 306), w: 15, o: 0.92, color: c.wash },
      { x: r.int(340, 356), w: 11, o: 0.7, color: c.wash },
      { x: r.int(232, 250), w: 7, o: 0.35, color: c.tint },
    ];
    // Reversed so that the thin, pale stalk is painted first and the thick, near one last, in
    // front of the others.
    for (const k of stalks.reverse()) out += stalk(r, k);
    return out;
  },
  plum(r, c) {
    // The bough starts at x 410, outside the frame, so its cut end is not seen.
    const path = `M410 ${r.int(250, 290)}C350 ${r.int(230, 260)} 330 ${r.int(190, 220)} 296 ${r.int(170, 190)}S232 ${r.int(120, 150)} ${r.int(196, 214)} ${r.int(70, 100)}`;
    const twig = `M318 205C300 240 ${r.int(262, 276)} 262 ${r.int(226, 244)} ${r.int(276, 292)}M286 166C${r.int(300, 312)} 132 306 110 ${r.int(312, 330)} ${r.int(70, 88)}`;
    // Points along the bough and twigs above; moving those paths means moving these too. Each
    // point blooms with a chance of 0.86, shifted by up to 7 units either way.
    const spots = [
      [212, 96],
      [236, 132],
      [262, 150],
      [300, 176],
      [252, 274],
      [236, 284],
      [318, 92],
      [308, 122],
      [340, 214],
      [286, 236],
    ];
    let flowers = '';
    for (const [x, y] of spots)
      if (r.bool(0.86))
        flowers += blossom(r, x + r.int(-7, 7), y + r.int(-7, 7), r.num(0.7, 1.25), '#c0564d');
    return (
      disc(r.int(268, 300), r.int(120, 150), 64, '#fffaf0', 0.75) +
      `<g fill="none" stroke="${c.ink}" stroke-linecap="round" filter="url(#b)"><path d="${path}" stroke-width="9"/><path d="${twig}" stroke-width="4"/></g>` +
      flowers
    );
  },
  lotus(r, c, s) {
    let out = ripples(r, c, 330, 5);
    // Rows of x, y, half width and opacity. Multiplying the offsets by `s` mirrors the group about
    // the middle, x 200.
    const leaves = [
      [200 + s * 96, 250, 96, 0.85],
      [200 + s * 10, 318, 74, 0.7],
      [200 + s * 150, 346, 84, 0.9],
    ];
    for (const [x, y, w, o] of leaves) out += lotusLeaf(r, x, y, w, c.wash, o);
    return out + lotusBud(200 + s * r.int(16, 40), r.int(196, 226), c);
  },
  willow(r, c, s) {
    let out =
      wash(r, ridge(r, { base: 330, height: 50, peaks: 3, lean: -s }), c.tint, 0.6, 70) +
      ripples(r, c, 350, 5);
    for (let i = 0; i < 9; i++) {
      // Nine strands step outwards from the middle to the edge: for s = 1 from 240 to 400, each
      // moved by up to 6.
      const x = 200 + s * (40 + i * 20) + r.int(-6, 6);
      out += strand(r, x, r.int(200, 330), c.wash, 0.45 + r.num(0, 0.45));
    }
    return out + swallow(200 + s * r.int(-30, 20), r.int(250, 290), c.ink, s);
  },
  autumn(r, c, s) {
    // The leaves are drawn from the stream before the ridges but painted after them. Swapping the
    // two steps would keep the layers and still change existing pictures.
    let leaves = '';
    for (let i = 0; i < 13; i++) {
      const x = 200 + s * r.int(20, 190);
      leaves += leaf(
        r,
        x,
        r.int(40, 370),
        r.num(0.8, 1.9),
        r.pick(['#b9542c', '#c8823a', '#8f3f2a', '#c9a24e']),
        r.num(0.55, 0.95),
      );
    }
    return (
      wash(r, ridge(r, { base: 300, height: 80, peaks: 3, lean: s }), c.tint, 0.55, 130) +
      wash(r, ridge(r, { base: 400, height: 70, peaks: 3, lean: s }), c.wash, 0.7, 120) +
      leaves
    );
  },
  pine(r, c) {
    // One vertical shift moves bough and needles together: the `dy` values in `tips` are measured
    // from the same `y` as the path, so the fans sit on the branches.
    const y = r.int(-10, 24);
    const bough = `M412 ${y + 96}C356 ${y + 104} 330 ${y + 142} 282 ${y + 136}S214 ${y + 168} 172 ${y + 160}M322 ${y + 132}C300 ${y + 176} 268 ${y + 196} 238 ${y + 214}`;
    const tips = [
      [168, 160, 30],
      [208, 150, 34],
      [246, 138, 38],
      [286, 130, 34],
      [232, 216, 30],
      [272, 196, 36],
      [312, 168, 32],
      [340, 116, 38],
      [382, 96, 36],
    ];
    let fans = '';
    for (const [x, dy, size] of tips) fans += fan(r, x + r.int(-5, 5), y + dy, size);
    return (
      wash(r, ridge(r, { base: 330, height: 110, peaks: 3, lean: 1 }), c.tint, 0.6, 140) +
      wash(r, ridge(r, { base: 400, height: 70, peaks: 3, lean: -1 }), c.wash, 0.75, 120) +
      `<g transform="translate(44 0)" stroke="${c.ink}" fill="none" stroke-linecap="round"><path d="${bough}" stroke-width="7" filter="url(#b)"/>` +
      `<path d="${fans}" stroke-width="1.5" opacity=".86"/></g>`
    );
  },
  reeds(r, c, s) {
    let out =
      disc(200 + s * r.int(50, 100), r.int(130, 170), r.int(34, 46), c.accent, 0.85) +
      wash(r, ridge(r, { base: 300, height: 34, peaks: 4 }), c.tint, 0.6, 60) +
      ripples(r, c, 326, 5) +
      geese(r, 200 + s * r.int(-20, 20), 110, c.ink);
    for (let i = 0; i < 11; i++) out += reed(r, 200 + s * r.int(40, 195), s, c);
    return out;
  },
  page(r, c, s) {
    // A ruled leaf: fine columns, one wash across the foot
    let rules = '';
    // The pitch of 60.8 is a sixth of the frame's width, 364.8. Starting at 76, about one column
    // in from the frame's left edge, gives rules at 76, 136.8, 197.6 and so on.
    for (let x = 76; x < 380; x += 60.8) rules += `M${n(x)} 20V380`;
    return (
      wash(r, ridge(r, { base: 360, height: 130, peaks: 3, lean: s }), c.wash, 0.6, 150) +
      `<path d="${rules}" stroke="${c.accent}" stroke-opacity=".3" stroke-width="1"/>` +
      `<rect x="16" y="20" width="364.8" height="360" fill="none" stroke="${c.accent}" stroke-opacity=".55" stroke-width="2.4"/>`
    );
  },
};

/* Strokes */

function ridge(r, { base, height, peaks, lean = 0 }) {
  // Every peak gets its own slot of the width, so they spread out instead of piling up. With three
  // peaks the first lies between x 2 and about 105.
  const tops = Array.from({ length: peaks }, (_, i) => ({
    x: ((i + r.num(0.15, 0.85)) / peaks) * 440 - 20,
    h: height * r.num(0.45, 1),
    w: r.num(36, 78),
  }));
  const a = r.num(0, 6);
  const points = [];
  for (let x = -20; x <= 420; x += 11) {
    let up = 0;
    // Takes the higher of the slopes so far and this peak, plus 8% of the former value, so
    // overlapping hills swell a little: 50 followed by 30 gives 54.
    for (const t of tops) up = Math.max(up, t.h * Math.exp(-(Math.abs((x - t.x) / t.w) ** 1.7))) + up * 0.08;
    // A lean lowers one side. For lean 1 the factor is 0.1 at x 0, 0.55 in the middle and 1 at x
    // 400; lean 0 leaves the full height.
    const side = lean ? 0.55 + 0.45 * ((lean * (x - 200)) / 200) : 1;
    // SVG's y grows downwards, so height is subtracted from the base. The two small sines, shifted
    // by the random phase `a`, keep flat stretches from being straight.
    points.push([x, base - up * side - 3 * Math.sin(x / 17 + a) - 2 * Math.sin(x / 7 + a)]);
  }
  return points;
}

/**
 * Fills from the ridge down and fades to nothing `depth` units below its highest point. The
 * gradient uses picture coordinates, so valleys start paler than summits. The shape closes at 410
 * and x -20, outside a 400-unit picture.
 */
function wash(r, points, color, opacity, depth) {
  const top = Math.min(...points.map(p => p[1]));
  // The counter gives ids that are unique within one picture, but each picture starts again from
  // g1.
  const id = `g${r.count()}`;
  const line = torn(points, r.count());
  return (
    `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="0" x2="0" y1="${n(top)}" y2="${n(top + depth)}">` +
    `<stop stop-color="${color}" stop-opacity="${opacity}"/><stop offset=".45" stop-color="${color}" stop-opacity="${n(opacity * 0.55)}"/><stop offset="1" stop-color="${color}" stop-opacity="0"/></linearGradient>` +
    `<path d="${line}V410H-20Z" fill="url(#${id})"/>`
  );
}

/** The line as a wet brush leaves it. Drawn as a shape: a filter makes lists of covers slow to scroll. */
function torn(points, seed) {
  // Depends only on x and the seed, so it takes nothing from the random stream. The offsets stay
  // within 6.4 units, and the differing seeds keep stacked washes from sharing an edge.
  const rough = x =>
    3.2 * Math.sin(x / 9.7 + seed * 2.1) +
    1.9 * Math.sin(x / 4.3 + seed * 5.7) +
    1.3 * Math.sin(x / 1.9 + seed * 3.3) * Math.sin(x / 23 + seed);
  let line = '';
  for (let i = 0; i < points.length; i++) {
    const [x, y] = points[i];
    // Each gap is filled with four short steps, so that the roughness is finer than the ridge's
    // 11-unit grid. The last point has no successor and pairs with itself.
    const [nextX, nextY] = points[i + 1] ?? points[i];
    for (let step = 0; step < 4; step++) {
      const at = x + ((nextX - x) * step) / 4;
      line += `${line ? 'L' : 'M'}${n(at)} ${n(y + ((nextY - y) * step) / 4 + rough(at))}`;
    }
  }
  return line;
}

const disc = (x, y, size, color, opacity) =>
  `<circle cx="${x}" cy="${y}" r="${size}" fill="${color}" opacity="${opacity}"/>`;

function ripples(r, c, from, count, x = 0) {
  let d = '';
  for (let i = 0; i < count; i++) {
    const w = r.int(26, 110);
    // With a centre given, strokes gather around it to within 14 units; x = 0 means none, and they
    // scatter so that each ends between 10 and 390.
    const left = x ? x - w / 2 + r.int(-14, 14) : r.int(10, 390 - w);
    d += `M${n(left)} ${from + i * 9}q${n(w / 2)} ${r.int(-3, 3)} ${w} 0`;
  }
  return `<path d="${d}" stroke="${c.ink}" stroke-opacity=".32" stroke-width="1.4" fill="none" stroke-linecap="round"/>`;
}

function boat(x, y, k, color) {
  return (
    `<g transform="translate(${n(x)} ${n(y)}) scale(${n(k)})" fill="${color}">` +
    `<path d="M-34 0c10 9 52 10 70-3-9 1-15 2-18 2h-34c-6 0-12 0-18 1z"/>` +
    `<path d="M-8-1c0-9 4-13 12-13s12 4 13 13z" opacity=".82"/><path d="M-18-2c-1-7 1-12 4-12s4 5 4 12z"/><path d="M-20-13l7-5 6 5z"/>` +
    `<path d="M-19-8l-22-16" stroke="${color}" stroke-width="1.2"/></g>`
  );
}

function geese(r, x, y, color) {
  let d = '';
  for (let i = 0; i < 5; i++) {
    const px = x + i * 17 + r.int(-2, 2);
    // The offsets are 8, 0, 8, 16 and 24, so the second bird leads a lopsided wedge.
    const py = y + Math.abs(i - 1) * 8 + r.int(-2, 2);
    d += `M${px} ${py}q4-6 7 0q4-5 8-1`;
  }
  return `<path d="${d}" stroke="${color}" stroke-width="1.6" fill="none" stroke-linecap="round" stroke-linejoin="round" opacity=".8"/>`;
}

function swallow(x, y, color, s) {
  // The negative x scale mirrors the bird when `s` is 1, so it turns with the side of the picture.
  return `<path transform="translate(${x} ${y}) scale(${-s * 0.9} .9)" fill="${color}" d="M0 0c10-4 18-12 34-14-8 6-12 12-16 16 6 2 10 6 12 12-8-6-16-8-22-8-8 2-16 8-24 8 6-4 10-10 16-14z"/>`;
}

function hut(x, y, color) {
  return `<g transform="translate(${x} ${y})" fill="${color}"><path d="M-30 0q30-10 30-24q0 14 30 24z"/><path d="M-20 0h4v16h-4zM16 0h4v16h-4z"/><path d="M-16 4h32v12h-32z" opacity=".35"/></g>`;
}

function stalk(r, { x, w, o, color }) {
  let d = '';
  let y = 420;
  // Sideways shift per unit of height, at most 21 units between the foot at 420 and the top at 0.
  const sway = r.num(-0.05, 0.05);
  while (y > -30) {
    const h = r.int(58, 84);
    const x1 = x + sway * (420 - y);
    const x2 = x + sway * (420 - y + h);
    // Each segment stops 5 units short of the next, which leaves the joint: with y 420 and h 60 it
    // runs to 365, and the next starts at 360.
    d += `M${n(x1)} ${n(y)}L${n(x2)} ${n(y - h + 5)}`;
    y -= h;
  }
  let out = `<path d="${d}" stroke="${color}" stroke-width="${w}" opacity="${o}" fill="none" filter="url(#b)"/>`;
  for (let i = 0; i < 5; i++) {
    const ly = r.int(40, 330);
    // The same slope as the stalk's, so the leaves stay attached to it however it sways.
    const lx = x + sway * (420 - ly);
    const dir = r.bool(0.5) ? 1 : -1;
    // The limit is drawn anew before every pass, which gives two to four leaves. Moving it out of
    // the condition would use fewer draws and alter everything drawn later.
    for (let k = 0; k < r.int(2, 4); k++) {
      // Positive rotation is clockwise in SVG, so both sides droop: 8 to 62 degrees on the right,
      // 172 down to 118 on the left.
      const a = (dir > 0 ? 0 : 180) + dir * r.int(8, 62);
      out += `<path transform="translate(${n(lx)} ${ly}) rotate(${a}) scale(${n(r.num(0.8, 1.25))})" d="M0 0Q24-8 58 0Q24 8 0 0" fill="${color}" opacity="${n(o)}"/>`;
    }
  }
  return out;
}

function blossom(r, x, y, k, color) {
  let out = '';
  const turn = r.int(0, 70);
  // Five petals, 72 degrees apart on a circle of radius 7; dividing by 57.3 turns degrees into
  // radians, here and in the other strokes.
  for (let i = 0; i < 5; i++)
    out += `<circle r="6.4" cx="${n(7 * Math.cos((i * 72 + turn) / 57.3))}" cy="${n(7 * Math.sin((i * 72 + turn) / 57.3))}"/>`;
  return `<g transform="translate(${x} ${y}) scale(${n(k)})" fill="${color}" fill-opacity=".82">${out}<circle r="2.6" fill="#f6e2b8" fill-opacity="1"/></g>`;
}

function lotusLeaf(r, x, y, w, color, o) {
  const id = `g${r.count()}`;
  let veins = '';
  // Angles from -160 to -20 point upwards, so the veins fan over the upper half of the leaf. The
  // factors 0.86 and 0.36 keep them inside the ellipse.
  for (let a = -160; a <= -20; a += 20)
    veins += `M${x} ${y}l${n(w * 0.86 * Math.cos(a / 57.3))} ${n(w * 0.36 * Math.sin(a / 57.3))}`;
  return (
    `<radialGradient id="${id}"><stop stop-color="${color}" stop-opacity="${n(o * 0.45)}"/><stop offset="1" stop-color="${color}" stop-opacity="${o}"/></radialGradient>` +
    `<path d="M${x} ${n(y + w * 0.4)}C${x + 8} ${y + 90} ${x - 6} ${y + 130} ${x} 410" stroke="${color}" stroke-opacity=".6" stroke-width="3" fill="none"/>` +
    `<ellipse cx="${x}" cy="${y}" rx="${w}" ry="${n(w * 0.42)}" fill="url(#${id})" filter="url(#w)"/><path d="${veins}" stroke="#fff" stroke-opacity=".22" fill="none"/>`
  );
}

function lotusBud(x, y, c) {
  return (
    `<path d="M${x} ${y + 30}C${x + 6} ${y + 90} ${x - 4} ${y + 140} ${x} 410" stroke="${c.wash}" stroke-width="3" fill="none" opacity=".8"/>` +
    `<g transform="translate(${x} ${y})" fill="#c9675f"><path d="M0-34C20-14 20 18 0 34C-20 18-20-14 0-34" opacity=".9"/><path d="M-4-22C-30-6-26 24 0 34C-12 16-12-4-4-22" opacity=".6"/><path d="M4-22C30-6 26 24 0 34C12 16 12-4 4-22" opacity=".6"/></g>`
  );
}

function strand(r, x, length, color, o) {
  const bend = r.int(-26, 26);
  let leaves = '';
  for (let t = 0.12; t < 1; t += 0.075) {
    // The stem is a quadratic curve whose control point lies straight below its start, so its
    // sideways offset at `t` is exactly bend times t squared. Changing the path below means
    // changing this too.
    const px = x + bend * t * t;
    const side = leaves.length % 2 ? 1 : -1;
    leaves += `<path transform="translate(${n(px)} ${n(length * t)}) rotate(${n(90 - side * r.int(14, 34))})" d="M0 0Q9-2.6 20 0Q9 2.6 0 0"/>`;
  }
  return `<g opacity="${n(o)}"><path d="M${x}-10Q${x} ${n(length / 2)} ${x + bend} ${length}" stroke="${color}" stroke-width="1.5" fill="none"/><g fill="${color}">${leaves}</g></g>`;
}

function leaf(r, x, y, k, color, o) {
  return `<path transform="translate(${n(x)} ${y}) rotate(${r.int(0, 359)}) scale(${n(k)})" d="M0-14C9-8 11 3 0 15C-11 3-9-8 0-14M0 15V22" fill="${color}" stroke="${color}" stroke-width="1" opacity="${n(o)}"/>`;
}

function fan(r, x, y, size) {
  let d = '';
  // Twenty needles sweep the upper half circle. Only path data is returned, not an element, so
  // that pine() can draw all its fans as one path.
  for (let a = -176; a <= -4; a += 9) {
    const l = size * r.num(0.82, 1.06);
    d += `M${x} ${y}l${n(l * Math.cos(a / 57.3))} ${n(l * 0.8 * Math.sin(a / 57.3))}`;
  }
  return d;
}

function reed(r, x, s, c) {
  const h = r.int(110, 240);
  // Stems bend against `s`, towards the middle of the picture, and the plume's hairs trail the
  // same way. The loop walks from the tip back along the bend.
  const bend = -s * r.int(14, 60);
  const tipX = x + bend;
  const tipY = 410 - h;
  let plume = '';
  for (let i = 0; i < 9; i++)
    plume += `M${n(tipX - bend * 0.012 * i * 8)} ${n(tipY + i * 4.6)}q${n(-s * r.num(5, 12))} ${n(r.num(-2, 3))} ${n(-s * r.num(12, 22))} ${n(r.num(4, 10))}`;
  return (
    `<path d="M${n(x)} 410Q${n(x)} ${n(410 - h * 0.6)} ${n(tipX)} ${n(tipY)}" stroke="${c.wash}" stroke-width="1.9" fill="none" opacity=".85"/>` +
    `<path d="${plume}" stroke="${c.wash}" stroke-width="1.5" fill="none" stroke-linecap="round" opacity=".65"/>`
  );
}

function flakes(r) {
  let out = '';
  for (let i = 0; i < 34; i++)
    out += `<circle cx="${r.int(0, 400)}" cy="${r.int(0, 330)}" r="${n(r.num(1.2, 3.2))}"/>`;
  return `<g fill="#fff" opacity=".9">${out}</g>`;
}

/* Title, author and seal, set downwards */

const SONG = "'Noto Serif CJK SC','Noto Serif SC','Source Han Serif SC','Songti SC',STSong,serif";

function lettering(title, author, c, right) {
  const columns = titleColumns(title);
  // Up to four characters keep the full size of 50; longer first columns shrink to fit about 208
  // units, so eight characters get 26.
  const size = Math.min(50, 208 / Math.max(columns[0].length, 4));
  // 佚名 means anonymous, so such a work is treated as one without an author. Longer names keep
  // their first five characters.
  const hand = author === '佚名' ? [] : [...author].slice(0, 5);
  const pitch = size * 0.62;
  const gap = pitch + 16;
  // Columns run from right to left, so on the left side the start moves right to make room for the
  // rest. For 春晓 by 孟浩然 the title stands at 93 and the author at 46.
  let x = right ? 350 : 46 + (hand.length ? gap : 0) + (columns.length - 1) * size * 1.1;
  let out = '';
  // A card shows the upper three quarters: no column reaches below them
  const second = columns[1] && Math.min(0.72, (237 / size - 0.3) / (1.14 * columns[1].length));
  for (const [i, column] of columns.entries()) {
    // The second column is at most 0.72 of the first and smaller when long: beside a first column
    // of size 50, eight characters get about 0.49.
    const k = i ? second : 1;
    out += down(column, x, 42 + size * 0.88 + (i ? size * 0.3 : 0), size * k, size * k * 1.14, c.text, 600);
    // The last column is followed by the wider gap for the author; the branch without an author
    // takes that gap back to put the seal under the title.
    x -= i === columns.length - 1 ? gap : size * 1.08;
  }
  // Author and seal stand lower, to the left of the title
  let y = 42 + size * 1.9;
  if (hand.length) {
    out += down(hand, x, y, 17, 20, c.text, 400, 0.82);
    y += hand.length * 20 - 8;
  } else {
    x += gap;
    // Places the seal 10 units below the last column. A single column of three characters at size
    // 50 gives 42 + 171 + 10 = 223.
    y = 42 + size * 1.14 * columns.at(-1).length * (second ?? 1) + (columns.length > 1 ? size * 0.3 : 0) + 10;
  }
  const sign = hand[0] ?? [...title][0] ?? '书';
  return (
    out +
    `<g transform="translate(${n(x - 11.5)} ${n(y)})"><rect width="23" height="23" rx="3.5" fill="${c.dark ? '#c9553f' : '#b5382a'}"/>` +
    `<text x="11.5" y="17.2" text-anchor="middle" font-size="15" font-weight="600" fill="#fff8ec" font-family="${SONG}">${escapeXml(sign)}</text></g>`
  );
}

function titleColumns(title) {
  // Quotes and spaces go first, then separators and opening brackets split the title, and closing
  // marks are dropped: 短歌行·其一 becomes two columns. Empty parts are removed, so the result always
  // has a first column with text.
  const parts = title
    .replace(/[《》〈〉「」“”"'\s]/g, '')
    .split(/[·・/，,（(]/)
    .map(part => [...part.replace(/[）)。、！？]/g, '')])
    .filter(part => part.length);
  if (!parts.length) return [['无', '题']];
  if (parts.length === 1 && parts[0].length > 7) {
    // A long undivided title is split in half, the first column taking the odd character but never
    // more than seven: 九月九日忆山东兄弟 becomes 九月九日忆 and 山东兄弟.
    const half = Math.min(7, Math.ceil(parts[0].length / 2));
    return [parts[0].slice(0, half), cut(parts[0].slice(half), 8)];
  }
  // Parts after the second are left out.
  return [cut(parts[0], 8), ...(parts[1] ? [cut(parts[1], 8)] : [])];
}

/**
 * The ellipsis counts towards `max`: ten characters with a limit of 8 become seven and the sign.
 */
const cut = (chars, max) => (chars.length > max ? [...chars.slice(0, max - 1), '…'] : chars);

function down(chars, x, y, size, step, color, weight, opacity = 1) {
  // SVG takes a list of positions and sets the characters one by one, so repeating x and stepping
  // y writes downwards without a vertical writing mode.
  const xs = chars.map(() => n(x)).join(' ');
  const ys = chars.map((_, i) => n(y + i * step)).join(' ');
  return `<text x="${xs}" y="${ys}" text-anchor="middle" font-size="${n(size)}" font-weight="${weight}" fill="${color}" fill-opacity="${opacity}" font-family="${SONG}">${escapeXml(chars.join(''))}</text>`;
}

/* Frame and helpers */

function svg(size, c, r, body, height = size) {
  // Runs after the body has been drawn, so it takes the last draw. The viewBox is always 400 wide
  // and only its height follows the proportions, so a 200 x 200 portrait is drawn in 400 x 400
  // units. The filters `w` and `b` roughen the shapes that refer to them.
  const seed = r.int(1, 900);
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${height}" viewBox="0 0 400 ${(400 * height) / size}">` +
    `<filter id="w" x="-5%" y="-5%" width="110%" height="110%"><feTurbulence type="fractalNoise" baseFrequency=".016 .03" numOctaves="3" seed="${seed}"/><feDisplacementMap in="SourceGraphic" scale="16"/></filter>` +
    `<filter id="b" x="-10%" y="-10%" width="120%" height="120%"><feTurbulence type="fractalNoise" baseFrequency=".05" numOctaves="2" seed="${seed}"/><feDisplacementMap in="SourceGraphic" scale="6"/></filter>` +
    `<rect width="400" height="${(400 * height) / size}" fill="${c.paper}"/>${body}</svg>`
  );
}

function random(text) {
  let a = 2166136261;
  // Folds each character into a 32-bit state that then seeds the generator; Math.imul keeps the
  // product within 32 bits. Any change here or in `next` redraws all pictures.
  for (const ch of text) a = Math.imul(a ^ ch.codePointAt(0), 16777619);
  let count = 0;
  const next = () => {
    a = (a + 0x6d2b79f5) | 0;
    let t = Math.imul(a ^ (a >>> 15), 1 | a);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    // The unsigned shift and the division give a value from 0 up to but not including 1, so `pick`
    // stays within its list.
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
  next();
  return {
    num: (from, to) => from + next() * (to - from),
    // Both ends can occur, but each is half as likely as a value between them: int(2, 4) gives 3
    // half of the time.
    int: (from, to) => Math.round(from + next() * (to - from)),
    bool: chance => next() < chance,
    pick: list => list[Math.floor(next() * list.length)],
    // Separate from the random state, so numbering ids does not disturb the drawing.
    count: () => ++count,
  };
}

/**
 * One decimal keeps the markup short. It also coarsens opacities and scales passed through it: 0.6
 * * 0.55 becomes 0.3.
 */
const n = value => Math.round(value * 10) / 10;
/**
 * Titles and names come from data and go into text elements; as numeric references their special
 * characters cannot end the element. An ampersand becomes 38 in that notation.
 */
const escapeXml = text => String(text).replace(/[&<>"]/g, ch => `&#${ch.charCodeAt(0)};`);
