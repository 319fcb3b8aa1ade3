/*
 * Assembles the player shell from its installers, in one ordered list. Registries and play
 * addresses come first, then the player core with its phone engine, then the parts that take that
 * engine as an argument: cut alignment, buffering, press handling and the play entries. Lyrics,
 * the mini player, modes and themes follow, and the full player view, the shell and the late
 * sheets close the list. Control passes to runList once; from there the parts meet through the
 * engine and whatever they install.
 */
import { installPlayerRegistries } from '../kernel/part-registries';
import { runList } from '../kernel/run-list';
import { installTabStrip } from '../kernel/tab-strip';
import { installAudioCache } from '../player-shell/core/address/offline-audio';
import { installAudioAccess } from '../player-shell/core/address/play-url-access';
import { installPlayBinding } from '../player-shell/core/address/play-url-binding';
import { installFollowingWorks } from '../player-shell/core/following-works';
import { installMediaSession } from '../player-shell/core/media-session';
import { installLyricClock } from '../player-shell/core/play-probes';
import { installPlayerCore } from '../player-shell/core/player-facade';
import { installAheadBuffer } from '../player-shell/engine/look-ahead';
import { installCutAlign } from '../player-shell/engine/lyric-push';
import { PhoneEngine, phoneEngine } from '../player-shell/engine/phone-engine';
import { installHomeLookAhead } from '../player-shell/entries/home-look-ahead';
import { installPlayEntries } from '../player-shell/entries/play-entries';
import { installPlayWork } from '../player-shell/entries/play-work';
import { installPressArm } from '../player-shell/entries/press-arm';
import { installFullPlayerView } from '../player-shell/full/full-player-view';
import { installScrollHold } from '../player-shell/full/scroll-hold';
import { installVinylStage } from '../player-shell/full/vinyl-stage';
import { installFullLyricHost } from '../player-shell/lyrics-panel/lyric-text-host';
import { installLyricsPanel } from '../player-shell/lyrics-panel/lyrics-facade';
import { installLyricSplit } from '../player-shell/lyrics-panel/server-split';
import { installHeroExpand } from '../player-shell/mini/hero-open';
import { installLoadingMark } from '../player-shell/mini/loading-mark';
import { installMiniPlayerBar } from '../player-shell/mini/mini-player-bar';
import { installBackgroundRunner } from '../player-shell/mode/background-runner';
import { installCornerChrome } from '../player-shell/mode/corner-chrome';
import { installDivineLoader } from '../player-shell/mode/divine-stack-loader';
import { installImmersiveLyrics } from '../player-shell/mode/immersive-lyrics';
import { installImmersiveModes } from '../player-shell/mode/immersive-modes';
import { installLyricChrome } from '../player-shell/mode/lyric-chrome';
import { installModeRegistry } from '../player-shell/mode/mode-registry';
import { installModeSheet } from '../player-shell/mode/mode-sheet';
import { installCoverColour } from '../player-shell/mode/queue-colour';
import { installThemeEngine } from '../player-shell/mode/themes/theme-engine';
import { installPlayerShell } from '../player-shell/player-shell';
import { installLateSheets } from '../player-shell/sheets/late-sheets';
import { installSleepTimer } from '../player-shell/sheets/sleep-timer';

// Plain names are installers that need no argument; the arrows are for those that do.
// installPlayerCore gets a factory, not an engine, so a PhoneEngine is built from the core that
// installPlayerCore passes in. The other arrows read phoneEngine when they are called, not when
// this array is made, so they see the value the import holds at that moment. Keep them below
// installPlayerCore, and don't turn them into direct calls: those would run while the array is
// still being built, ahead of the whole list.
runList([
  installPlayerRegistries,
  installPlayBinding,
  installAudioAccess,
  installAudioCache,
  installMediaSession,
  installFollowingWorks,
  installLyricClock,
  () => installPlayerCore(core => new PhoneEngine(core)),
  () => installCutAlign(phoneEngine),
  () => installAheadBuffer(phoneEngine),
  () => installPressArm(phoneEngine),
  () => installHomeLookAhead(phoneEngine),
  () => installPlayEntries(phoneEngine),
  installPlayWork,
  installFullLyricHost,
  installLyricSplit,
  installLyricsPanel,
  installHeroExpand,
  installTabStrip,
  installLoadingMark,
  installMiniPlayerBar,
  installSleepTimer,
  installCoverColour,
  installLyricChrome,
  installVinylStage,
  installImmersiveLyrics,
  installDivineLoader,
  installBackgroundRunner,
  installCornerChrome,
  installThemeEngine,
  installImmersiveModes,
  installModeRegistry,
  installModeSheet,
  installScrollHold,
  installFullPlayerView,
  installPlayerShell,
  installLateSheets,
]);
