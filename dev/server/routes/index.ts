import type { Room } from '../server';
import { accountRoutes } from './account';
import { audioRoutes } from './audio';
import { contentRoutes } from './content';
import { logRoutes } from './logs';
import { pictureRoutes } from './pictures';

/** Every room's routes, in the order in which they are registered. */
export const rooms: Room[] = [logRoutes, pictureRoutes, accountRoutes, contentRoutes, audioRoutes];
