/** From a cover's colour to the two colours of the fog. Channels run from 0 to 1. */
import { clamp } from '../../../../kernel/clamp';
import { hsvToRgb, NO_COLOUR, parseColour, rgbToHsv } from '../../../../kernel/colour';

export interface FogTheme {
  baseR: number;
  baseG: number;
  baseB: number;
  mistR: number;
  mistG: number;
  mistB: number;
}

type Triple = [number, number, number];

export const TEAL = { r: 0.14, g: 0.66, b: 0.62 };
const PAGE_K = 0.86;
const SAT_BOOST = 1.65;
const SAT_ADD = 0.18;
const SAT_CAP = 0.92;
const NEAR_GREY = 0.04;

const clamp01 = (value: number) => clamp(value, 0, 1);

export function hexToRgb01(hex?: string | null): typeof TEAL {
  // Notations with a bracket, such as `rgb(...)`, aren't parsed and give teal, as does a text that
  // `parseColour` can't read.
  const colour = hex?.includes('(') ? null : parseColour(hex || NO_COLOUR);
  return colour ? { r: colour.r / 255, g: colour.g / 255, b: colour.b / 255 } : TEAL;
}

export function applyTheme(r: number, g: number, b: number): FogTheme {
  const [h, s, v] = rgbToHsv(clamp01(r), clamp01(g), clamp01(b));
  // `s * v` is the gap between the strongest and the weakest channel. Below 0.04 the cover counts
  // as grey and gets a faint tint at most, else a grey cover would turn vivid. Others are
  // strengthened: 0.4 becomes 0.4 * 1.65 + 0.18 = 0.84, and 0.5 stops at the cap of 0.92.
  const base =
    s * v < NEAR_GREY
      ? hsvToRgb(h, Math.min(0.16, s + 0.05), v)
      : hsvToRgb(h, Math.min(SAT_CAP, s * SAT_BOOST + SAT_ADD), clamp(v, 0.34, 0.78));
  // Taken from the finished base, so the mist follows its limits too. Its saturation is at least
  // 0.4, even over a grey page.
  const [hue, saturation, value] = rgbToHsv(...base);
  const [mistR, mistG, mistB] = hsvToRgb(
    hue,
    clamp(saturation * 1.12, 0.4, 0.9),
    Math.min(0.86, value + 0.1),
  );
  return { baseR: base[0], baseG: base[1], baseB: base[2], mistR, mistG, mistB };
}

export function themeOf(hex?: string | null): FogTheme {
  const { r, g, b } = hexToRgb01(hex);
  return applyTheme(r, g, b);
}

export const pageColour = ({ baseR, baseG, baseB }: FogTheme): Triple => [
  baseR * PAGE_K,
  baseG * PAGE_K,
  baseB * PAGE_K,
];

export const mistColour = ({ mistR, mistG, mistB }: FogTheme): Triple => [mistR, mistG, mistB];

/** The share of a colour on which white words keep 4.5 : 1. */
export function readableShare([r, g, b]: Triple): number {
  const light = 0.2126 * r ** 2.2 + 0.7152 * g ** 2.2 + 0.0722 * b ** 2.2;
  // Scaling the channels by k scales the light by k ** 2.2, hence the root. A light of 0.35 gives
  // 0.5 ** (1 / 2.2) = 0.73. Black divides by zero, and `min` turns that into 1.
  return Math.min(1, (0.175 / light) ** (1 / 2.2));
}

/** Over black. The lit folds of the fog are lighter than its mist colour. */
export function readableOpacity(theme: FogTheme): number {
  const lit = mistColour(theme).map(channel => channel * 1.17) as Triple;
  return Math.min(readableShare(lit), readableShare(pageColour(theme)));
}
