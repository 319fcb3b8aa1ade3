import { readSpokenWorks } from '../../dev/server/library/spoken-works';
import { type Bench, type Figure, newPhone, ratio } from './bench';
import { swipeThrough } from './scrolling';

const ROUNDS = 15;
/** Nobody scrolls on before looking at the first lines. */
const GLANCE_MS = 1000;

export async function longestText(): Promise<number> {
  const length = ({ lines }: { lines: string[] }) => lines.join('').length;
  const [longest] = (await readSpokenWorks()).sort((a, b) => length(b) - length(a));
  return longest!.id;
}

/** The longest text with its pinyin, against the same rows as ready markup. */
export async function measureLyrics(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench);
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/`);
  const address = `${bench.server.url}/lumora/api/content/work.php?include_lyrics=1&id=${await longestText()}`;
  const { work } = await (await context.request.get(address)).json();
  const { app, plain } = await page.evaluate(
    ([text, rounds]) => window.__stopwatch.paintLyrics(text, rounds),
    [work, ROUNDS] as const,
  );
  await context.close();
  return [ratio('painting the longest text', app, plain, 1.3)];
}

/** The same text in the full player, while it is read out. */
export async function measureLyricsScrolling(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench, { user: 'demo' });
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/?id=${await longestText()}`);
  await page.getByRole('button', { name: '拼音' }).click();
  await page.waitForTimeout(GLANCE_MS);
  const figure = await swipeThrough('scrolling the lyrics', page);
  await context.close();
  return [figure];
}
