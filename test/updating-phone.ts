import { expect, inject } from 'vitest';
import { SHELL_KEY, type SHELLS } from '../dev/shell/builds.ts';
import { publishChange } from '../scripts/release.ts';
import { type AppOptions, openApp } from './journey.ts';
import { lightBundle, serveReleases } from './releases.ts';

export const SCRIPTS = ['js/lmr-list/js-03-app-shell.js', 'js/lmr-list/js-09-home.js'] as const;
export const ON_DEMAND = 'js/release-dialog.js';
export const BUNDLE = 'app/mobile/native/';
export const MANIFEST = 'api/native-ota-manifest.php';

export type Phone = Awaited<ReturnType<typeof openPhone>>;

/** Unless `whole`, its releases are light ones. */
export async function openPhone({ whole, ...options }: AppOptions & { whole?: boolean } = {}) {
  const { server, releases } = await serveReleases();
  const app = await openApp({ server, shell: true, user: 'demo', ...options });
  const { page } = app;
  const bundle = whole ? inject('dist') : await lightBundle(releases);
  if (!whole) app.errors.expect(/Failed to load resource/);
  const started = () => page.waitForFunction(() => window.__LMR_OTA_REMOTE_REV__ && window.__lmrSplashClosed);
  const idle = () => page.waitForFunction(() => !window.LmrNativeOta!.isOtaHotChecking());
  async function coldStart() {
    await page.evaluate(async () => {
      // The user puts the app away, so this start has not come to nothing.
      window.__shell!.phone.leave('桌面');
      await new Promise(done => setTimeout(done, 200));
      sessionStorage.clear();
      localStorage.setItem('lumora_privacy_accepted_v1', '1');
    });
    await page.goto(`${server.url}/lumora/boot.html`, { waitUntil: 'commit' });
    await started();
  }
  await started();
  return {
    ...app,
    releases,
    started,
    /** By then the start has asked all that it asks by itself: the last of it 4.5 s after its scripts have run. */
    async rests() {
      await page.waitForTimeout(5000);
      await idle();
    },
    /** Two scripts tell their edition, so that a mix would show. */
    release(name: string, before = '') {
      const mark = (text: string) => `${before};(window.editions ??= []).push('${name}');${text}`;
      return publishChange(releases, bundle, Object.fromEntries(SCRIPTS.map(path => [path, mark])));
    },
    change: (path: string, before: string) =>
      publishChange(releases, bundle, { [path]: text => `${before};${text}` }),
    publish: (changes: Parameters<typeof publishChange>[2]) => publishChange(releases, bundle, changes),
    runs: async (name: string) => expect(await page.evaluate('window.editions')).toEqual([name, name]),
    /** The files and archives of revisions. The same folder serves the splash's pictures. */
    fetched: () =>
      server.log
        .filter(({ path, headers }) => /^\d/.test(path.split(BUNDLE)[1] ?? '') && !headers.range)
        .map(({ path }) => path),
    async check() {
      await idle();
      await page.evaluate(() => window.LmrNativeOta!.checkOtaHotUpdate({ force: true }));
      await idle();
    },
    coldStart,
    async install(shell: keyof typeof SHELLS) {
      await page.evaluate(([key, name]) => localStorage.setItem(key!, name!), [SHELL_KEY, shell]);
      await coldStart();
    },
    async openSettings() {
      await page.getByRole('button', { name: '我的', exact: true }).click();
      await page.locator('#btn-profile-settings').click();
    },
  };
}

/** Answers what lets the server's answers through. */
export async function hold({ page, server }: Phone, path: string): Promise<() => void> {
  let answer = () => {};
  const held = new Promise<void>(resolve => (answer = resolve));
  await page.route(`${server.url}/lumora/${path}*`, route => held.then(() => route.continue()));
  return answer;
}

export const offerArchive = ({ server }: Phone) => fetch(`${server.url}/dev/updates?archive=1`);

export const PAGE = 'index.html';

/** Its user ends the app, however it hangs, and opens it again. */
export async function openRestless() {
  const phone = await openPhone();
  phone.errors.expect(/./);
  const context = phone.page.context();
  let { page } = phone;
  await page.evaluate(() => localStorage.setItem('lumora_privacy_accepted_v1', '1'));
  return {
    ...phone,
    page: () => page,
    async startAnew() {
      const next = await context.newPage();
      // A page that hangs may never say that it has gone.
      await Promise.race([page.close(), next.waitForTimeout(5000)]);
      page = next;
      await page.goto(`${phone.server.url}/lumora/boot.html`, { waitUntil: 'commit' });
      await page.waitForURL(/index\.html$/, { waitUntil: 'commit' });
    },
    async take() {
      await page.waitForFunction(() => window.LmrNativeOta);
      expect(await page.evaluate(() => window.LmrNativeOta!.checkOtaHotUpdate({ force: true }))).toBe(
        'waiting',
      );
    },
    sees: (name: string) =>
      page.waitForFunction(`window.editions?.[1] === '${name}'`, null, { timeout: 60_000 }),
  };
}
