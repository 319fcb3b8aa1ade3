import { expect, test } from 'vitest';
import { openApp } from './journey.ts';
import { disagreement, hearAll, playAtHome, Storm } from './storm.ts';

/** The whole storm: `STORM_STEPS=2000 STORM_SEED=7 npx vitest run --project=journeys test/storm.journey.ts`. */
const STEPS = Number(process.env['STORM_STEPS'] ?? 150);
const SEED = Number(process.env['STORM_SEED'] ?? 1);

test.each([{ shell: false }, { shell: true }])(
  'after rough weather sound and screen agree, and Back leads home, %o',
  { timeout: 120_000 + STEPS * 1000 },
  async ({ shell }) => {
    const app = await openApp({ user: 'demo', shell });
    const { page, errors } = app;
    errors.expect(/^console: Failed to load resource/);
    await page.addInitScript(hearAll);
    await page.reload();
    const before = await playAtHome(page);

    const storm = new Storm(app, SEED);
    const told = () => `Seed ${SEED}. The last steps:\n${storm.done.slice(-30).join('\n')}`;
    await storm.blow(STEPS).catch(error => {
      throw new Error(told(), { cause: error });
    });
    await expect.poll(() => disagreement(page), { timeout: 20_000, message: told() }).toBe('');
    expect(await playAtHome(page), told()).toBe(before);
    await expect.poll(() => disagreement(page), { timeout: 20_000 }).toBe('');
  },
);
