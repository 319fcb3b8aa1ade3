import { expect, test } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { byId, forgetVisits, openHome } from './home-fixture';

test("the last account's late failure leaves what the next one is told", async () => {
  forgetVisits();
  setUser(1);
  let failFirst = () => {};
  const first = new Promise<number>(resolve => {
    failFirst = () => resolve(500);
  });
  const answers = [() => first, () => ({ success: true, items: [], empty: '收藏几首' })];
  const home = await openHome({ 'home-foryou.php': () => (answers.shift() ?? (() => 500))() });
  await expect.poll(() => home.asked('home-foryou.php')).toHaveLength(1);
  becomeUser(0);
  await expect.poll(() => byId('home-foryou').textContent).toContain('收藏几首');
  failFirst();
  await new Promise(resolve => setTimeout(resolve, 200));
  expect(byId('home-foryou').textContent).toContain('收藏几首');
});
