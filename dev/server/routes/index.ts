import { olderPageRoutes } from '../../older-page/routes';
import { pageModeRoutes } from '../../page-mode/routes';
import type { Room } from '../server';
import { accountRoutes } from './account';
import { audioRoutes } from './audio';
import { commentRoutes } from './comments';
import { contentRoutes } from './content';
import { discoverRoutes } from './discover';
import { homeRoutes } from './home';
import { libraryRoutes } from './library';
import { logRoutes } from './logs';
import { lyricRoutes } from './lyrics';
import { messageRoutes } from './messages';
import { momentRoutes } from './moments';
import { newsRoutes } from './news';
import { pageRoutes } from './pages';
import { peopleRoutes } from './people';
import { pictureRoutes } from './pictures';
import { randomRoutes } from './random';
import { searchRoutes } from './search';
import { siteRoutes } from './site';
import { skinRoutes } from './skins';
import { splashRoutes } from './splash';
import { staffRoutes } from './staff';
import { statisticsRoutes } from './statistics';
import { studyRoutes } from './study';
import { syncRoutes } from './sync';
import { takeRoutes } from './takes';
import { updateRoutes } from './updates';
import { videoRoutes } from './videos';
import { wechatRoutes } from './wechat';

/** Every room's routes, in the order in which they are registered. */
export const rooms: Room[] = [
  logRoutes,
  pictureRoutes,
  pageRoutes,
  pageModeRoutes,
  olderPageRoutes,
  splashRoutes,
  skinRoutes,
  updateRoutes,
  siteRoutes,
  accountRoutes,
  wechatRoutes,
  contentRoutes,
  homeRoutes,
  searchRoutes,
  discoverRoutes,
  randomRoutes,
  audioRoutes,
  lyricRoutes,
  studyRoutes,
  libraryRoutes,
  syncRoutes,
  takeRoutes,
  commentRoutes,
  videoRoutes,
  momentRoutes,
  newsRoutes,
  messageRoutes,
  peopleRoutes,
  statisticsRoutes,
  staffRoutes,
];
