import { fileURLToPath } from 'node:url';
import type { Server } from '../server';
import { staticFile } from '../static-files';

const FOLDER = fileURLToPath(new URL('../../../public/zanfer-assets/images/splash', import.meta.url));

/** Splash animations that phones fetch later. The sample has one picture for all names. */
export function splashRoutes({ on }: Server): void {
  on.get('splash/*', exchange => staticFile(FOLDER, 'video5.gif', exchange));
  on.get('splash/catalog.json', exchange => staticFile(FOLDER, 'catalog.json', exchange));
}
