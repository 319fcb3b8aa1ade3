import { clamp } from './clamp';

export interface Colour {
  r: number;
  g: number;
  b: number;
}

const LIGHT = 140;
/** Stands in where a cover has no colour. */
export const NO_COLOUR = '#bbc7a4';

export const luminance = ({ r, g, b }: Colour): number => 0.299 * r + 0.587 * g + 0.114 * b;

export const isLightColour = (colour: Colour): boolean => luminance(colour) >= LIGHT;

/** Reads "rgb(…)", "rgba(…)" and hex colours. The alpha doesn't count. */
export function parseColour(text: string): Colour | null {
  const channels = /rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)/i.exec(text);
  if (channels) return { r: +channels[1]!, g: +channels[2]!, b: +channels[3]! };
  const digits = /^#?([0-9a-f]{6}|[0-9a-f]{3})$/i.exec(text.trim())?.[1];
  if (!digits) return null;
  const hex = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  const [r, g, b] = [0, 2, 4].map(at => Number.parseInt(hex.slice(at, at + 2), 16));
  return { r: r!, g: g!, b: b! };
}

export function rgbToHex(r: number, g: number, b: number): string {
  const digits = [r, g, b].map(channel => clamp(Math.round(channel), 0, 255).toString(16).padStart(2, '0'));
  return `#${digits.join('')}`;
}

type Triple = [number, number, number];

/** Hue and saturation run from 0 to 1, the value as far as the channels do. */
export function rgbToHsv(r: number, g: number, b: number): Triple {
  const max = Math.max(r, g, b);
  const d = max - Math.min(r, g, b);
  const sixths = d <= 0.0001 ? 0 : max === r ? (g - b) / d : max === g ? (b - r) / d + 2 : (r - g) / d + 4;
  return [sixths / 6 + (sixths < 0 ? 1 : 0), max < 0.0001 ? 0 : d / max, max];
}

export function hsvToRgb(h: number, s: number, v: number): Triple {
  // Each channel is the same curve of the hue, a third of the circle apart.
  const channel = (start: number) => {
    const k = (start + h * 6) % 6;
    return v * (1 - s * clamp(Math.min(k, 4 - k), 0, 1));
  };
  return [channel(5), channel(3), channel(1)];
}

export const topColour = (image: HTMLImageElement) => meanColour(image, 0.18, 8);

/** The average colour of a picture, or of a share of it from the top; null when it isn't there yet or may not be read. */
export function meanColour(image: HTMLImageElement, share = 1, rows = 16): Colour | null {
  const width = image.naturalWidth || image.width;
  const height = image.naturalHeight || image.height;
  if (!width || !height) return null;
  const canvas = new OffscreenCanvas(16, rows);
  const brush = canvas.getContext('2d', { willReadFrequently: true })!;
  const strip = Math.max(1, Math.round(height * share));
  try {
    brush.drawImage(image, 0, 0, width, strip, 0, 0, 16, rows);
    return average(brush.getImageData(0, 0, 16, rows).data);
  } catch {
    return null;
  }
}

function average(pixels: Uint8ClampedArray): Colour | null {
  const sum = { r: 0, g: 0, b: 0 };
  let count = 0;
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! < 16) continue;
    sum.r += pixels[at]!;
    sum.g += pixels[at + 1]!;
    sum.b += pixels[at + 2]!;
    count++;
  }
  return count ? { r: sum.r / count, g: sum.g / count, b: sum.b / count } : null;
}
