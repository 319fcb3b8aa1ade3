/*
 * Times a search typed into the app against the bare request for the same words, both until the
 * hits have a layout. Each round runs the app first and keeps the markup it produced, which the
 * plain half then inserts after its own request, so the two differ in the app's work and not in
 * the rows.
 */
import { type Bench, type Figure, newPhone, ratio, waitForWorks } from './bench';

const ROUNDS = 21;
/** More than a page of works. */
const WORDS = '李白';

/** Runs in the page: from Enter, or from a bare request, until the hits are laid out. */
async function timeSearches([words, rounds]: readonly [string, number]) {
  const input = document.querySelector<HTMLInputElement>('#search-input')!;
  const hits = document.getElementById('search-player-hits')!;
  const url = `api/content/search.php?q=${words}&page=1&per_page=30`;
  const times = { app: [] as number[], plain: [] as number[] };
  for (let round = 0; round < rounds; round++) {
    hits.replaceChildren();
    // Lets the work of emptying the list end before the clock starts.
    await new Promise(resolve => setTimeout(resolve, 100));
    let start = performance.now();
    input.value = words;
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    // Resolves at the first change to the list's children; reading offsetHeight below then forces
    // their layout into the time. A list without height adds no time.
    await new Promise(resolve => new MutationObserver(resolve).observe(hits, { childList: true }));
    if (hits.offsetHeight) times.app.push(performance.now() - start);

    const markup = hits.innerHTML;
    hits.replaceChildren();
    await new Promise(resolve => setTimeout(resolve, 100));
    start = performance.now();
    // The parsed answer is dropped, but waiting for it gives the plain side the cost of the
    // request and its JSON.
    await (await fetch(url)).json();
    hits.innerHTML = markup;
    if (hits.offsetHeight) times.plain.push(performance.now() - start);
  }
  return times;
}

export async function measureSearch(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench);
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/`);
  await waitForWorks(page);
  await page.locator('#search-input').tap();
  const { app, plain } = await page.evaluate(timeSearches, [WORDS, ROUNDS] as const);
  await context.close();
  return [ratio('from Enter to 30 hits', app, plain, 1.5)];
}
