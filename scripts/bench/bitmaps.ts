import { Reply } from '../../dev/server/exchange';
import { type Bench, newPhone, waitForWorks } from './bench';

const SIZE = { width: 360, height: 360 };

/**
 * The sample library draws its covers as vectors, which cost a browser more than all else on the home page.
 * Real covers are photographs and scans, so the benchmark turns those that the home page shows into such.
 */
export async function serveBitmaps(bench: Bench): Promise<void> {
  const { server } = bench;
  const context = await newPhone(bench, { user: 'demo' });
  const page = await context.newPage();
  await page.goto(`${server.url}/lumora/`);
  await waitForWorks(page);
  const covers = new Set(server.log.map(({ path }) => path).filter(path => path.startsWith('tu/')));

  await page.goto('about:blank');
  await page.setViewportSize(SIZE);
  for (const path of covers) {
    await page.setContent(
      `<img src="${server.url}/lumora/${path}" style="position: fixed; inset: 0; width: 100%">`,
    );
    const picture = await page.screenshot({ type: 'jpeg', quality: 85, scale: 'css' });
    const headers = { 'cache-control': 'public, max-age=86400' };
    server.on.get(path, () => new Reply(picture, { type: 'image/jpeg', headers }));
  }
  await context.close();
}
