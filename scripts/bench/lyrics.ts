import type { Page } from 'playwright-core';
import { readSpokenWorks } from '../../dev/server/library/spoken-works';
import type { LyricWork } from '../../src/player-shell/lyrics-panel/lyric-types';
import { type Bench, type Figure, NotBuilt, newPhone, ratio } from './bench';
import { swipeThrough } from './scrolling';

const ROUNDS = 15;

/** A page with the lyrics panel, and the longest text of the library for it. */
async function openLongest(bench: Bench): Promise<{ page: Page; work: LyricWork }> {
  const context = await newPhone(bench);
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/`);
  if (!(await page.evaluate(() => 'LmrLyricsPanel' in window)))
    throw new NotBuilt('there is no lyrics panel');
  const length = ({ lines }: { lines: string[] }) => lines.join('').length;
  const [longest] = (await readSpokenWorks()).sort((a, b) => length(b) - length(a));
  const address = `${bench.server.url}/lumora/api/content/work.php?include_lyrics=1&id=${longest!.id}`;
  const { work } = await (await context.request.get(address)).json();
  return { page, work };
}

/** The longest text with its pinyin, against the same rows as ready markup. */
export async function measureLyrics(bench: Bench): Promise<Figure[]> {
  const { page, work } = await openLongest(bench);
  const { app, plain } = await page.evaluate(
    ([text, rounds]) => window.__stopwatch.paintLyrics(text, rounds),
    [work, ROUNDS] as const,
  );
  await page.context().close();
  return [ratio('painting the longest text', app, plain, 1.5)];
}

export async function measureLyricsScrolling(bench: Bench): Promise<Figure[]> {
  const { page, work } = await openLongest(bench);
  await page.evaluate(text => window.__stopwatch.openLyrics(text), work);
  const figure = await swipeThrough('scrolling the lyrics', page);
  await page.context().close();
  return [figure];
}
