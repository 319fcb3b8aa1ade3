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

/** Builds the app for the journeys, in a folder of this run's own. */
export default async function buildOnce(project: TestProject): Promise<() => Promise<void>> {
  const dist = await mkdtemp(join(tmpdir(), 'lumora-journeys-'));
  await build({ outdir: dist });
  project.provide('dist', dist);
  return () => rm(dist, { recursive: true, force: true });
}
