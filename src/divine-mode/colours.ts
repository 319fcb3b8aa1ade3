/** Sums on "#rrggbb" colours. What is no colour counts as black. */
import { luminance, parseColour, rgbToHex } from '../kernel/colour';

const read = (hex: string) => parseColour(hex) ?? { r: 0, g: 0, b: 0 };

function channels(hex: string): number[] {
  const { r, g, b } = read(hex);
  return [r, g, b];
}

function mapped(hex: string, change: (channel: number, at: number) => number): string {
  const [r, g, b] = channels(hex).map(change);
  return rgbToHex(r!, g!, b!);
}

/**
 * Each channel is made linear before weighting, so black gives 0 and white 1.
 */
function getLuminance(hex: string): number {
  const [r, g, b] = channels(hex).map(channel => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!;
}

export const DivineModeUtils = {
  // Darkening by 0.75 keeps a quarter: 200 becomes 50. Lightening moves towards 255 instead: 200
  // by 0.5 is 227.5, floored to 227.
  darkenColor: (hex: string, amount: number) => mapped(hex, channel => Math.floor(channel * (1 - amount))),
  lightenColor: (hex: string, amount: number) =>
    mapped(hex, channel => Math.floor(channel + (255 - channel) * amount)),
  /** `ratio` is the share of the second colour. */
  mixColor(first: string, second: string, ratio: number): string {
    const other = channels(second);
    // With 100, 200 and a ratio of 0.25 the channel becomes 75 + 50 = 125.
    return mapped(first, (channel, at) => channel * (1 - ratio) + other[at]! * ratio);
  },
  saturateColor(hex: string, amount = 0.3): string {
    const grey = luminance(read(hex));
    // Pushes each channel away from the grey: at grey 100 and amount 0.3, 200 becomes 230. An
    // amount of -1 leaves plain grey.
    return mapped(hex, channel => grey + (channel - grey) * (1 + amount));
  },
  getLuminance,
  getContrastRatio(first: string, second: string): number {
    const both = [getLuminance(first), getLuminance(second)];
    // The lighter colour goes on top, so the order of arguments does not matter. The 0.05 keeps
    // black from dividing by zero; black on white gives 1.05 / 0.05 = 21.
    return (Math.max(...both) + 0.05) / (Math.min(...both) + 0.05);
  },
};
