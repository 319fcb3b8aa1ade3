/*
 * Drives the app with a long run of seeded steps and then checks what must hold after it. Sound
 * and page agree, messages of one account are not seen by another, and the home page plays as it
 * did before. Secrets are sent before the app opens, so they are waiting when the storm begins.
 * The account changes come last, because they need a page that has settled.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DevServer } from '../dev/server/server.ts';
import { type App, type AppOptions, openApp, serve } from './journey.ts';
import { backToStart, disagreement, hearAll, playAtHome, Storm, stayInApp } from './storm.ts';
import { enterSession, postAs } from './users.ts';

/**
 * The whole storm: `STORM_STEPS=500 STORM_SEED=7 STORM_RUNS=20 npx vitest run --project=journeys test/storm.journey.ts`.
 * One phone alone: `-t screen`.
 */
const STEPS = Number(process.env['STORM_STEPS'] ?? 150);
const SEED = Number(process.env['STORM_SEED'] ?? 1);
const RUNS = Number(process.env['STORM_RUNS'] ?? 1);
const PATIENCE_MS = 20_000;

const PHONES: Record<string, AppOptions> = { browser: {}, shell: { shell: true }, screen: { screen: true } };
/**
 * One entry per seed and phone: with `SEED` 7 and `RUNS` 2 the seeds are 7 and 8, which on three
 * phones makes six tests.
 */
const storms = Array.from({ length: RUNS }, (_, run) => SEED + run).flatMap(seed =>
  Object.keys(PHONES).map(phone => ({ phone, seed })),
);

/** Account id → a message that only this account has got. */
const SECRETS = { 1: '只告诉站长', 2: '只告诉会员' };

async function tellSecrets(server: DevServer): Promise<void> {
  for (const [receiver_id, content] of Object.entries(SECRETS)) {
    const answer = await postAs(server, '松窗', 'send-message.php', { receiver_id, content });
    expect(await answer.json()).toMatchObject({ success: true });
  }
}

/** Also what is hidden counts. */
const secretsOfOthers = (page: Page) =>
  page.evaluate(secrets => {
    const { id } = window.LumoraNativeApp!.currentUser();
    const others = Object.entries(secrets).filter(([owner]) => Number(owner) !== id);
    // `textContent` includes hidden elements, unlike what a visibility check would find.
    return others.filter(([, secret]) => document.body.textContent.includes(secret));
  }, SECRETS);

/** By chance alone a secret is seldom on the page when the account changes. Here each one reads its own first. */
async function expectAccountsApart({ page, server }: App): Promise<void> {
  for (const name of ['demo', 'demo2', 'demo']) {
    await enterSession(page, server.signIn(name));
    await expect.poll(() => secretsOfOthers(page), { timeout: PATIENCE_MS }).toEqual([]);
    await page.locator('#message-bubble').dispatchEvent('click');
    // The storm may have answered the message, or blocked its sender.
    const ownSecret = page.locator('.message-item', { hasText: '只告诉' });
    // A missing message is no failure here, so running out of time is swallowed and the check
    // below still counts.
    await ownSecret.waitFor({ timeout: 3000 }).catch(() => {});
    expect(await secretsOfOthers(page)).toEqual([]);
    await backToStart(page);
  }
}

test.each(storms)(
  'after rough weather sound and page agree, accounts are apart, and Back leads home: $phone, seed $seed',
  { timeout: 120_000 + STEPS * 2000 },
  async ({ phone, seed }) => {
    const server = await serve();
    await tellSecrets(server);
    const app = await openApp({ user: 'demo', server, ...PHONES[phone] });
    const { page, errors } = app;
    errors.expect(/^console: (Failed to load resource|WebSocket connection|\[(Fireplace|Starfield)\])/);
    // Init scripts take effect at the next load, hence the reload below.
    await page.addInitScript(hearAll);
    await page.addInitScript(stayInApp);
    await page.reload();
    // Kept to compare with the same action after the storm.
    const before = await playAtHome(page);

    const storm = new Storm(app, seed);
    try {
      await storm.blow(STEPS);
      await expect.poll(() => disagreement(page), { timeout: PATIENCE_MS }).toBe('');
      expect(await secretsOfOthers(page)).toEqual([]);
      expect(await playAtHome(page)).toBe(before);
      await expect.poll(() => disagreement(page), { timeout: PATIENCE_MS }).toBe('');
      await expectAccountsApart(app);
    } catch (error) {
      // A picture that fails must not hide the error that led here.
      await app.picture(`storm-${phone}-${seed}`).catch(() => {});
      // The last 30 steps go into the message, and `cause` keeps the first error with its stack.
      throw new Error(`${error}\nThe last steps:\n${storm.done.slice(-30).join('\n')}`, { cause: error });
    }
    if (RUNS > 1) console.log(`Reached: ${[...storm.reached].join(', ')}`);
  },
);
