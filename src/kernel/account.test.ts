import { expect, test } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { keepForAccount, mayWriteToAll } from './account';
import { buildSettings } from './build-settings';

test.each([
  ['what a guest has kept is still there once they have signed in', 0, 1, ['失眠']],
  ["a member's are gone for the next", 1, 2, []],
  ["a member's are gone for a guest", 1, 0, []],
])('%s', (_name, before, after, left) => {
  sessionStorage.clear();
  setUser(before);
  const keep = () => keepForAccount<string[]>('kept', () => [], Array.isArray);
  const kept = keep();
  kept.write(['失眠']);
  becomeUser(after);
  expect([kept.read(), keep().read()]).toEqual([left, left]);
});

test('the owner accounts of a deployment may write to everybody, also without a level', () => {
  Object.assign(buildSettings, { ownerAccounts: '7, 9' });
  const may = [7, 9, 8, 0].map(id => {
    setUser(id);
    return mayWriteToAll();
  });
  Object.assign(buildSettings, { ownerAccounts: '' });
  setUser(0);
  expect([...may, mayWriteToAll()]).toEqual([true, true, false, false, false]);
});
