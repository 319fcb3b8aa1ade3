/*
 * Reads the boot record back out of a page made for a nickname full of markup.
 */
import { expect, it } from 'vitest';
import { Accounts } from './accounts';
import { madeFor } from './site-page';
import { Store } from './store';

it('a member finds their name in the page, whatever it is made of', () => {
  // Holds a closing script tag, and $& and $', which a plain replacement string would expand.
  const nickname = `</script><img src=x onerror="alert(1)">$&'`;
  const user = new Accounts(new Store()).create({ username: 'odd', nickname });
  const page = madeFor(user, '<head><title>Lumora</title>');
  const record = /^<head><script>window.LMR_SERVER_BOOT = (.*?)<\/script><title>/.exec(page)?.[1];
  expect(JSON.parse(record!)).toMatchObject({ isLoggedIn: true, userId: user.id, nickname });
});
