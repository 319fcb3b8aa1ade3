import { readFile, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Route } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import { type Release, writeLine } from '../dev/server/releases.ts';
import { SHELL_KEY, type SHELLS } from '../dev/shell/builds.ts';
import { publishChange } from '../scripts/release.ts';
import { control, islandsSettled, tapControl } from './control.ts';
import { type AppOptions, openApp } from './journey.ts';
import { told } from './notices.ts';
import { growOld } from './older-web-view.ts';
import { lightBundle, serveReleases } from './releases.ts';
import { postAs } from './users.ts';

const SCRIPTS = ['js/lmr-list/js-03-app-shell.js', 'js/lmr-list/js-09-home.js'] as const;
const ON_DEMAND = 'js/release-dialog.js';
const BUNDLE = 'app/mobile/native/';
const MANIFEST = 'api/native-ota-manifest.php';

type Phone = Awaited<ReturnType<typeof openPhone>>;

/** Unless `whole`, its releases are light ones. */
async function openPhone({ whole, ...options }: AppOptions & { whole?: boolean } = {}) {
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
async function hold({ page, server }: Phone, path: string): Promise<() => void> {
  let answer = () => {};
  const held = new Promise<void>(resolve => (answer = resolve));
  await page.route(`${server.url}/lumora/${path}*`, route => held.then(() => route.continue()));
  return answer;
}

const offerArchive = ({ server }: Phone) => fetch(`${server.url}/dev/updates?archive=1`);

test.each(['files', 'archive'])(
  'an update by %s is offered, started, and there after a restart',
  async way => {
    const phone = await openPhone({ whole: true, dark: way === 'archive' });
    const { page, picture } = phone;
    await phone.openSettings();
    await tapControl(page, 'btn-check-update');
    await told(page, '已是最新');
    expect(phone.fetched()).toEqual([]);

    if (way === 'archive') await offerArchive(phone);
    const { revision } = await phone.release('new');
    await phone.rests();
    const lists = () => phone.server.log.filter(({ path }) => path === MANIFEST).length;
    const listsBefore = lists();
    await phone.check();
    const expected = way === 'archive' ? [`${revision}.zip`] : SCRIPTS.map(path => `${revision}/${path}`);
    expect(phone.fetched().sort()).toEqual(expected.map(path => BUNDLE + path));
    const offer = page.getByRole('dialog', { name: '有新内容' });
    await offer.waitFor();
    await picture(`update offer ${way}`);
    if (way === 'files') {
      await offer.getByRole('button', { name: '取消' }).click();
      await control(page, 'btn-check-update').locator('.lmr-update-dot:visible').waitFor();
      await picture('update waits');
    }
    expect(lists() - listsBefore).toBe(1);
    if (way === 'files') {
      await phone.check();
      // Longer than the pause between two looks.
      await page.waitForTimeout(800);
      expect(await offer.count()).toBe(0);
    }
    await page.getByRole('button', { name: '刷新', exact: true }).last().click();
    await page.waitForURL('**/lumora-ota/current/index.html');
    await page.locator('#profile-user').waitFor();
    await phone.runs('new');

    await phone.coldStart();
    await phone.runs('new');
    await phone.check();
    expect(await page.locator('#check-update-rev').textContent()).toBe(`v1.3.6 / ${revision}`);
    expect(await offer.count()).toBe(0);
    expect(phone.fetched()).toHaveLength(expected.length);
  },
);

/** Starts a check, and lets it run until the file call that names `mark`, which never happens. */
function killAt({ page }: Phone, call: string, mark: string): Promise<void> {
  const halt = ([call, mark]: string[]) =>
    new Promise<void>(reached => {
      const bridge = window.LumoraBridge!;
      const plugins = bridge.plugins as Record<string, Record<string, (given: object) => unknown>>;
      const real = plugins['Files']![call!]!;
      plugins['Files']![call!] = given =>
        JSON.stringify(given).includes(mark!) ? new Promise(() => reached()) : real(given);
      window.LumoraBridge = { ...bridge, plugins };
      void window.LmrNativeOta!.checkOtaHotUpdate({ force: true });
    });
  return page.evaluate(halt, [call, mark]);
}

async function spoil(phone: Phone, file: string, damage: (file: string) => Promise<void>): Promise<void> {
  const path = join(phone.releases, file);
  const whole = await readFile(path);
  await damage(path);
  await phone.check();
  await writeFile(path, whole);
}

/** Each keeps the update from arriving, and has passed when it returns. */
const FAULTS: Record<string, (phone: Phone, release: Release) => Promise<unknown>> = {
  'killed while copying': phone => killAt(phone, 'copy', 'js-12'),
  'killed while downloading': phone => killAt(phone, 'download', 'js-09'),
  'a file with a wrong hash': (phone, { revision }) =>
    spoil(phone, `${revision}/${SCRIPTS[1]}`, file => truncate(file, 900)),
  async 'a manifest that leaves its folder'(phone, release) {
    const files = [...release.files, { ...release.files[0]!, path: '../current/js/../../escaped.js' }];
    await writeLine(phone.releases, 'beta', { ...release, files });
    await phone.check();
    expect(await phone.page.evaluate(() => sessionStorage.getItem('lumora_ota_last_run_v1'))).toContain(
      'unsafe path',
    );
    await writeLine(phone.releases, 'beta', release);
  },
  async 'a full disk'(phone) {
    await phone.page.evaluate(() => window.__shell!.fail('Files.write', 'No space left on the disk'));
    await phone.check();
    await phone.page.getByText('检查更新失败，下次启动会再试').waitFor();
  },
  'a download that hangs': phone => hangs(phone, 'Files.download'),
  'a disk that hangs': phone => hangs(phone, 'Files.stat'),
};

/** The shell never answers the call. The check ends all the same. */
async function hangs({ page }: Phone, call: string): Promise<void> {
  await page.clock.install();
  await page.evaluate(call => window.__shell!.silence(call), call);
  // This very check: the next one by the clock begins as it ends, and hangs too.
  const check = await page.evaluateHandle(() => {
    const mine = { hasEnded: false };
    void window.LmrNativeOta!.checkOtaHotUpdate({ force: true }).then(() => (mine.hasEnded = true));
    return mine;
  });
  const hasEnded = async () => {
    await page.clock.fastForward(15_000);
    return check.evaluate(mine => mine.hasEnded);
  };
  await expect.poll(hasEnded, { timeout: 60_000, interval: 500 }).toBe(true);
}

test('after each fault the old app starts whole, and the next check brings the new one', async () => {
  const phone = await openPhone();
  await phone.release('first');
  await killAt(phone, 'write', 'staging/js/');
  await phone.coldStart();
  expect(phone.page.url()).not.toContain('lumora-ota');
  await phone.check();
  await phone.coldStart();

  let old = 'first';
  for (const [name, fault] of Object.entries(FAULTS)) {
    await fault(phone, await phone.release(name));
    await phone.coldStart();
    await phone.runs(old);
    await phone.check();
    old = name;
  }
  await phone.coldStart();
  await phone.runs(old);
}, 400_000);

test('a kill between the two moves, a cut archive and a bundle that throws leave a whole app', async () => {
  const phone = await openPhone();
  const { page } = phone;
  await phone.release('first');
  await phone.check();
  await phone.coldStart();

  await phone.release('second');
  await killAt(phone, 'rename', '"to":"lumora-ota/current"');
  await phone.coldStart();
  expect(await page.evaluate('window.editions')).toBeUndefined();
  await phone.check();
  await phone.coldStart();
  await phone.runs('second');

  await offerArchive(phone);
  const { revision } = await phone.release('third');
  await spoil(phone, `${revision}.zip`, file => truncate(file, 100_000));
  await phone.coldStart();
  await phone.runs('third');

  phone.errors.expect(/uncaught/);
  // Its home page fails half-way through.
  await phone.change(
    SCRIPTS[1],
    'Object.defineProperty(window, "LmrHomeShellState", { set() { throw new Error("broken"); } })',
  );
  await phone.check();
  const before = phone.fetched();
  await page.getByRole('button', { name: '刷新', exact: true }).click();
  await page.waitForFunction(
    'window.editions?.[0] === "third" && localStorage.lumora_ota_bad_revisions_v1 && location.href.includes("lumora-ota")',
  );
  await phone.coldStart();
  await phone.check();
  await phone.runs('third');
  expect(phone.fetched()).toEqual(before);

  await phone.release('mended');
  await phone.check();
  await phone.coldStart();
  await phone.runs('mended');
}, 400_000);

const PAGE = 'index.html';
const LOAD_AGAIN = "addEventListener('load', () => setTimeout(() => location.replace(location.href), 500))";

/** Releases that arrive as they were published, and are no app. */
const BROKEN: Record<string, Record<string, (text: string) => string>> = {
  'an empty page': { [PAGE]: () => '' },
  'a page cut in its head': { [PAGE]: text => text.slice(0, 700) },
  'a list that never ends': { [SCRIPTS[1]]: () => 'for (;;);' },
  'a late script that never ends': { 'js/profile-pages.js': () => 'for (;;);' },
  'a page that loads itself again and again': {
    [PAGE]: text => text.replace('<head>', `<head><script>${LOAD_AGAIN}</script>`),
  },
  'updates that do not start': {
    [SCRIPTS[0]]: text =>
      `Object.defineProperty(window, 'LmrNativeOta', { set() { throw new Error('broken'); } });${text}`,
  },
  'no styles': { 'css/lumora.css': () => '' },
};

/** Its user ends the app, however it hangs, and opens it again. */
async function openRestless() {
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

test('starts count against the copy that was started, and until it is undone', async () => {
  const phone = await openRestless();
  const { startAnew, take, sees } = phone;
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
  await phone
    .page()
    .context()
    .route(engine, () => {});
  await startAnew();
  await phone.page().waitForFunction(() => window.LmrNativeOta);
  await phone.page().evaluate(() => window.__shell!.phone.leave('桌面'));
  await phone.page().context().unroute(engine);
  await startAnew();
  await sees('good');
}, 400_000);

test.each(Object.entries(BROKEN))(
  'after a release with %s the next good one arrives by itself',
  async (name, changes) => {
    const phone = await openRestless();
    const { startAnew, take, sees } = phone;
    await phone.publish(changes);
    await take();
    const good = `after ${name}`;
    await phone.release(good);
    // What shows nothing, or hangs, is ended by the user after some seconds.
    for (const _ of [1, 2]) {
      await startAnew();
      await phone.page().waitForTimeout(4000);
    }
    await startAnew();
    // A start of the broken one may have brought it already.
    const hasCome = `window.editions?.[1] === '${good}' || window.LmrNativeOta?.hasPendingOtaReload()`;
    await phone.page().waitForFunction(hasCome, null, { timeout: 90_000 });
    // A page that answers is left as usual, and not ended.
    await phone.page().evaluate(() => window.__shell!.phone.leave('桌面'));
    await startAnew();
    await sees(good);
  },
  200_000,
);

test('whoever leaves each start early keeps the copy', async () => {
  const phone = await openRestless();
  await phone.release('good');
  await phone.take();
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
  for (const _ of [2, 3]) await startAnew();
  await sees('good');
}, 200_000);

test('what has failed is not downloaded again for an hour, unless the user asks or a newer one is there', async () => {
  const phone = await openPhone();
  const { page } = phone;
  await page.clock.install();
  const fillUp = () =>
    page.evaluate(() => {
      for (const call of ['Files.write', 'LumoraBoot.unzipOtaZip'])
        window.__shell!.fail(call, 'unzip: disk full');
    });
  await fillUp();
  await offerArchive(phone);
  await phone.release('new');
  await phone.check();
  const once = phone.fetched().length;
  expect(once).toBeGreaterThan(0);
  const pass = async (minutes: number) => {
    for (let passed = 0; passed < minutes; passed += 2) {
      await page.clock.fastForward(120_000);
      await page.waitForFunction(() => !window.LmrNativeOta!.isOtaHotChecking());
    }
  };
  await pass(26);
  await phone.coldStart();
  await fillUp();
  await pass(26);
  expect(phone.fetched()).toHaveLength(once);
  await phone.openSettings();
  await tapControl(page, 'btn-check-update');
  await expect.poll(() => phone.fetched().length).toBeGreaterThan(once);

  await page.waitForFunction(() => !window.LmrNativeOta!.isOtaHotChecking());
  const { revision } = await phone.release('newer');
  await pass(6);
  expect(phone.fetched().some(path => path.includes(String(revision)))).toBe(true);
});

test('a page that stays on its copy through two updates still loads its own scripts', async () => {
  const phone = await openPhone();
  const { page } = phone;
  await page.addInitScript(growOld);
  for (const name of ['first', 'second', 'third']) {
    await phone.change(ON_DEMAND, `window.lateEdition = '${name}'`);
    await phone.check();
    if (name === 'first') await phone.coldStart();
    else await page.getByRole('dialog', { name: '有新内容' }).getByRole('button', { name: '取消' }).click();
  }
  const lateEdition = async () => {
    await phone.openSettings();
    await tapControl(page, 'btn-about-app');
    await page.locator('#about-row-stable').click();
    await page.getByRole('dialog', { name: '转为正式版' }).waitFor();
    return page.evaluate('window.lateEdition');
  };
  expect(await lateEdition()).toBe('first');
  await phone.coldStart();
  expect(await lateEdition()).toBe('third');
});

test.each(['js/lumoraNativeOta.js', 'js/in-shell.js'])(
  'a copy whose %s is broken is given up, so that a mended one can come',
  async script => {
    const phone = await openPhone();
    const { page } = phone;
    phone.errors.expect(/uncaught/);
    await phone.change(script, 'throw new Error("broken")');
    await phone.check();
    await phone.coldStart();
    await page.evaluate(() => void window.LmrNativeOta!.checkOtaHotUpdate({ force: true }));
    await page.waitForURL('**/app/lumora/index.html');
    await phone.started();
    await phone.release('mended');
    await phone.check();
    await phone.coldStart();
    await phone.runs('mended');
  },
);

test('a tap during a check is answered, and a store build renews its bundle but never its package', async () => {
  const phone = await openPhone();
  const { page, server } = phone;
  await page.addInitScript(() =>
    Object.defineProperty(navigator, 'userAgent', { value: `${navigator.userAgent} LumoraAppStore` }),
  );
  await phone.install('retired');
  await page.getByRole('button', { name: '我的', exact: true }).click();
  expect(await page.locator('#btn-profile-download').isVisible()).toBe(false);
  await page.locator('#btn-profile-settings').click();
  await control(page, 'btn-check-update').waitFor();
  await islandsSettled(page);
  expect(await control(page, 'btn-auto-apk').isVisible()).toBe(false);
  await phone.picture('store settings');

  // A failure is told once unasked, and again to who waits for that very check.
  const failure = page.getByText('检查更新失败');
  server.weather.set(MANIFEST, 'fail');
  await phone.check();
  await failure.waitFor();
  await failure.waitFor({ state: 'hidden' });
  await page.evaluate(async () => {
    const { checkOtaHotUpdate } = window.LmrNativeOta!;
    void checkOtaHotUpdate({ force: true });
    await checkOtaHotUpdate({ force: true, from: 'settings-tap' });
  });
  await failure.waitFor();
  server.weather.clear();

  const { revision } = await phone.release('new');
  const answer = await hold(phone, MANIFEST);
  await page.evaluate(() => void window.LmrNativeOta!.checkOtaHotUpdate({ force: true }));
  await tapControl(page, 'btn-check-update');
  await told(page, '正在检查更新');
  answer();
  await page.getByRole('dialog', { name: '有新内容' }).waitFor();
  expect(phone.fetched()).toContain(`${BUNDLE}${revision}/${SCRIPTS[0]}`);
});

test('a fast start answers from the phone, and the check behind it offers the update', async () => {
  const phone = await openPhone();
  await phone.check();
  await offerArchive(phone);
  // The start's own last look at the server must not find the update first.
  await phone.page.evaluate(() => Object.assign(window.LumoraAppBuildInfo!, { refresh: async () => {} }));
  await phone.release('new');
  const entry = await phone.page.evaluate(() => window.LumoraNativeOta!.ensureUpdated({ bootFast: true }));
  expect(entry.source).toBe('bundled');
  await phone.page.getByRole('dialog', { name: '有新内容' }).waitFor();
});

test('an older shell is offered a package, a retired one must take it, and never from a foreign host', async () => {
  const phone = await openPhone();
  const { page, server, picture, install } = phone;
  const outside = () => page.evaluate(() => window.__shell!.phone.state.outside);
  await install('older');
  await phone.check();
  const answer = await hold(phone, 'version_lumora.php');
  await page.getByRole('dialog', { name: '有新的安装包' }).getByRole('button', { name: '安装' }).click();
  await told(page, '正在准备安装包');
  answer();
  await expect.poll(outside).toBe('https://files.lumora-listen.example/lumora.apk');

  await page.evaluate(() => window.LmrNativeApk!.setAutoApkDownload(true));
  await install('older');
  await phone.check();
  await told(page, '正在下载，完成后会弹出安装');
  expect(await page.getByRole('dialog', { name: '有新的安装包' }).count()).toBe(0);
  await page.evaluate(() => window.LmrNativeApk!.setAutoApkDownload(false));

  await install('retired');
  await page.getByText('请更新到 v1.3.6 后继续使用').waitFor();
  await picture('shell required');
  const foreign = 'https://foreign.example/lumora.apk';
  const list = {
    success: true,
    version_code: 400,
    min_supported_code: 385,
    apk_url: foreign,
    apk_url_oss: foreign,
  };
  server.on.get('version_lumora.php', () => list);
  await page.getByRole('button', { name: '立即更新' }).click();
  await told(page, '下载地址无效');
  await page.getByRole('dialog', { name: '当前版本已停止服务' }).waitFor();
  expect(await outside()).toBe('');
});

test('every tap on 检查更新 is answered, and brings the installer back that the user has dismissed', async () => {
  const phone = await openPhone();
  const { page, server, picture } = phone;
  const taps = async (answer: string) => {
    await tapControl(page, 'btn-check-update');
    await told(page, answer);
  };
  const comeBack = () => page.evaluate(() => window.__shell!.phone.comeBack());
  await phone.install('older');
  await phone.openSettings();
  await taps('正在下载，完成后会弹出安装');
  await comeBack();
  await taps('已有相同版本，正在打开安装');
  await comeBack();

  await phone.install('retired');
  const demand = page.getByRole('dialog', { name: '当前版本已停止服务' });
  const agree = async (answer: string) => {
    await demand.getByRole('button', { name: '立即更新' }).click();
    await told(page, answer);
    await comeBack();
  };
  await agree('正在下载，完成后会弹出安装');
  await phone.openSettings();
  await tapControl(page, 'btn-check-update');
  await agree('已有相同版本，正在打开安装');

  await phone.install('newest');
  await phone.openSettings();
  server.weather.set('version_lumora.php', 'slow', { ms: 60_000 });
  const since = Date.now();
  await taps('正在检查更新');
  await page.getByText('检查更新失败').waitFor();
  await picture('no version list');
  expect(Date.now() - since).toBeLessThan(50_000);
});

test('what is known of a newer shell outlives a check that the server does not answer', async () => {
  const phone = await openPhone();
  const { page, server } = phone;
  await phone.install('older');
  server.weather.set('version_lumora.php', 'fail');
  await phone.openSettings();
  await control(page, 'btn-check-update').locator('.lmr-update-dot:visible').waitFor();
  await tapControl(page, 'btn-check-update');
  await page.getByText('检查更新失败').waitFor();
  expect(await page.getByText('已是最新').count()).toBe(0);
  await control(page, 'btn-check-update').locator('.lmr-update-dot:visible').waitFor();
});

test('a list of shells that fails does not make the installed one the newest', async () => {
  const phone = await openPhone();
  const { page, server } = phone;
  await page.getByRole('button', { name: '我的', exact: true }).click();
  await page.locator('#btn-profile-download').click();
  await page.locator('#profile-download-apk').click();
  await told(page, '已是最新壳');
  await page.getByText('已是最新壳').waitFor({ state: 'hidden' });
  server.weather.set('version_lumora.php', 'fail');
  await page.locator('#profile-download-apk').click();
  await page.getByText('检查更新失败').waitFor();
  expect(await page.getByText('已是最新壳').count()).toBe(0);
});

test('an update that was asked for in the settings reloads only who still waits there', async () => {
  const phone = await openPhone();
  const { page } = phone;
  const offer = page.getByRole('dialog', { name: '有新内容' });
  const back = () => page.evaluate(() => window.__shell!.back());
  const ask = async (name: string) => {
    await phone.openSettings();
    await phone.rests();
    await phone.release(name);
    const answer = await hold(phone, MANIFEST);
    await tapControl(page, 'btn-check-update');
    await page.waitForFunction(() => window.LmrNativeOta!.isOtaHotChecking());
    return answer;
  };
  let answer = await ask('first');
  await back();
  await page.getByRole('button', { name: '首页', exact: true }).click();
  await page.locator('#message-bubble').tap();
  await page.locator('.message-item').first().tap();
  await page.locator('#messageInputExpanded').fill('明日再读');
  answer();
  await page.waitForFunction(() => window.LmrNativeOta!.hasPendingOtaReload());
  // Longer than a reload waits for the engine to fall silent, and than the pause between two looks.
  await page.waitForTimeout(800);
  expect(await page.locator('#messageInputExpanded').inputValue()).toBe('明日再读');
  await page.locator('#messageInputExpanded').fill('');
  await offer.getByRole('button', { name: '刷新' }).click();
  await page.waitForURL('**/lumora-ota/current/index.html');
  await phone.started();
  await phone.runs('first');

  answer = await ask('second');
  const reloaded = page.waitForEvent('load');
  answer();
  await reloaded;
  await phone.started();
  await phone.runs('second');
});

test('an offer waits for a message that is being written and for a video; a demand lies over both', async () => {
  const { page, install, check, picture } = await openPhone();
  const offer = page.getByRole('dialog', { name: '有新的安装包' });
  const open = page.locator('#lmr-apk-update-dialog:not([hidden])');
  const back = () => page.evaluate(() => window.__shell!.back());
  const declines = async () => {
    await offer.waitFor();
    await back();
    await offer.waitFor({ state: 'hidden' });
  };
  const watch = async () => {
    await page.locator('.home-video-card').first().tap();
    await page.locator('body.lmr-video-native').waitFor({ state: 'attached' });
  };
  const waits = async () => {
    await check();
    // Longer than the pause between two looks.
    await page.waitForTimeout(800);
    expect(await open.count()).toBe(0);
  };
  await install('older');
  await page.locator('#message-bubble').tap();
  await page.locator('.message-item').first().tap();
  await page.locator('#messageInputExpanded').fill('明日再读');
  await waits();
  expect(await page.locator('#messageInputExpanded').inputValue()).toBe('明日再读');
  await page.locator('#messageInputExpanded').fill('');
  await declines();
  await back();
  await back();

  // Declined, it comes back with the next start of the app, and no sooner.
  await waits();
  await install('older');
  await page.locator('[data-home-page="video"]').tap();
  await watch();
  await waits();
  await page.locator('#lmr-vp-close').tap();
  await declines();

  await watch();
  await page.evaluate(() => window.LmrNativeApk!.showApkRequiredPrompt({ force: true }));
  await page.getByRole('dialog', { name: '当前版本已停止服务' }).waitFor();
  await picture('shell required over a video');
});

test('the owner makes the beta line the stable one; a failing server is not "up to date"', async () => {
  const phone = await openPhone();
  const { page, server, picture } = phone;
  const stable = async () => (await (await fetch(`${server.url}/lumora/${MANIFEST}`)).json()).revision;
  await phone.openSettings();
  server.weather.set(MANIFEST, 'vanish');
  await tapControl(page, 'btn-check-update');
  await told(page, '网络异常，请检查网络后重试');

  await tapControl(page, 'btn-about-app');
  await page.route(`**/${ON_DEMAND}`, route => route.abort(), { times: 1 });
  await page.locator('#about-row-stable').click();
  await told(page, '确认框未载入');
  await page.locator('#about-row-stable').click();
  const confirm = () => page.locator('#promote-stable-ok').click();
  await confirm();
  await page.getByRole('alert').getByText('网络异常').waitFor();
  server.weather.clear();
  await confirm();
  await page.getByText('内测线还没有新版本').waitFor();
  /** The owner is asked again for what has come since the question, and what they see by then is promoted. */
  const confirmMoved = async (revision: string) => {
    await confirm();
    await page.getByText('内测版本有变化，请核对').waitFor();
    await page.locator('#promote-stable-revision').getByText(revision).waitFor();
  };
  await confirmMoved((await phone.release('first')).revision);
  await picture('promotion');
  const answer = await hold(phone, 'api/release-promote.php');
  await Promise.all([page.waitForRequest(/release-promote\.php/), confirm()]);
  await page.evaluate(() => window.__shell!.back());
  await page.locator('#promote-stable-modal').waitFor({ state: 'hidden' });
  answer();
  // In place of the reload, which would take away what the owner is doing by now.
  await told(page, '已转为正式版');

  const { revision } = await phone.release('new');
  await page.locator('#about-row-stable').click();
  await postAs(server, 'demo2', 'release-promote.php', { token: 'a'.repeat(32) });
  expect(await stable()).not.toBe(revision);
  await confirmMoved(revision);
  expect(await stable()).not.toBe(revision);
  await Promise.all([page.waitForEvent('load'), confirm()]);
  expect(await stable()).toBe(revision);
});

test('neither a promotion nor a block takes away the work that sounds', async () => {
  const phone = await openPhone();
  const { page } = phone;
  await page.locator('#home-work-grid .home-work-item').first().tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
  await page.evaluate(() => {
    while (window.LmrOverlayStack!.closeTop());
    document.body.dataset['same'] = '1';
  });
  await phone.release('new');
  await phone.openSettings();
  await tapControl(page, 'btn-about-app');
  await page.locator('#about-row-stable').click();
  await page.locator('#promote-stable-ok').click();
  // The owner runs another one, and is asked about this.
  await page.getByText('内测版本有变化，请核对').waitFor();
  await page.locator('#promote-stable-ok').click();
  await told(page, '已转为正式版');

  await page.evaluate(() => window.switchToPersonalHomePage!(9));
  await page.locator('#userGroupMenuBtn').tap();
  await page.locator('#personalHomeBlockMenuItem').tap();
  await page.locator('#confirmDialogConfirm').tap();
  await told(page, '拉黑成功');
  expect(await page.locator('body[data-same]').count()).toBe(1);
  expect(await page.evaluate(() => window.__lmrMiniCore!.getState().playing)).toBe(true);
});

test('a member hears nothing of a release that only the staff may have', async () => {
  const phone = await openPhone({ user: 'demo2' });
  const { page } = phone;
  const { revision } = await phone.release('new');
  const offered = await page.evaluate(async () => {
    await window.LumoraAppBuildInfo!.refresh();
    return window.__LMR_OTA_REMOTE_REV__;
  });
  expect(Number(offered)).toBeLessThan(Number(revision));
  await phone.openSettings();
  await tapControl(page, 'btn-check-update');
  await told(page, '已是最新');
  expect(await control(page, 'btn-check-update').locator('.lmr-update-dot:visible').count()).toBe(0);
});

test('in a browser the About page opens at once, and is told the newest version when its script has come', async () => {
  const { page } = await openApp({ user: 'demo' });
  const held = new Promise<Route>(resolve => page.route('**/js/in-shell.js', resolve));
  await page.reload({ waitUntil: 'load' });
  await page.locator('[data-tab="profile"]').tap();
  await page.locator('#btn-profile-settings').tap();
  await page.locator('#btn-about-app').tap();
  await page.getByRole('button', { name: '隐私政策' }).waitFor();
  await (await held).continue();
  await page.locator('#about-ver-stable').getByText(/^v\d/).waitFor();
});
