import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { build } from '../scripts/build.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** Folder of the built app. */
    dist: string;
  }
}

/** The journeys share one build: the one that `npm test` has just made, else one of their own. */
export default async function buildOnce(project: TestProject): Promise<(() => Promise<void>) | undefined> {
  if (process.env.LUMORA_DIST) {
    project.provide('dist', process.env.LUMORA_DIST);
    return;
  }
  const dist = await mkdtemp(join(tmpdir(), 'lumora-journeys-'));
  await build({ outdir: dist });
  project.provide('dist', dist);
  return () => rm(dist, { recursive: true, force: true });
}
