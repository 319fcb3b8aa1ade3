/** The shapes that the screen reports as text, in its own pixels. */

export interface Box {
  l: number;
  t: number;
  r: number;
  b: number;
}

/** The box around "x,y;x,y;…". Pieces that are no point are skipped. */
export function cornerBounds(text: string): Box | null {
  const points = text
    .split(';')
    .map(piece => piece.split(',').slice(0, 2).map(Number))
    .filter(point => point.length === 2 && point.every(Number.isFinite));
  if (!points.length) return null;
  const [xs, ys] = [points.map(([x]) => x!), points.map(([, y]) => y!)];
  return { l: Math.min(...xs), t: Math.min(...ys), r: Math.max(...xs), b: Math.max(...ys) };
}

export function parseLtrb(text: string): Box | null {
  const [l, t, r, b] = text.split(',').map(Number);
  return b === undefined ? null : { l: l!, t: t!, r: r!, b };
}

/** Boxes that only touch don't overlap. */
export const ltrbOverlap = (one: Box, other: Box) =>
  one.l < other.r && one.r > other.l && one.t < other.b && one.b > other.t;
