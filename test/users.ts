import type { Page } from 'playwright-core';
import type { DevServer } from '../dev/server/server.ts';

/** In the login dialog, which is open. */
export async function signIn(page: Page, username: string): Promise<void> {
  await page.getByRole('tab', { name: '账号' }).click();
  await page.locator('#loginUsername').fill(username);
  await page.locator('#loginPassword').fill('lumora-demo');
  await page.locator('#loginActionRow').getByRole('button', { name: '登录' }).click();
}

/** The page becomes that of the session's user. */
export const enterSession = (page: Page, session: string) =>
  page.evaluate(id => window.LmrNativeAuth!.enterSession(id), session);

/** As by a tap in the phone's list of accounts. */
export const switchAccount = (page: Page, id: number, session: string) =>
  page.evaluate(
    async account => {
      const { rememberDeviceAccount } = window.LmrNativeAccounts!;
      rememberDeviceAccount({ logged_in: true, id: account.id }, account.session);
      // The list names the page's own account first.
      rememberDeviceAccount(window.LmrNativeAuth!.currentUser());
      await window.LmrNativeAccounts!.switchDeviceAccount(account.id);
    },
    { id, session },
  );

/** What another user does meanwhile, on a phone of their own. */
export const postAs = (server: DevServer, username: string, path: string, fields: object) =>
  fetch(`${server.url}/lumora/api/${path}`, {
    method: 'POST',
    headers: { 'X-Lumora-Session': server.signIn(username), 'Content-Type': 'application/json' },
    body: JSON.stringify(fields),
  });
