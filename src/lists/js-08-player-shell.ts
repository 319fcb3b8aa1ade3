import { installPlayerRegistries } from '../kernel/part-registries';
import { runList } from '../kernel/run-list';
import { installMediaSession } from '../player-shell/core/media-session';
import { installAudioCache } from '../player-shell/core/offline-audio';
import { installLyricClock } from '../player-shell/core/play-probes';
import { installAudioAccess } from '../player-shell/core/play-url-access';
import { installPlayBinding } from '../player-shell/core/play-url-binding';
import { installPlayerCore } from '../player-shell/core/player-facade';
import { installQueueActivation } from '../player-shell/core/queue-activation';
import { installQueueManager } from '../player-shell/core/queue-manager';
import { withoutEngine } from '../player-shell/core/without-engine';

runList([
  installPlayerRegistries,
  installPlayBinding,
  installAudioAccess,
  installAudioCache,
  installMediaSession,
  installQueueActivation,
  installQueueManager,
  installLyricClock,
  () => installPlayerCore(withoutEngine),
]);
