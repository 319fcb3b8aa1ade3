/*
 * Holds the colour arithmetic to exact results for a few colours, then checks the contrast it
 * leaves for lyrics over a whole spread of them. That last test mounts the player's markup, reads
 * the line's opacity and the background's shade from computed styles, and stacks tint, shade and
 * ink in numbers. The styles must be read while the theme is still set on the root.
 */
import { expect, test } from 'vitest';
import { mountMarkup } from '../../../test/page';
import type { Colour } from '../../kernel/colour';
import {
  adjustColor,
  deepenForDivine,
  ensureVivid,
  liftToLightRange,
  parseHex,
  rgbToHex,
} from './colour-math';

// Black has no channel to scale, so its first pass jumps to 200; four more give 223.9, 235.5,
// 241.2 and 243.9, which rounds to f4.
test.each([
  ['#000000', '#f4f4f4', '#000000'],
  ['#bbc7a4', '#f1f8e5', '#a7c769'],
  ['#336699', '#dcfdff', '#0c5399'],
  ['#7f7f7f', '#f3f3f3', '#7f7f7f'],
  ['#f00', '#ffeded', '#c71010'],
  ['no colour', 'no colour', 'no colour'],
])('%s is %s as paper and %s as an accent', (hex, tint, vivid) => {
  expect([liftToLightRange(hex), ensureVivid(hex)]).toEqual([tint, vivid]);
});

test('shades stay within what a channel holds', () => {
  // On the red channel 250 + 8 is 258 and ends as ff; on the green one 5 - 8 is -3 and ends as 00.
  expect([adjustColor('#fa0510', -8), adjustColor('#fa0510', 8), deepenForDivine('#bbc7a4')]).toEqual([
    '#f20008',
    '#ff0d18',
    '#747b66',
  ]);
});

function lightOf({ r, g, b }: Colour): number {
  const [red, green, blue] = [r, g, b].map(channel => {
    const part = channel / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

const blend = (over: Colour, share: number, under: Colour): Colour => {
  const mix = (channel: keyof Colour) => over[channel] * share + under[channel] * (1 - share);
  return { r: mix('r'), g: mix('g'), b: mix('b') };
};

/**
 * Six steps on three channels make 216 colours, black and white among them.
 */
const STEPS = [0, 51, 102, 153, 204, 255];
const COLOURS = STEPS.flatMap(r => STEPS.flatMap(g => STEPS.map(b => rgbToHex(r, g, b))));

test.each(['light', 'dark'])(
  'the quietest words can be read on the tint of any cover, %s theme',
  async theme => {
    const root = document.documentElement;
    root.dataset['theme'] = theme;
    const host = await mountMarkup('player-shell/full/full-player.html');
    host.querySelector('#panel-player')!.classList.add('is-bg-color');
    host.querySelector('#full-lyrics-body')!.innerHTML = '<p class="lyric-line">床前明月光</p>';
    const inkShare = Number(getComputedStyle(host.querySelector('.lyric-line')!).opacity);
    const shade = getComputedStyle(host.querySelector('.full-player-bg')!, '::after').backgroundColor;
    delete root.dataset['theme'];

    const [r = 0, g = 0, b = 0, shadeShare = 0] = (shade.match(/[\d.]+/g) ?? []).map(Number);
    const contrasts = COLOURS.map(colour => {
      // Order matters: the shade covers the tint first, and the half-clear black ink then mixes
      // with that result.
      const paper = blend({ r, g, b }, shadeShare, parseHex(liftToLightRange(colour))!);
      const ink = blend({ r: 0, g: 0, b: 0 }, inkShare, paper);
      return (lightOf(paper) + 0.05) / (lightOf(ink) + 0.05);
    });
    expect(Math.min(...contrasts)).toBeGreaterThan(4.5);
  },
);
