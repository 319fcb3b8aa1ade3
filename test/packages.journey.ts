/*
 * Sets up a phone with a shell of a chosen age and checks what its user is told and offered when
 * the app looks for a new bundle or a new package. `install` chooses the shell, `server.weather`
 * makes an address fail or dawdle, and `hold` keeps an answer back until the function that it
 * returns is called. Weather and holds have to be set before the check that is to meet them.
 * Notices are taken through `told`, so an earlier one can't pass for a later one.
 */
import { expect, test } from 'vitest';
import { control, islandsSettled, tapControl } from './control.ts';
import { told } from './notices.ts';
import { BUNDLE, hold, MANIFEST, openPhone, SCRIPTS } from './updating-phone.ts';

test('a tap during a check is answered, and a store build renews its bundle but never its package', async () => {
  const phone = await openPhone();
  const { page, server } = phone;
  // An init script works only on pages that load after it, so it comes before `install`.
  await page.addInitScript(() =>
    Object.defineProperty(navigator, 'userAgent', { value: `${navigator.userAgent} LumoraAppStore` }),
  );
  await phone.install('retired');
  await page.getByRole('button', { name: '我的', exact: true }).click();
  expect(await page.locator('#btn-profile-download').isVisible()).toBe(false);
  await page.locator('#btn-profile-settings').click();
  await control(page, 'btn-check-update').waitFor();
  // `isVisible` doesn't wait. Without this line, a switch that was merely late would pass for one
  // that is absent.
  await islandsSettled(page);
  expect(await control(page, 'btn-auto-apk').isVisible()).toBe(false);
  await phone.picture('store settings');

  // A failure is told once unasked, and again to who waits for that very check.
  const failure = page.getByText('检查更新失败');
  server.weather.set(MANIFEST, 'fail');
  await phone.check();
  await failure.waitFor();
  // The first notice must be gone, or the wait further down would find it instead of the second.
  await failure.waitFor({ state: 'hidden' });
  // The first check is not awaited, so the second begins while it is under way. The second comes
  // from a tap, so its failure has to be told again.
  await page.evaluate(async () => {
    const { checkOtaHotUpdate } = window.LmrNativeOta!;
    void checkOtaHotUpdate({ force: true });
    await checkOtaHotUpdate({ force: true, from: 'settings-tap' });
  });
  await failure.waitFor();
  server.weather.clear();

  const { revision } = await phone.release('new');
  // Holding the list of the bundle keeps the check below open for as long as the tap needs to fall
  // into it.
  const answer = await hold(phone, MANIFEST);
  // `void` lets the evaluation return at once. Waiting for the check would block the test, since
  // its answer comes only after the tap.
  await page.evaluate(() => void window.LmrNativeOta!.checkOtaHotUpdate({ force: true }));
  await tapControl(page, 'btn-check-update');
  await told(page, '正在检查更新');
  answer();
  await page.getByRole('dialog', { name: '有新内容' }).waitFor();
  // The path is put together from the new revision, so a script of the old bundle would not match.
  expect(phone.fetched()).toContain(`${BUNDLE}${revision}/${SCRIPTS[0]}`);
});

test('an older shell is offered a package, a retired one must take it, and never from a foreign host', async () => {
  const phone = await openPhone();
  const { page, server, picture, install } = phone;
  // The address that the shell has been told to open outside the app, or an empty string.
  const outside = () => page.evaluate(() => window.__shell!.phone.state.outside);
  await install('older');
  await phone.check();
  // Held only after the check has brought the offer, so it is the tap on the button that meets the
  // slow answer and must be acknowledged meanwhile.
  const answer = await hold(phone, 'version_lumora.php');
  await page.getByRole('dialog', { name: '有新的安装包' }).getByRole('button', { name: '安装' }).click();
  await told(page, '正在准备安装包');
  answer();
  await expect.poll(outside).toBe('https://files.lumora-listen.example/lumora.apk');
  await told(page, '正在下载，完成后会弹出安装');

  // With automatic downloads on, the same older shell gets its package without being asked.
  await page.evaluate(() => window.LmrNativeApk!.setAutoApkDownload(true));
  await install('older');
  await phone.check();
  await told(page, '正在下载，完成后会弹出安装');
  // The count is taken at once, so it depends on the notice above, which shows that the check has
  // come through.
  expect(await page.getByRole('dialog', { name: '有新的安装包' }).count()).toBe(0);
  await page.evaluate(() => window.LmrNativeApk!.setAutoApkDownload(false));

  await install('retired');
  await page.getByText('请更新到 v1.3.6 后继续使用').waitFor();
  await picture('shell required');
  const foreign = 'https://foreign.example/lumora.apk';
  // Both addresses name the foreign host, so the app has no other one to turn to.
  const list = {
    success: true,
    version_code: 400,
    min_supported_code: 385,
    apk_url: foreign,
    apk_url_oss: foreign,
  };
  // The demand is already on the screen when the list changes, so the refusal shows that the tap
  // goes by the new list.
  server.on.get('version_lumora.php', () => list);
  await page.getByRole('button', { name: '立即更新' }).click();
  await told(page, '下载地址无效');
  await page.getByRole('dialog', { name: '当前版本已停止服务' }).waitFor();
  // The demand stays, and no address has been opened.
  expect(await outside()).toBe('');
});

test('every tap on 检查更新 is answered, and brings the installer back that the user has dismissed', async () => {
  const phone = await openPhone();
  const { page, server, picture } = phone;
  // Each answer is taken as it is found, so every tap has to bring its own.
  const taps = async (answer: string) => {
    await tapControl(page, 'btn-check-update');
    await told(page, answer);
  };
  const comeBack = () => page.evaluate(() => window.__shell!.phone.comeBack());
  await phone.install('older');
  await phone.openSettings();
  await taps('正在下载，完成后会弹出安装');
  await comeBack();
  // The package is there by now, so the second tap must open the installer again and not load
  // anything.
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
  // On a retired shell the tap in the settings leads to the demand, whose button then has to find
  // the package that was loaded before.
  await tapControl(page, 'btn-check-update');
  await agree('已有相同版本，正在打开安装');

  await phone.install('newest');
  await phone.openSettings();
  // Far longer than the app is willing to wait, so it is the app that gives up and not the server
  // that answers.
  server.weather.set('version_lumora.php', 'slow', { ms: 60_000 });
  await taps('正在检查更新');
  const since = Date.now();
  // Two waits of ten seconds would take at least 20, so the limit of 19 below tells one from two.
  await page.getByText('检查更新失败').waitFor();
  // The app waits ten seconds for the list, and must not do so twice.
  expect(Date.now() - since).toBeLessThan(19_000);
  await picture('no version list');
});

test('what is known of a newer shell outlives a check that the server does not answer', async () => {
  const phone = await openPhone();
  const { page, server } = phone;
  // The server still answers here, and the app learns of the newer shell. Were the failure set
  // first, there would be nothing to remember.
  await phone.install('older');
  server.weather.set('version_lumora.php', 'fail');
  await phone.openSettings();
  await control(page, 'btn-check-update').locator('.lmr-update-dot:visible').waitFor();
  await tapControl(page, 'btn-check-update');
  await page.getByText('检查更新失败').waitFor();
  expect(await page.getByText('已是最新').count()).toBe(0);
  // The dot must still be there after a failed check that the user asked for.
  await control(page, 'btn-check-update').locator('.lmr-update-dot:visible').waitFor();
});

test('a list of shells that fails does not make the installed one the newest', async () => {
  const phone = await openPhone();
  const { page, server } = phone;
  await page.getByRole('button', { name: '我的', exact: true }).click();
  await page.locator('#btn-profile-download').click();
  await page.locator('#profile-download-apk').click();
  await told(page, '已是最新壳');
  // The first notice has to leave the page, as the count at the end would find it otherwise.
  await page.getByText('已是最新壳').waitFor({ state: 'hidden' });
  server.weather.set('version_lumora.php', 'fail');
  await page.locator('#profile-download-apk').click();
  await page.getByText('检查更新失败').waitFor();
  expect(await page.getByText('已是最新壳').count()).toBe(0);
});

test('an offer waits for a message that is being written and for a video; a demand lies over both', async () => {
  const { page, install, check, picture } = await openPhone();
  const offer = page.getByRole('dialog', { name: '有新的安装包' });
  // Matches the dialog whether it holds an offer or a demand, so `waits` sees either.
  const open = page.locator('#lmr-apk-update-dialog:not([hidden])');
  const back = () => page.evaluate(() => window.__shell!.back());
  // Declines by the shell's way back and not by a button of the dialog.
  const declines = async () => {
    await offer.waitFor();
    await back();
    await offer.waitFor({ state: 'hidden' });
  };
  const watch = async () => {
    await page.locator('.home-video-card').first().tap();
    await page.locator('body.lmr-video-native').waitFor({ state: 'attached' });
  };
  // Looks for a new shell and expects that no dialog opens. The offer is not lost by that: it
  // stays pending until the hindrance is gone.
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
  // Emptying the field is enough to let the offer through, as no other check is made before
  // `declines` waits for it.
  await page.locator('#messageInputExpanded').fill('');
  await declines();
  // One step leaves the thread, the other the list of messages.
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
  // Asked for while the video still runs: unlike the offer, the demand must not wait for its end.
  await page.evaluate(() => window.LmrNativeApk!.showApkRequiredPrompt({ force: true }));
  await page.getByRole('dialog', { name: '当前版本已停止服务' }).waitFor();
  await picture('shell required over a video');
});
