/** Finds the colour that most of a picture has. */
import { type Colour, luminance, rgbToHex } from '../../kernel/colour';

const LONGEST_SIDE = 160;
const LEAST_ALPHA = 128;
/** Paper white and deep shadow say nothing about a cover. */
const DARKEST = 20;
const LIGHTEST = 240;
/** How far a channel may lie from its group's. */
const TOLERANCE = 15;

interface Group extends Colour {
  count: number;
}

/** Rejects when the picture can't be loaded. Pictures of other servers must allow to be read. */
export async function loadPicture(source: string): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = source;
  await picture.decode();
  return picture;
}

/** Empty when no spot of the picture has a colour. Throws when the page may not read it. */
export function colourOf(picture: HTMLImageElement): string {
  const { naturalWidth, naturalHeight } = picture;
  const scale = Math.min(1, LONGEST_SIDE / Math.max(naturalWidth, naturalHeight, 1));
  const width = Math.max(1, Math.round(naturalWidth * scale));
  const height = Math.max(1, Math.round(naturalHeight * scale));
  const brush = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  brush.drawImage(picture, 0, 0, width, height);

  const groups: Group[] = [];
  for (const spot of spotsOf(brush.getImageData(0, 0, width, height))) join(groups, spot);
  if (!groups.length) return '';
  const { r, g, b } = groups.reduce((largest, group) => (group.count > largest.count ? group : largest));
  return rgbToHex(r, g, b);
}

/** A grid of spots in the circle around the middle, as the record's label shows it. */
function* spotsOf({ data, width, height }: ImageData): Generator<Colour> {
  const shorter = Math.min(width, height);
  const step = Math.max(8, Math.floor(shorter / 40));
  for (let y = 0; y < height; y += step) {
    for (let x = 0; x < width; x += step) {
      if (Math.hypot(x - width / 2, y - height / 2) > shorter / 2) continue;
      const at = (y * width + x) * 4;
      const spot = { r: data[at]!, g: data[at + 1]!, b: data[at + 2]! };
      const light = luminance(spot);
      if (data[at + 3]! >= LEAST_ALPHA && light >= DARKEST && light <= LIGHTEST) yield spot;
    }
  }
}

function join(groups: Group[], spot: Colour): void {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= TOLERANCE;
  const group = groups.find(({ r, g, b }) => isNear(r, spot.r) && isNear(g, spot.g) && isNear(b, spot.b));
  if (!group) {
    groups.push({ ...spot, count: 1 });
    return;
  }
  const count = ++group.count;
  const mean = (old: number, added: number) => Math.round((old * count + added) / (count + 1));
  Object.assign(group, { r: mean(group.r, spot.r), g: mean(group.g, spot.g), b: mean(group.b, spot.b) });
}
