/** How fast the built app is, beside plain pages that do the same: `npm run bench`. */

import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import * as esbuild from 'esbuild';
import { chromium } from 'playwright-core';
import { startServer } from '../dev/server/server';
import { measureBackgrounds } from './bench/backgrounds';
import type { Bench, Figure } from './bench/bench';
import { serveBitmaps } from './bench/bitmaps';
import { measureImmersiveLyrics } from './bench/immersive';
import { measureIslands } from './bench/islands';
import { measureLyrics, measureLyricsScrolling } from './bench/lyrics';
import { measureMessages } from './bench/messages';
import { measurePlayerScreen } from './bench/player-screen';
import { measureHomeScrolling, measureMomentsScrolling } from './bench/scrolling';
import { measureSearch } from './bench/search';
import { measureRandomSound, measureSound } from './bench/sound';
import { measureStart } from './bench/start';
import { measureUpdates } from './bench/updates';
import { measureVideos } from './bench/videos';
import { measureWeight } from './bench/weight';
import { build } from './build';
import { CHROMIUM_FLAGS, findChromium } from './chromium.mjs';

/**
 * A path from this module's own place, so the bench can be started from any folder.
 */
const STOPWATCH = fileURLToPath(new URL('./bench/stopwatch.ts', import.meta.url));

/**
 * They run in this order. The function names matter, because the command line chooses by them.
 */
const MEASURES = [
  measureStart,
  measureSound,
  measureRandomSound,
  measureLyrics,
  measureHomeScrolling,
  measureLyricsScrolling,
  measureMomentsScrolling,
  measureImmersiveLyrics,
  measureBackgrounds,
  measurePlayerScreen,
  measureSearch,
  measureMessages,
  measureVideos,
  measureUpdates,
  measureIslands,
  measureWeight,
];

/**
 * The mark compares the exact value, not the rounded one: 4.04 ms against a goal of 4 prints as
 * 4.0 and still fails.
 */
function show({ what, value, goal, unit, from }: Figure): void {
  const measured = `${value.toFixed(unit === '×' ? 2 : 1)} ${unit}`;
  console.log(
    `${value <= goal ? '✓' : '✗'} ${what.padEnd(38)} ${measured.padEnd(14)} goal ${`${goal} ${unit}`.padEnd(12)} ${from}`,
  );
}

/**
 * The app is built into a new temporary folder, so a run neither uses nor overwrites an ordinary
 * build. The server needs that build, so it starts afterwards.
 */
const dist = await mkdtemp(join(tmpdir(), 'lumora-bench-'));
await build({ outdir: dist });
const server = await startServer({ dist, quiet: true });
const browser = await chromium.launch({
  executablePath: findChromium({ whole: true }),
  args: CHROMIUM_FLAGS,
});
/**
 * Stays in memory, since `newPhone` hands the text to the browser as an init script.
 */
const stopwatch = await esbuild.build({ entryPoints: [STOPWATCH], bundle: true, write: false });
const bench: Bench = { server, dist, browser, stopwatch: stopwatch.outputFiles[0]!.text };
try {
  await serveBitmaps(bench);
  // `npm run bench -- search` runs only the measures with that word in their name.
  const chosen = new RegExp(process.argv[2] ?? '', 'i');
  // The pattern ignores case and may match a part of the name: `scroll` picks three measures, and
  // no argument picks all. They run one after another, so that they don't slow each other down.
  for (const measure of MEASURES.filter(({ name }) => chosen.test(name))) {
    for (const figure of await measure(bench)) show(figure);
  }
} finally {
  // The browser goes first, while its server still runs, and the folder goes last, when nothing is
  // served from it any more.
  await browser.close();
  await server.close();
  await rm(dist, { recursive: true, force: true });
}
