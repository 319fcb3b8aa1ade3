/*
 * Opens the home page against a fake server and watches the text of the row of chosen works. One
 * test changes the account while a request still hangs, the other starts a second time with no
 * network. Both empty the stores and set a user before opening, since either would change what the
 * row shows.
 */
import { expect, test } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { noNetwork } from '../../test/fake-server';
import { byId, forgetVisits, openHome, works } from './home-fixture';

test("the last account's late failure leaves what the next one is told", async () => {
  forgetVisits();
  setUser(1);
  let failFirst = () => {};
  const first = new Promise<number>(resolve => {
    failFirst = () => resolve(500);
  });
  // The first request hangs until failFirst ends it with 500, the second gets the note, and any
  // later one gets 500.
  const answers = [() => first, () => ({ success: true, items: [], empty: '收藏几首' })];
  const home = await openHome({ 'home-foryou.php': () => (answers.shift() ?? (() => 500))() });
  await expect.poll(() => home.asked('home-foryou.php')).toHaveLength(1);
  becomeUser(0);
  await expect.poll(() => byId('home-foryou').textContent).toContain('收藏几首');
  failFirst();
  // Nothing visible marks a failure that is ignored, so the test gives it 200 ms to do harm before
  // looking again.
  await new Promise(resolve => setTimeout(resolve, 200));
  expect(byId('home-foryou').textContent).toContain('收藏几首');
});

test('the row of last time shows at a start without the server', async () => {
  forgetVisits();
  setUser(0);
  await openHome({ 'home-foryou.php': { success: true, items: works(1, 3) } });
  await expect.poll(() => byId('home-foryou').textContent).toContain('第1篇');
  dispatchEvent(new Event('pagehide'));
  // The store that all pages share only has room for the last few answers.
  localStorage.removeItem('lmr_page_last_v1');
  // The old row has to go first, or its text would satisfy the last check.
  document.body.replaceChildren();
  await openHome({ 'home-foryou.php': noNetwork });
  await expect.poll(() => byId('home-foryou').textContent).toContain('第1篇');
});
