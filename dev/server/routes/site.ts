import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BundleIndex } from '../../../src/updates/bundle-files';
import { Reply } from '../exchange';
import type { Server } from '../server';
import { madeFor } from '../site-page';
import { staticFile } from '../static-files';

const SITE = 'content';
const SCRIPT_OR_STYLE = /(src|href)="((?:js|css)\/[^"?]+)"/g;
/** Pictures have no version: the browser's own cache shows them without a network. */
const KEPT = { 'cache-control': 'max-age=86400' };
const WORKER = `<script>
  window.__LMR_SW__ = { enabled: true, swUrl: 'sw.js', manifestUrl: 'site-files.json' };
  window.__LMR_WEB_BASE = '/lumora/${SITE}/';
</script>
<script src="js/lumoraServiceWorkerRegister.js"></script>
</body>`;

/** The app as a web site: its scripts have versioned addresses, and a worker starts it without a network. */
export function siteRoutes({ on, dist }: Server): void {
  /** The page, and the files that it needs; null before there is a build. */
  async function readPage(): Promise<{ page: string; files: string[] } | null> {
    if (!existsSync(join(dist, 'asset-index.json'))) return null;
    const index: BundleIndex = JSON.parse(await readFile(join(dist, 'asset-index.json'), 'utf8'));
    const { revision } = index;
    const built = await readFile(join(dist, 'index.html'), 'utf8');
    // Those that come after the first screen, too.
    const files = index.files.flatMap(({ path }) =>
      /^js\/[\w-]+\.js$/.test(path) ? [`${path}?v=${revision}`] : [],
    );
    const page = built
      .replace('</body>', () => WORKER)
      .replace(SCRIPT_OR_STYLE, (_, name, file) => {
        files.push(`${file}?v=${revision}`);
        return `${name}="${file}?v=${revision}"`;
      });
    return { page, files };
  }

  // The page names some files by their place on the phone.
  on.get('app/lumora/*', exchange => staticFile(dist, exchange.rest, exchange));

  on.get(`${SITE}/*`, async exchange => {
    const file = await staticFile(dist, exchange.rest, exchange);
    return file && new Reply(file.body, { ...file.options, headers: { ...file.options.headers, ...KEPT } });
  });
  on.get(SITE, () => new Reply('', { status: 302, headers: { location: `${SITE}/` } }));
  on.get(`${SITE}/site-files.json`, async () => {
    const site = await readPage();
    return site && { assets: site.files.map(url => ({ url })) };
  });
  // Shared links name the page by its file.
  for (const name of ['', 'index.php']) {
    on.get(`${SITE}/${name}`, async ({ user }) => {
      const site = await readPage();
      if (!site) return null;
      return new Reply(user ? madeFor(user, site.page) : site.page, {
        type: 'text/html; charset=utf-8',
        headers: { 'cache-control': 'no-cache' },
      });
    });
  }
}
