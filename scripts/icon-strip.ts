import { readFile } from 'node:fs/promises';
import type { Plugin } from 'esbuild';

const SIDE = 24;
const LINE = /^ *--i-([\w-]+): "(.+)";$/gm;
const PEN = "fill='none' stroke='#000' stroke-width='1.75' stroke-linecap='round' stroke-linejoin='round'";

/** The drawings of `icons.css` one below another in a single picture; a name then means a place there. */
export function joinIcons(styles: string): string {
  const names: string[] = [];
  const paths: string[] = [];
  for (const [, name, drawing] of styles.matchAll(LINE)) {
    names.push(name!);
    paths.push(drawing!.replaceAll('<path', `<path transform='translate(0 ${SIDE * names.length})'`));
  }
  // An empty place at each end: rounding can't reach past the picture.
  const last = names.length + 1;
  const place = (name: string) => `0 ${((100 * (names.indexOf(name) + 1)) / last).toFixed(4)}%`;
  const box = `viewBox='0 0 ${SIDE} ${SIDE * (last + 1)}'`;
  const picture = `<svg xmlns='http://www.w3.org/2000/svg' ${box} ${PEN}>${paths.join('')}</svg>`;
  return [
    styles
      .replace(LINE, (_, name) => `--i-${name}: ${place(name)};`)
      .replace('url("icons")', `url("data:image/svg+xml,${picture.replaceAll('#', '%23')}")`),
    ...names.map(name => `.lmr-i-${name} { --i: var(--i-${name}) }`),
  ].join('\n');
}

/** For every style sheet with icons in it. */
export const iconStrip: Plugin = {
  name: 'icon-strip',
  setup(build) {
    build.onLoad({ filter: /[\\/]styles[\\/]icons\.css$/ }, async ({ path }) => ({
      contents: joinIcons(await readFile(path, 'utf8')),
      loader: 'css',
    }));
  },
};
