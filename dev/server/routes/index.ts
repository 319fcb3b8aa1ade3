import type { Room } from '../server';
import { accountRoutes } from './account';
import { audioRoutes } from './audio';
import { commentRoutes } from './comments';
import { contentRoutes } from './content';
import { homeRoutes } from './home';
import { libraryRoutes } from './library';
import { logRoutes } from './logs';
import { lyricRoutes } from './lyrics';
import { momentRoutes } from './moments';
import { newsRoutes } from './news';
import { pictureRoutes } from './pictures';
import { splashRoutes } from './splash';
import { syncRoutes } from './sync';
import { wechatRoutes } from './wechat';

/** Every room's routes, in the order in which they are registered. */
export const rooms: Room[] = [
  logRoutes,
  pictureRoutes,
  accountRoutes,
  wechatRoutes,
  contentRoutes,
  homeRoutes,
  audioRoutes,
  lyricRoutes,
  libraryRoutes,
  syncRoutes,
  splashRoutes,
  commentRoutes,
  momentRoutes,
  newsRoutes,
];
