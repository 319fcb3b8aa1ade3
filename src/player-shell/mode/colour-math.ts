/** Arithmetic on cover colours. All of it is offered to other rooms under these names. */
import { clamp } from '../../kernel/clamp';
import { type Colour, luminance, parseColour } from '../../kernel/colour';

const LIGHT_TARGET = 242;
const LIGHT_PASSES = 16;
/** How much white each pass mixes in. */
const WHITE_SHARE = 0.18;
const NEUTRAL_SPREAD = 28;
const NEUTRAL_LUMINANCE = 28;
const DEEPER = 0.62;

export const parseHex = parseColour;

export function rgbToHex(r: number, g: number, b: number): string {
  const digits = [r, g, b].map(channel => clamp(Math.round(channel), 0, 255).toString(16).padStart(2, '0'));
  return `#${digits.join('')}`;
}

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
  const [r, g, b] = [colour.r / 255, colour.g / 255, colour.b / 255];
  const most = Math.max(r, g, b);
  const spread = most - Math.min(r, g, b);
  if (spread < 0.04) return rgbToHex(colour.r, colour.g, colour.b);

  const saturation = Math.min(0.92, (spread / most) * satMul + satAdd);
  const value = clamp(most, 0.34, 0.78);
  const sixths = most === r ? (g - b) / spread : most === g ? (b - r) / spread + 2 : (r - g) / spread + 4;
  // Each channel is the same curve of the hue, a third of the circle apart.
  const channel = (shift: number) => {
    const at = (shift + sixths + 6) % 6;
    return 255 * value * (1 - saturation * clamp(Math.min(at, 4 - at), 0, 1));
  };
  return rgbToHex(channel(5), channel(3), channel(1));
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
