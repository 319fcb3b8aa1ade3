/*
 * Follows an update from its release on the server to the running app, as the user sees it. A test
 * publishes a release, lets a check find it, answers or ignores the offer, and reads from marks in
 * the scripts which edition the page runs. The server's log tells what was downloaded. Where
 * timing matters, the manifest is held back or the start's own checks are left to finish first.
 */
import { expect, test } from 'vitest';
import { control, tapControl } from './control.ts';
import { told } from './notices.ts';
import { growOld } from './older-web-view.ts';
import { BUNDLE, hold, MANIFEST, ON_DEMAND, offerArchive, openPhone, SCRIPTS } from './updating-phone.ts';

// The files run cancels the offer and updates later; the archive run leaves the offer open and
// accepts it.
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
    // The start's own checks must be over before requests are counted, or they would add to the
    // one expected below.
    await phone.rests();
    const lists = () => phone.server.log.filter(({ path }) => path === MANIFEST).length;
    const listsBefore = lists();
    await phone.check();
    // Only what changed is fetched: one archive, or the two marked scripts. With revision 7 the
    // second script is app/mobile/native/7/js/lmr-list/js-09-home.js.
    const expected = way === 'archive' ? [`${revision}.zip`] : SCRIPTS.map(path => `${revision}/${path}`);
    // Downloads may finish in any order, so the log is sorted; the expected paths are in order
    // already.
    expect(phone.fetched().sort()).toEqual(expected.map(path => BUNDLE + path));
    const offer = page.getByRole('dialog', { name: '有新内容' });
    await offer.waitFor();
    await picture(`update offer ${way}`);
    if (way === 'files') {
      await offer.getByRole('button', { name: '取消' }).click();
      await control(page, 'btn-check-update').locator('.lmr-update-dot:visible').waitFor();
      await picture('update waits');
    }
    // The check and the offer together have asked for the manifest once.
    expect(lists() - listsBefore).toBe(1);
    if (way === 'files') {
      await phone.check();
      // Longer than the pause between two looks.
      await page.waitForTimeout(800);
      // A count doesn't wait, hence the pause before it. An offer that was cancelled is not made
      // again for the same revision.
      expect(await offer.count()).toBe(0);
    }
    // In the files run the dialog is gone, so this is another button of the same name.
    await page.getByRole('button', { name: '刷新', exact: true }).last().click();
    await page.waitForURL('**/lumora-ota/current/index.html');
    await page.locator('#profile-user').waitFor();
    await phone.runs('new');

    await phone.coldStart();
    await phone.runs('new');
    await phone.check();
    expect(await page.locator('#check-update-rev').textContent()).toBe(`v1.3.6 / ${revision}`);
    expect(await offer.count()).toBe(0);
    // The total is unchanged since the first check: neither the restart nor the last check
    // downloaded anything more.
    expect(phone.fetched()).toHaveLength(expected.length);
  },
);

// The changed script is loaded on demand, so the edition it sets tells which copy the page reads
// from long after its start.
test('a page that stays on its copy through two updates still loads its own scripts', async () => {
  const phone = await openPhone();
  const { page } = phone;
  await page.addInitScript(growOld);
  for (const name of ['first', 'second', 'third']) {
    await phone.change(ON_DEMAND, `window.lateEdition = '${name}'`);
    await phone.check();
    // The first edition is started; the next two are installed behind the running page and their
    // offers cancelled.
    if (name === 'first') await phone.coldStart();
    else await page.getByRole('dialog', { name: '有新内容' }).getByRole('button', { name: '取消' }).click();
  }
  const lateEdition = async () => {
    await phone.openSettings();
    await tapControl(page, 'btn-about-app');
    await page.locator('#about-row-stable').click();
    await page.getByRole('dialog', { name: '转为正式版' }).waitFor();
    // The dialog is on screen by now, so the script that belongs to it has run.
    return page.evaluate('window.lateEdition');
  };
  expect(await lateEdition()).toBe('first');
  await phone.coldStart();
  // A new start takes the latest edition and passes over the second.
  expect(await lateEdition()).toBe('third');
});

test('a fast start answers from the phone, and the check behind it offers the update', async () => {
  const phone = await openPhone();
  await phone.check();
  await offerArchive(phone);
  // The start's own last look at the server must not find the update first.
  await phone.page.evaluate(() => Object.assign(window.LumoraAppBuildInfo!, { refresh: async () => {} }));
  await phone.release('new');
  const entry = await phone.page.evaluate(() => window.LumoraNativeOta!.ensureUpdated({ bootFast: true }));
  // The answer names the app's own copy, so the start did not wait for the release. The offer
  // comes later, from the check behind it.
  expect(entry.source).toBe('bundled');
  await phone.page.getByRole('dialog', { name: '有新内容' }).waitFor();
});

test('an update that was asked for in the settings reloads only who still waits there', async () => {
  const phone = await openPhone();
  const { page } = phone;
  const offer = page.getByRole('dialog', { name: '有新内容' });
  const back = () => page.evaluate(() => window.__shell!.back());
  // Leaves a check hanging on the manifest and returns the function that lets it go on. The rest
  // comes before the release, so that a check of the start's own can't find it first.
  const ask = async (name: string) => {
    await phone.openSettings();
    await phone.rests();
    await phone.release(name);
    const answer = await hold(phone, MANIFEST);
    await tapControl(page, 'btn-check-update');
    // The user may leave only once the check is under way.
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
  // The update is ready, but its reload is put off because the user has left the settings.
  await page.waitForFunction(() => window.LmrNativeOta!.hasPendingOtaReload());
  // Longer than a reload waits for the engine to fall silent, and than the pause between two looks.
  await page.waitForTimeout(800);
  // A reload would have emptied the field.
  expect(await page.locator('#messageInputExpanded').inputValue()).toBe('明日再读');
  await page.locator('#messageInputExpanded').fill('');
  await offer.getByRole('button', { name: '刷新' }).click();
  await page.waitForURL('**/lumora-ota/current/index.html');
  await phone.started();
  await phone.runs('first');

  answer = await ask('second');
  // Listening starts before the answer is let through, or a quick reload could be missed. This
  // time the user stays in the settings, and nobody presses a button.
  const reloaded = page.waitForEvent('load');
  answer();
  await reloaded;
  await phone.started();
  await phone.runs('second');
});
