/*
 * Checks that the report of an uncaught error outlives its page: it is thrown while the server is
 * out of reach, is still missing there after one reload, and arrives after the next.
 */
import { expect, test } from 'vitest';
import { type App, openApp } from './journey.ts';

/** Messages that the server has kept. */
async function told({ server }: App): Promise<string[]> {
  const headers = { 'X-Lumora-Session': server.signIn('demo') };
  const reports = await (await fetch(`${server.url}/dev/reports`, { headers })).json();
  return reports.crash.map((row: { message: string }) => row.message);
}

test.each([{ shell: false }, { shell: true }])(
  'a fault of a dying app reaches the server once it answers again, %o',
  async options => {
    const app = await openApp(options);
    app.errors.expect(/the page dies|Failed to load resource/);
    app.server.weather.set('api/crash-log.php', 'vanish');
    await app.page.evaluate(() => {
      // Thrown from a timer, the error is caught by nobody and reaches the window; thrown
      // directly, it would only reject this `evaluate`.
      setTimeout(() => {
        throw new Error('the page dies');
      });
      return new Promise(done => setTimeout(done, 10));
    });
    // `commit` returns early in the load, so the wait below is in time for the request.
    await app.page.reload({ waitUntil: 'commit' });
    await app.page.waitForRequest(request => request.method() === 'POST' && /crash-log/.test(request.url()));
    expect(await told(app)).not.toContain('Uncaught Error: the page dies');

    app.server.weather.clear();
    await app.page.reload();
    await expect.poll(() => told(app), { timeout: 10_000 }).toContain('Uncaught Error: the page dies');
  },
);
