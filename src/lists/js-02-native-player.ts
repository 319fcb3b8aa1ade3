/*
 * Hands runList the installers for the app's install socket and plug, and for the native player's
 * lyrics. The socket stands before the plug, and the content cache before the lyric fill, steps
 * and next lane.
 */
import { runList } from '../kernel/run-list';
import { installContentCache } from '../native-player/lyrics/content-cache';
import { installLyricFill } from '../native-player/lyrics/lyric-fill';
import { installLyricSteps } from '../native-player/lyrics/lyric-steps';
import { installNextLane } from '../native-player/lyrics/next-lane';
import { installPlaybackDiagnostics } from '../native-player/lyrics/playback-diagnostics';
import { installInstallPlug, installInstallSocket } from '../updates/shell/install-socket';

runList([
  installInstallSocket,
  installInstallPlug,
  installContentCache,
  installLyricFill,
  installLyricSteps,
  installNextLane,
  installPlaybackDiagnostics,
]);
