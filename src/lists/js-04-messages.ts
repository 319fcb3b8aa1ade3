/** How requests queue, which the home page needs first; then the way into the messages, after which the list is named. */
import { installFirstPaintGate } from '../home/first-paint-gate';
import { runList } from '../kernel/run-list';
import { installFetchAbort } from '../lanes/fetch-abort';
import { installFetchLane } from '../lanes/fetch-lane';
import { installPageCache } from '../lanes/page-cache';
import { installPageDirect } from '../lanes/page-direct';
import { installPlayDirect } from '../lanes/play-direct';
import { installPullRefresh } from '../lanes/pull-refresh';
import { installMessageEntry } from '../messages/message-entry';
import { installMessageSocket } from '../messages/message-socket';

runList([
  installFirstPaintGate,
  installFetchLane,
  installPageDirect,
  installPlayDirect,
  installPageCache,
  installFetchAbort,
  installPullRefresh,
  installMessageEntry,
  installMessageSocket,
]);
