/** Arithmetic on cover colours. All of it is offered to other rooms under these names. */
import { clamp } from '../../kernel/clamp';
import { type Colour, hsvToRgb, luminance, parseColour, rgbToHex, rgbToHsv } from '../../kernel/colour';

export { rgbToHex };

const LIGHT_TARGET = 242;
const LIGHT_PASSES = 16;
/** How much white each pass mixes in. */
const WHITE_SHARE = 0.18;
const NEUTRAL_SPREAD = 28;
const NEUTRAL_LUMINANCE = 28;
const DEEPER = 0.62;

export const parseHex = parseColour;

/** The colour as a tint that black words can be read on. */
export function liftToLightRange(hex: string): string {
  let colour = parseHex(hex);
  if (!colour) return hex;
  for (let pass = 0; pass < LIGHT_PASSES && luminance(colour) < LIGHT_TARGET; pass++) {
    colour = lighter(colour);
  }
  return rgbToHex(colour.r, colour.g, colour.b);
}

function lighter(colour: Colour): Colour {
  const { r, g, b } = colour;
  const need = LIGHT_TARGET - luminance(colour);
  const sum = r + g + b;
  if (sum <= 0) return { r: 200, g: 200, b: 200 };
  const lift = (c: number) => Math.min(255, c + (need * c) / sum + (255 - c) * WHITE_SHARE);
  return { r: lift(r), g: lift(g), b: lift(b) };
}

/** A fuller colour of the same hue. Greys stay as they are. */
export function saturateKeepHue(hex: string, satMul = 1.65, satAdd = 0.18): string {
  const colour = parseHex(hex);
  if (!colour) return hex;
  const { r, g, b } = colour;
  const [hue, saturation, value] = rgbToHsv(r / 255, g / 255, b / 255);
  if (saturation * value < 0.04) return rgbToHex(r, g, b);
  const vivid = hsvToRgb(hue, Math.min(0.92, saturation * satMul + satAdd), clamp(value, 0.34, 0.78) * 255);
  return rgbToHex(...vivid);
}

export const ensureVivid = (hex: string): string => saturateKeepHue(hex);
export const vividIfNeutral = ensureVivid;

export function isNeutralColor(hex: string): boolean {
  const colour = parseHex(hex);
  if (!colour) return true;
  const channels = [colour.r, colour.g, colour.b];
  const spread = Math.max(...channels) - Math.min(...channels);
  return spread < NEUTRAL_SPREAD || luminance(colour) < NEUTRAL_LUMINANCE;
}

/** The ground of the immersive looks, under white words. */
export function deepenForDivine(hex: string): string {
  const colour = parseHex(hex);
  return colour ? rgbToHex(colour.r * DEEPER, colour.g * DEEPER, colour.b * DEEPER) : hex;
}

/** Lighter by that amount on every channel, or darker. */
export function adjustColor(hex: string, amount: number): string {
  const colour = parseHex(hex);
  return colour ? rgbToHex(colour.r + amount, colour.g + amount, colour.b + amount) : hex;
}
