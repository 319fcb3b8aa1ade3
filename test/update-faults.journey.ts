/*
 * Damages or interrupts updates on a simulated phone and checks that a complete edition still
 * starts afterwards. Each fault strikes while a published release is being fetched or put in
 * place; a cold start then shows which edition survived, and a further check shows whether the
 * phone has recovered. Files spoiled on the server are put back after the check, so the same
 * release can still arrive. The last test moves the page's clock to see when a failed release is
 * downloaded again.
 */
import { readFile, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Release, writeLine } from '../dev/server/releases.ts';
import { tapControl } from './control.ts';
import { offerArchive, openPhone, type Phone, SCRIPTS } from './updating-phone.ts';

/** Starts a check, and lets it run until the file call that names `mark`, which never happens. */
function killAt({ page }: Phone, call: string, mark: string): Promise<void> {
  // This runs inside the page, out of reach of the module's variables, so both strings come in as
  // an argument.
  const halt = ([call, mark]: string[]) =>
    new Promise<void>(reached => {
      const bridge = window.LumoraBridge!;
      const plugins = bridge.plugins as Record<string, Record<string, (given: object) => unknown>>;
      const real = plugins['Files']![call!]!;
      // The whole argument is searched as JSON, so a mark can be part of a path or a key with its
      // value. The matching call reports that it was reached and returns a promise that nothing
      // settles.
      plugins['Files']![call!] = given =>
        JSON.stringify(given).includes(mark!) ? new Promise(() => reached()) : real(given);
      window.LumoraBridge = { ...bridge, plugins };
      // Not awaited, because the check hangs on the held call.
      void window.LmrNativeOta!.checkOtaHotUpdate({ force: true });
    });
  return page.evaluate(halt, [call, mark]);
}

/**
 * Damages one published file for the length of a single check. The bytes are read first and
 * written back afterwards, so a later check finds the same revision whole.
 */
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
    // The added path goes up one folder, down two and up two again, which leaves '../escaped.js',
    // outside the folder it starts from.
    const files = [...release.files, { ...release.files[0]!, path: '../current/js/../../escaped.js' }];
    await writeLine(phone.releases, 'beta', { ...release, files });
    await phone.check();
    // Has to be read before the next cold start, which clears the session storage.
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
  // The clock must be in place before the check sets its timers, or moving it would not reach
  // them.
  await page.clock.install();
  await page.evaluate(call => window.__shell!.silence(call), call);
  // This very check: the next one by the clock begins as it ends, and hangs too.
  const check = await page.evaluateHandle(() => {
    // An object is returned instead of the promise, since evaluateHandle would wait for a promise
    // to settle.
    const mine = { hasEnded: false };
    void window.LmrNativeOta!.checkOtaHotUpdate({ force: true }).then(() => (mine.hasEnded = true));
    return mine;
  });
  const hasEnded = async () => {
    // Each poll jumps 15 s ahead, and the 500 ms between polls leave real time for work that
    // doesn't hang on a timer.
    await page.clock.fastForward(15_000);
    return check.evaluate(mine => mine.hasEnded);
  };
  await expect.poll(hasEnded, { timeout: 60_000, interval: 500 }).toBe(true);
}

test('after each fault the old app starts whole, and the next check brings the new one', async () => {
  const phone = await openPhone();
  await phone.release('first');
  // No update is installed yet, so after this kill the start must fall back to the app's own copy,
  // outside lumora-ota.
  await killAt(phone, 'write', 'staging/js/');
  await phone.coldStart();
  expect(phone.page.url()).not.toContain('lumora-ota');
  await phone.check();
  await phone.coldStart();

  let old = 'first';
  for (const [name, fault] of Object.entries(FAULTS)) {
    await fault(phone, await phone.release(name));
    await phone.coldStart();
    // From the second round on this proves two things: the faulty release did not arrive, and the
    // one from the round before did.
    await phone.runs(old);
    await phone.check();
    old = name;
  }
  // The release of the last fault has no later round to prove it, so it is started here.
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
  // With its key and quotes the mark fits a move into `current`, not one out of it. The held move
  // is not carried out.
  await killAt(phone, 'rename', '"to":"lumora-ota/current"');
  await phone.coldStart();
  // Neither marked script has run, so this start used no released edition.
  expect(await page.evaluate('window.editions')).toBeUndefined();
  await phone.check();
  await phone.coldStart();
  await phone.runs('second');

  await offerArchive(phone);
  const { revision } = await phone.release('third');
  // Here the same check must bring the edition although its archive is cut: the test asks for no
  // other before the restart.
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
  // Taken after the check, so it already holds the broken revision's downloads.
  const before = phone.fetched();
  await page.getByRole('button', { name: '刷新', exact: true }).click();
  // The broken bundle carries no edition mark, so "third" shows that the phone has gone back to
  // the copy before it.
  await page.waitForFunction(
    'window.editions?.[0] === "third" && localStorage.lumora_ota_bad_revisions_v1 && location.href.includes("lumora-ota")',
  );
  await phone.coldStart();
  await phone.check();
  await phone.runs('third');
  // Neither the restart nor the check has fetched the rejected revision again.
  expect(phone.fetched()).toEqual(before);

  await phone.release('mended');
  await phone.check();
  await phone.coldStart();
  await phone.runs('mended');
}, 400_000);

test('what has failed is not downloaded again for an hour, unless the user asks or a newer one is there', async () => {
  const phone = await openPhone();
  const { page } = phone;
  await page.clock.install();
  const fillUp = () =>
    page.evaluate(() => {
      // Both ways in must fail, single files and the archive.
      for (const call of ['Files.write', 'LumoraBoot.unzipOtaZip'])
        window.__shell!.fail(call, 'unzip: disk full');
    });
  await fillUp();
  await offerArchive(phone);
  await phone.release('new');
  await phone.check();
  const once = phone.fetched().length;
  // Without a first download the later comparison would prove nothing.
  expect(once).toBeGreaterThan(0);
  const pass = async (minutes: number) => {
    // Steps of two minutes, each waiting for a check to end: pass(26) makes 13 of them.
    for (let passed = 0; passed < minutes; passed += 2) {
      await page.clock.fastForward(120_000);
      await page.waitForFunction(() => !window.LmrNativeOta!.isOtaHotChecking());
    }
  };
  await pass(26);
  await phone.coldStart();
  await fillUp();
  await pass(26);
  // Twice 26 minutes is 52, still within the hour, and the restart between them must not make the
  // phone forget the failure.
  expect(phone.fetched()).toHaveLength(once);
  await phone.openSettings();
  await tapControl(page, 'btn-check-update');
  await expect.poll(() => phone.fetched().length).toBeGreaterThan(once);

  await page.waitForFunction(() => !window.LmrNativeOta!.isOtaHotChecking());
  const { revision } = await phone.release('newer');
  // Six more minutes stay short of the hour, so the download must be due to the new revision.
  await pass(6);
  expect(phone.fetched().some(path => path.includes(String(revision)))).toBe(true);
});
