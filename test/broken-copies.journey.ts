/*
 * Journeys that start the app again and again after an update and check which copy of it runs in
 * the end. Each test opens a phone of its own, publishes or releases a copy, takes it and starts
 * anew, some leaving before the start is over. The last step names the copy that must be running
 * by then.
 */
import { test } from 'vitest';
import { openPhone, openRestless, PAGE } from './updating-phone.ts';

test('starts count against the copy that was started, and until it is undone', async () => {
  const phone = await openRestless();
  const { startAnew, take, sees } = phone;
  // These two starts come before the release, so they belong to the older copy and must not count
  // against the good one.
  await startAnew();
  await startAnew();
  await phone.release('good');
  await take();
  await startAnew();
  await sees('good');
  for (const _ of [1, 2]) {
    // Whoever swipes the app away may end it before its page is hidden.
    await phone.page().evaluate(async () => {
      window.__shell!.tell('Lifecycle', 'pause', undefined);
      // Keeps the page alive a little, so that what the pause sets off can still run before the
      // next start replaces it.
      await new Promise(done => setTimeout(done, 200));
    });
    await startAnew();
    await sees('good');
  }

  await phone.publish({ [PAGE]: () => '' });
  await take();
  for (const _ of [1, 2]) await startAnew();
  // The third start is left while it undoes the update.
  const engine = '**/js/lumoraNativeOta.js';
  // The handler neither answers nor continues, so the request stays open and the third start hangs
  // on it.
  await phone
    .page()
    .context()
    .route(engine, () => {});
  await startAnew();
  await phone.page().waitForFunction(() => window.LmrNativeOta);
  await phone.page().evaluate(() => window.__shell!.phone.leave('桌面'));
  // The route belongs to the context and outlives the page: left in place, it would hold up the
  // next start too.
  await phone.page().context().unroute(engine);
  await startAnew();
  await sees('good');
}, 400_000);

test('whoever leaves each start early keeps the copy', async () => {
  const phone = await openRestless();
  await phone.release('good');
  await phone.take();
  // Four are more than the three starts after which the test above has a broken copy undone.
  for (let start = 0; start < 4; start++) {
    await phone.startAnew();
    await phone.page().evaluate(() => window.__shell!.phone.leave('桌面'));
  }
  await phone.startAnew();
  await phone.sees('good');
});

test('whoever leaves on the first page, start after start, keeps a good copy and gets rid of a broken one', async () => {
  const phone = await openRestless();
  const { startAnew, take, sees } = phone;
  const leaveFirstPage = async () => {
    // A second page in the same context shares its storage, so this counts as a start on the same
    // phone.
    const next = await phone.page().context().newPage();
    // The copy takes its time.
    await next.route('**/lumora-ota/current/index.html', () => {});
    await next.goto(`${phone.server.url}/lumora/boot.html`);
    await next.waitForTimeout(1000);
    await next.evaluate(async () => {
      window.__shell!.tell('Lifecycle', 'pause', undefined);
      await new Promise(done => setTimeout(done, 200));
    });
    await next.close();
  };
  await phone.release('good');
  await take();
  for (let start = 0; start < 4; start++) await leaveFirstPage();
  await startAnew();
  await sees('good');

  await phone.publish({ [PAGE]: () => '' });
  await take();
  await startAnew();
  await leaveFirstPage();
  // The count goes on from the one whole start before; the start left on its first page is not
  // among the three.
  for (const _ of [2, 3]) await startAnew();
  await sees('good');
}, 200_000);

test.each(['js/lumoraNativeOta.js', 'js/in-shell.js'])(
  'a copy whose %s is broken is given up, so that a mended one can come',
  async script => {
    const phone = await openPhone();
    const { page } = phone;
    phone.errors.expect(/uncaught/);
    await phone.change(script, 'throw new Error("broken")');
    await phone.check();
    await phone.coldStart();
    // `void` drops the promise, so the call returns at once and doesn't hang on a page that is
    // about to be replaced.
    await page.evaluate(() => void window.LmrNativeOta!.checkOtaHotUpdate({ force: true }));
    await page.waitForURL('**/app/lumora/index.html');
    await phone.started();
    await phone.release('mended');
    await phone.check();
    await phone.coldStart();
    await phone.runs('mended');
  },
);
