/** What the look in the work's own colour checks of itself. */
import { luminance, parseColour } from '../../kernel/colour';
import type { SelfCheck } from '../../kernel/self-check';
import { ensureVivid } from './colour-math';

/** Black words need paper at least that light. */
const LIGHT_PAPER = 230;

export const PAPER_CHECKS: SelfCheck<Record<'natural' | 'light' | 'painted', string>>[] = [
  {
    probe: 'color-mode.paint',
    // Gives the first fault that holds, with the colours and the lightness as evidence, or false
    // when there is none. The order of the faults therefore decides which reason is told.
    find(colours) {
      const { natural, light, painted } = colours;
      const is = (hex: string) => hex.toLowerCase() === painted.toLowerCase();
      const colour = parseColour(painted);
      // A colour that can't be parsed gets 0, which "still-dark" passes over; a lightness of 229
      // counts as dark, 230 doesn't.
      const lum = colour ? Math.round(luminance(colour)) : 0;
      const faults = {
        'vivid-applied': natural && is(ensureVivid(natural)),
        'still-dark': lum > 0 && lum < LIGHT_PAPER,
        'natural-not-lifted': light && !is(light) && is(natural),
      };
      const reason = Object.entries(faults).find(([, isSo]) => isSo)?.[0];
      return reason !== undefined && { reason, ...colours, lum };
    },
  },
];
