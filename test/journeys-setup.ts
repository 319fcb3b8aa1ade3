import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { TestProject } from 'vitest/node';
import { build } from '../scripts/build.ts';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium.mjs';

declare module 'vitest' {
  interface ProvidedContext {
    /** Folder of the built app. */
    dist: string;
    /** Where the journeys' browser listens. */
    browser: string;
  }
}

/** The journeys share one browser, and one build: that of `npm test`, else one of their own. */
export default async function prepareJourneys(project: TestProject): Promise<() => Promise<void>> {
  const browser = await chromium.launchServer({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  project.provide('browser', browser.wsEndpoint());

  const given = process.env.LUMORA_DIST;
  const dist = given ?? (await mkdtemp(join(tmpdir(), 'lumora-journeys-')));
  if (!given) await build({ outdir: dist });
  project.provide('dist', dist);

  return async () => {
    await browser.close();
    if (!given) await rm(dist, { recursive: true, force: true });
  };
}
