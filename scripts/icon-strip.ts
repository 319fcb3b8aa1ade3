import { readFile } from 'node:fs/promises';
import type { Plugin } from 'esbuild';

const SIDE = 24;
const LINE = /^ *--i-([\w-]+): "(.+)";$/gm;
const PEN = "fill='none' stroke='#000' stroke-width='1.75' stroke-linecap='round' stroke-linejoin='round'";

/**
 * The drawings of `icons.css` one below another in a single picture; a name then means a place there.
 * `url("icons: play like")` is the same picture with only these in their places.
 */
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
  const picture = (drawings: string[]) => {
    const svg = `<svg xmlns='http://www.w3.org/2000/svg' ${box} ${PEN}>${drawings.join('')}</svg>`;
    return `url("data:image/svg+xml,${svg.replaceAll('#', '%23')}")`;
  };
  const only = (chosen: string[]) => picture(paths.filter((_, at) => chosen.includes(names[at]!)));
  return [
    styles
      .replace(LINE, (_, name) => `--i-${name}: ${place(name)};`)
      .replace('url("icons")', picture(paths))
      .replace(/url\("icons: (.+?)"\)/, (_, chosen) => only(chosen.split(' '))),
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
