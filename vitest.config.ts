import { availableParallelism } from 'node:os';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type BrowserCommand, type TestSpecification } from 'vitest/node';
import { CHROMIUM_FLAGS, findChromium } from './scripts/chromium.mjs';
import { servedRoot } from './test/served-root.ts';

/** Each test file keeps a page busy and, beside it, the processes of the browser. */
const maxWorkers = Math.max(1, availableParallelism() >> 1);
/** A wait for a condition must hold on a busy machine too. */
const POLL = { poll: { timeout: 10_000 } };
/** As long as a journey waits for an element. */
const JOURNEY_POLL = { poll: { timeout: 30_000 } };
const PHONE = { width: 390, height: 844 };

/** Journeys that take minutes in few lines. A machine that has never run them would begin them last, and wait. */
const LONG = ['broken-releases', 'places', 'packages', 'update-faults', 'updates', 'broken-copies', 'layers'];

class LongFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) =>
      LONG.some(name => moduleId.endsWith(`/${name}.journey.ts`));
    return (await super.sort(files)).sort((a, b) => Number(isLong(b)) - Number(isLong(a)));
  }
}

/** Test files follow one another in one browser; what one leaves must not reach the next. */
const forgetEverything: BrowserCommand<[]> = async ({ context, page }) => {
  const session = await context.newCDPSession(page);
  const origin = new URL(page.url()).origin;
  await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  await Promise.all([context.clearCookies(), session.detach()]);
};

export default defineConfig({
  test: {
    maxWorkers,
    sequence: { sequencer: LongFirst },
    browser: { connectTimeout: 180_000 },
    projects: [
      {
        plugins: [servedRoot()],
        publicDir: false,
        test: {
          name: 'browser',
          include: ['src/**/*.test.ts'],
          expect: POLL,
          setupFiles: ['test/clean-browser.ts'],
          browser: {
            enabled: true,
            headless: true,
            ui: false,
            screenshotFailures: false,
            viewport: PHONE,
            commands: { forgetEverything },
            provider: playwright({
              launchOptions: { executablePath: findChromium(), args: CHROMIUM_FLAGS },
              contextOptions: { locale: 'zh-CN', viewport: PHONE },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'node',
          environment: 'node',
          include: ['dev/**/*.test.ts', 'scripts/**/*.test.ts'],
          testTimeout: 30_000,
        },
      },
      {
        test: {
          name: 'journeys',
          environment: 'node',
          include: ['test/**/*.journey.ts'],
          expect: JOURNEY_POLL,
          globalSetup: ['test/journeys-setup.ts'],
          // A journey needs a phone's speed, so it waits until the module tests are through.
          sequence: { groupOrder: 1 },
          testTimeout: 180_000,
          hookTimeout: 30_000,
        },
      },
    ],
  },
});
