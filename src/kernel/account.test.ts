/*
 * Checks the right to write to everybody for listed owners, another member and a guest.
 */
import { expect, test } from 'vitest';
import { setUser } from '../../test/become-user';
import { mayWriteToAll } from './account';
import { buildSettings } from './build-settings';

test('the owner accounts of a deployment may write to everybody, also without a level', () => {
  // The blank is deliberate input: `Number(' 9')` is still 9, so account 9 matches.
  Object.assign(buildSettings, { ownerAccounts: '7, 9' });
  const may = [7, 9, 8, 0].map(id => {
    setUser(id);
    return mayWriteToAll();
  });
  Object.assign(buildSettings, { ownerAccounts: '' });
  setUser(0);
  expect([...may, mayWriteToAll()]).toEqual([true, true, false, false, false]);
});
