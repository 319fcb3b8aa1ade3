import { installPlayerRegistries } from '../kernel/part-registries';
import { runList } from '../kernel/run-list';
import { installAudioCache } from '../player-shell/core/offline-audio';
import { installLyricClock } from '../player-shell/core/play-probes';
import { installAudioAccess } from '../player-shell/core/play-url-access';
import { installPlayBinding } from '../player-shell/core/play-url-binding';
import { installPlayerCore } from '../player-shell/core/player-facade';
import { installQueueManager } from '../player-shell/core/queue-manager';
import { withoutEngine } from '../player-shell/core/without-engine';

runList([
  installPlayerRegistries,
  installPlayBinding,
  installAudioAccess,
  installAudioCache,
  installQueueManager,
  installLyricClock,
  () => installPlayerCore(withoutEngine),
]);
