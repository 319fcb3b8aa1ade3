import type { Room } from '../server';
import { accountRoutes } from './account';
import { audioRoutes } from './audio';
import { contentRoutes } from './content';
import { homeRoutes } from './home';
import { libraryRoutes } from './library';
import { logRoutes } from './logs';
import { lyricRoutes } from './lyrics';
import { pictureRoutes } from './pictures';
import { splashRoutes } from './splash';
import { syncRoutes } from './sync';

/** Every room's routes, in the order in which they are registered. */
export const rooms: Room[] = [
  logRoutes,
  pictureRoutes,
  accountRoutes,
  contentRoutes,
  homeRoutes,
  audioRoutes,
  lyricRoutes,
  libraryRoutes,
  syncRoutes,
  splashRoutes,
];
