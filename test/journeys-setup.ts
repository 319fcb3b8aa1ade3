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

/** The journeys share one build: that of `npm test`, else one of their own. */
export default async function prepareJourneys(project: TestProject): Promise<() => Promise<void>> {
  const given = process.env.LUMORA_DIST;
  const dist = given ?? (await mkdtemp(join(tmpdir(), 'lumora-journeys-')));
  if (!given) await build({ outdir: dist });
  project.provide('dist', dist);

  return async () => {
    if (!given) await rm(dist, { recursive: true, force: true });
  };
}
