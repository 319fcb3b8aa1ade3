import type { BrowserContextOptions } from 'playwright-core';
import type { DevServer } from '../dev/server/server.ts';
import { SESSION_KEY } from '../src/kernel/storage/stored-keys.ts';

export interface PhoneOptions {
  /** The sample account that is signed in: "demo" or "demo2". */
  user?: string;
  dark?: boolean;
}

/** A phone that nobody has used yet, but for the account that is signed in. */
export function phone(server: DevServer, { user, dark }: PhoneOptions = {}): BrowserContextOptions {
  return {
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    colorScheme: dark ? 'dark' : 'light',
    storageState: user ? signedIn(server, user) : undefined,
  };
}

function signedIn(server: DevServer, user: string): BrowserContextOptions['storageState'] {
  const session = server.signIn(user);
  const cookie = { name: 'PHPSESSID', value: session, domain: 'localhost', path: '/lumora/', expires: -1 };
  return {
    cookies: [{ ...cookie, httpOnly: false, secure: false, sameSite: 'Lax' }],
    origins: [{ origin: server.url, localStorage: [{ name: SESSION_KEY, value: session }] }],
  };
}
