/** A looping GIF of RGBA frames. Each frame holds only what has changed. */
const UNCHANGED = 255;

/**
 * Adds the squares of the differences in the three low bytes and ignores the fourth, alpha. The
 * root is left out, since the results are merely compared.
 */
const distance = (a: number, b: number) =>
  [0, 8, 16].reduce((sum, shift) => sum + (((a >> shift) & 255) - ((b >> shift) & 255)) ** 2, 0);
/**
 * The low byte comes first, as GIF wants it: 1600 becomes 64 and 6, because 6 × 256 + 64 = 1600.
 */
const word = (value: number) => [value & 255, value >> 8];

/** Takes, again and again, the colour that is worst served so far. */
function choosePalette(pixels: Uint32Array): number[] {
  const counts = new Map<number, number>();
  for (const pixel of pixels) counts.set(pixel, (counts.get(pixel) ?? 0) + 1);
  // The starting gap lies above any real distance (3 × 255² = 195,075), so the first pick is the
  // most frequent colour. The root keeps large even areas from taking the whole palette.
  const all = [...counts].map(([colour, count]) => ({ colour, weight: Math.sqrt(count), gap: 1e6 }));
  return Array.from({ length: UNCHANGED }, () => {
    const { colour } = all.reduce((a, b) => (b.gap * b.weight > a.gap * a.weight ? b : a));
    for (const other of all) other.gap = Math.min(other.gap, distance(other.colour, colour));
    return colour;
  });
}

function compress(indices: Uint8Array): number[] {
  const bytes: number[] = [];
  const table = new Map<number, number>();
  let [held, bits, width, run] = [0, 0, 9, indices[0]!];
  // Codes are packed from the lowest bit up. Fewer than eight bits stay in `held` between calls.
  const put = (code: number) => {
    held |= code << bits;
    for (bits += width; bits >= 8; bits -= 8, held >>= 8) bytes.push(held & 255);
  };
  put(256);
  for (const index of indices.subarray(1)) {
    const key = (run << 8) | index;
    const known = table.get(key);
    if (known === undefined) {
      put(run);
      // Codes below 256 stand for single indices, 256 clears the table and 257 ends the data, so
      // the first learned run gets 258.
      const code = 258 + table.size;
      // GIF codes have at most twelve bits. The clear code still goes out at the old width, and
      // then both sides start again at nine.
      if (code === 4096) {
        put(256);
        table.clear();
        width = 9;
      } else {
        if (code === 1 << width) width++;
        table.set(key, code);
      }
    }
    run = known ?? index;
  }
  put(run);
  put(257);
  bytes.push(held);
  // Puts a length before each block of up to 255 bytes: 300 bytes become blocks of 255 and 45.
  return bytes.flatMap((byte, at) => (at % 255 ? [byte] : [Math.min(255, bytes.length - at), byte]));
}

export function encodeGif(frames: Uint32Array[], width: number, height: number, delayMs: number): Buffer {
  const palette = choosePalette(frames[0]!);
  const nearest = new Map<number, number>();
  const indexOf = (pixel: number) => {
    if (!nearest.has(pixel)) {
      const gaps = palette.map(colour => distance(colour, pixel));
      nearest.set(pixel, gaps.indexOf(Math.min(...gaps)));
    }
    return nearest.get(pixel)!;
  };
  const size = [...word(width), ...word(height)];
  const pictures = frames.map((frame, number) => {
    // The first frame has no predecessor, so it is drawn in full. The palette has 255 colours, so
    // no real colour gets the index 255.
    const indices = new Uint8Array(frame.length).map((_, at) =>
      frame[at] === frames[number - 1]?.[at] ? UNCHANGED : indexOf(frame[at]!),
    );
    return [
      0x21,
      0xf9,
      4,
      5,
      ...word(delayMs / 10),
      UNCHANGED,
      0,
      0x2c,
      0,
      0,
      0,
      0,
      ...size,
      0,
      8,
      ...compress(indices),
      0,
    ];
  });
  const colours = [...palette, 0].flatMap(colour => [
    colour & 255,
    (colour >> 8) & 255,
    (colour >> 16) & 255,
  ]);
  const head = [
    ...Buffer.from('GIF89a'),
    ...size,
    0xf7,
    0,
    0,
    ...colours,
    0x21,
    0xff,
    11,
    ...Buffer.from('NETSCAPE2.0'),
    3,
    1,
    0,
    0,
    0,
  ];
  return Buffer.concat([head, ...pictures, [0x3b]].map(part => Buffer.from(part)));
}
