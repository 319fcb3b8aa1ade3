/*
 * Opens the start page once on a new phone and adds up the body sizes of its scripts and style
 * sheets. The listener is set before the page is opened, so that early requests count too, and the
 * sizes are awaited before the context closes.
 */
import { type Bench, type Figure, newPhone } from './bench';

/** Scripts and styles that a new phone fetches, as they come over the line. */
export async function measureWeight(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench);
  const page = await context.newPage();
  const sizes: Promise<number>[] = [];
  page.on('requestfinished', request => {
    if (!['script', 'stylesheet'].includes(request.resourceType())) return;
    sizes.push(request.sizes().then(size => size.responseBodySize));
  });
  await page.goto(`${bench.server.url}/lumora/`, { waitUntil: 'networkidle' });
  // A sum of 327680 B gives 320 KB, which is just the goal.
  const bytes = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  await context.close();
  const from = `${sizes.length} files, compressed`;
  return [{ what: 'weight of the first load', value: bytes / 1024, goal: 320, unit: 'KB', from }];
}
