/*
 * Measures what one in-app update costs in bytes and requests, against a server of its own with a
 * fresh releases folder. A phone page opens the app and runs a forced check while nothing is new;
 * then a release with a single changed script is published and a second check runs. Both are read
 * from the same request log, so the order of idle check, publishing and second check decides which
 * figure each one feeds.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { startServer } from '../../dev/server/server';
import { dataWorkerRoute, shellScript } from '../../dev/shell/routes';
import { publishChange } from '../release';
import { type Bench, type Figure, newPhone, waitForWorks } from './bench';

const SCRIPT = 'js/lmr-list/js-09-home.js';
const BUNDLE = 'app/mobile/native/';
const MANIFEST = 'api/native-ota-manifest.php';

/** What one check takes from the server, uncompressed. The package's own files lie on the phone. */
async function check(page: Page, origin: string, log: { path: string; headers: Record<string, unknown> }[]) {
  // Both checks share one growing log, so its length now marks where this one begins. Without the
  // mark, the second check would count the first one's requests again.
  const first = log.length;
  await page.evaluate(() => window.LmrNativeOta!.checkOtaHotUpdate({ force: true }));
  // Gives requests that reach the server after the call has resolved time to get into the log.
  await page.waitForTimeout(1000);
  const asked = log
    .slice(first)
    .filter(({ path }) => [BUNDLE, MANIFEST, 'version_'].some(start => path.startsWith(start)));
  return Promise.all(
    asked.map(async ({ path, headers: { range, 'x-lumora-session': session } }) => {
      // Each logged request is sent again to learn the size of its body. Without the range, a
      // request for part of a file would be counted as the whole file.
      const headers = {
        ...(range ? { range: String(range) } : {}),
        'x-lumora-session': String(session ?? ''),
      };
      const answer = await fetch(`${origin}/lumora/${path}`, { headers });
      return { path, bytes: (await answer.arrayBuffer()).byteLength };
    }),
  );
}

export async function measureUpdates(bench: Bench): Promise<Figure[]> {
  const releases = await mkdtemp(join(tmpdir(), 'lumora-releases-'));
  const server = await startServer({ dist: bench.dist, releases, quiet: true, routes: [dataWorkerRoute] });
  const context = await newPhone({ ...bench, server }, { user: 'demo' });
  try {
    await context.addInitScript(await shellScript());
    const page = await context.newPage();
    await page.goto(`${server.url}/lumora/`);
    await waitForWorks(page);
    // The start asks once more by itself, which is no part of a check.
    await page.waitForTimeout(5000);
    // Requests for the manifest and the version are dropped here, so the goal of 0 is about bundle
    // files alone.
    const idle = (await check(page, server.url, server.log)).filter(({ path }) => path.startsWith(BUNDLE));
    // One more semicolon changes the script's content, but not what it does.
    const release = await publishChange(releases, bench.dist, { [SCRIPT]: text => `${text};` });
    const fetched = await check(page, server.url, server.log);
    await page.getByText('有新内容').waitFor();
    const bytes = fetched.reduce((sum, answer) => sum + answer.bytes, 0);
    // The least is the changed script in full plus one manifest. With 40000 B and 10000 B of
    // these, 51000 B fetched gives 1.02, which is within the goal of 1.05.
    const least =
      release.files.find(row => row.path === SCRIPT)!.size +
      fetched.find(({ path }) => path === MANIFEST)!.bytes;
    return [
      {
        what: 'download for one changed script',
        value: bytes / least,
        goal: 1.05,
        unit: '×',
        from: `${bytes} B over ${least} B`,
      },
      {
        what: 'files fetched with nothing new',
        value: idle.length,
        goal: 0,
        unit: 'requests',
        from: 'one check',
      },
    ];
  } finally {
    // The page goes before the server it talks to, and the folder goes after the server that was
    // given it.
    await context.close();
    await server.close();
    await rm(releases, { recursive: true, force: true });
  }
}
