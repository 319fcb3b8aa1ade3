import { cp, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inject, onTestFinished } from 'vitest';
import { startServer } from '../dev/server/server.ts';
import { dataWorkerRoute } from '../dev/shell/routes.ts';
import { halfMinutesFirst } from './journey.ts';

/** A server that publishes updates from a folder of its own. Both end with the test. */
export async function serveReleases() {
  const releases = await mkdtemp(join(tmpdir(), 'lumora-releases-'));
  const routes = [dataWorkerRoute, halfMinutesFirst];
  const server = await startServer({ dist: inject('dist'), releases, quiet: true, routes });
  onTestFinished(() => server.close().then(() => rm(releases, { recursive: true })));
  return { server, releases };
}

/** The app without its pictures, sounds and fonts: copying those takes most of an update's time. */
export async function lightBundle(releases: string): Promise<string> {
  const bundle = join(releases, 'light');
  const isLight = (file: string) => !/\.(webp|png|jpg|gif|mp3|ttf)$/.test(file);
  await cp(inject('dist'), bundle, { recursive: true, filter: isLight });
  return bundle;
}
