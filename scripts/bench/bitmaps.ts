import { Reply } from '../../dev/server/exchange';
import { readSpokenWorks } from '../../dev/server/library/spoken-works';
import { type Bench, newPhone, waitForWorks } from './bench';

const SIZE_PX = 360;

/**
 * The sample library draws its pictures as vectors, which cost a browser more than all else on a page.
 * Real ones are photographs and scans, so the benchmark turns them into such: the covers of all works and
 * the pictures and authors of all moments, since every page further down brings others, and whatever else
 * the home page shows.
 */
export async function serveBitmaps(bench: Bench): Promise<void> {
  const { server } = bench;
  const context = await newPhone(bench, { user: 'demo' });
  const page = await context.newPage();
  await page.goto(`${server.url}/lumora/`);
  await waitForWorks(page);
  const shown = server.log.map(({ path }) => path).filter(path => path.startsWith('tu/'));
  const covers = (await readSpokenWorks()).map(({ id }) => `tu/work/${id}.webp`);
  const feed: { moments: { avatar: string; image: string }[] } = await page.evaluate(() =>
    fetch('api/moments.php?action=list&limit=1000').then(answer => answer.json()),
  );
  const posted = feed.moments.flatMap(({ avatar, image }) => [`avatar/${avatar}`, image.slice(1)]);

  const pictures = await page.evaluate(photograph, {
    paths: [...new Set([...shown, ...covers, ...posted.filter(Boolean)])],
    size: SIZE_PX,
  });
  for (const [path, base64] of pictures) {
    const headers = { 'cache-control': 'public, max-age=86400' };
    const picture = Buffer.from(base64, 'base64');
    server.on.get(path, () => new Reply(picture, { type: 'image/jpeg', headers }));
  }
  await context.close();
}

/** Runs in the page. */
async function photograph({ paths, size }: { paths: string[]; size: number }): Promise<[string, string][]> {
  const canvas = new OffscreenCanvas(size, size);
  const brush = canvas.getContext('2d')!;
  const pictures: [string, string][] = [];
  for (const path of paths) {
    const image = new Image();
    image.src = path;
    await image.decode();
    brush.drawImage(image, 0, 0, size, size);
    const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 });
    const bytes = new Uint8Array(await blob.arrayBuffer());
    pictures.push([path, btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))]);
  }
  return pictures;
}
