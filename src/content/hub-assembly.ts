/** Joins the rooms into one app, gives the others a way in, and starts it. */
import { toast } from '../kernel/toast';
import { favouriteButton } from './favourite-button';
import { guestRules } from './guest-rules';
import { bindHub, followAccount } from './hub-bindings';
import { bootHub } from './hub-boot';
import { type Hub, startingState } from './hub-box';
import { offlineDownload } from './offline-download';
import { pageOpeners } from './page-openers';
import { playerGlue } from './player-glue';
import { profileHeader } from './profile-header';
import { profileLists } from './profile-lists';
import { playProgress } from './progress-glue';
import { signOut } from './sign-out';
import { tabSwitch } from './tab-switch';
import { bindToasts } from './toast-listener';

/**
 * The parts are called in this order with one shared hub, and their results are merged into it, so
 * a later part replaces a member of the same name. While a part is being built, the hub has just
 * the state and the parts before it; members of later ones can be used inside its functions, not
 * during its setup.
 */
const PARTS = [
  guestRules,
  playProgress,
  playerGlue,
  offlineDownload,
  favouriteButton,
  profileHeader,
  profileLists,
  signOut,
  tabSwitch,
  pageOpeners,
  (hub: Hub) => window.LmrDiscoverRank!.attach(hub),
  (hub: Hub) => window.LmrDiscoverWorkList!.attach(hub),
  (hub: Hub) => window.LmrSearchPage!.attach(hub),
];

/** The hub as the rest of the app sees it. */
function facadeOf(hub: Hub) {
  // Copies the functions as they are now, so the hub must be complete, and a member replaced on it
  // later would not show here.
  return {
    toast,
    switchTab: hub.switchTab,
    goHome: hub.goHome,
    openSearchPage: hub.openSearchPage,
    playWork: hub.playWork,
    playQueue: hub.playQueue,
    playRandom: hub.playRandom,
    playSquareShare: hub.playSquareShare,
    // Wrapped, so the player is looked up at the time of the call and pause keeps its object.
    pausePlayback: () => hub.player.pause(),
    getCurrentTrack: hub.getCurrentTrack,
    openFullPlayer: hub.openFullPlayer,
    closeFullPlayer: hub.closeFullPlayer,
    openLogin: hub.openLogin,
    toggleFavorite: hub.toggleCurrentFavorite,
    downloadCurrent: hub.downloadCurrentTrack,
    addCurrentToPlaylist: hub.addCurrentToPlaylist,
    paintLoggedOutProfile: hub.paintLoggedOutProfile,
    closeProfileOverlay: hub.closeProfileOverlay,
    ensureLazyList: hub.ensureLazyList,
  };
}

declare global {
  interface Window {
    /**
     * Takes its type from facadeOf, so a member added there is known here too.
     */
    LmrContentApp?: ReturnType<typeof facadeOf>;
  }
}

/**
 * Builds the hub, then publishes it, binds it and boots it, and the order matters. bindHub passes
 * on functions such as hub.openLogin directly, so they must exist by then. followAccount listens
 * before bootHub, whose profile refresh may change the account.
 */
export function installHub(): void {
  bindToasts();
  window.LmrCoverLocal!.watch();
  window.LmrCoverLocal!.patchImages();
  // The cast promises members that the lines below have yet to add.
  const hub = { state: startingState() } as Hub;
  for (const part of PARTS) Object.assign(hub, part(hub));
  window.LmrContentPlay!.install(hub);
  hub.initPlayerShell();
  hub.playWorkApi = window.LmrPlayWork!.attach(hub);
  window.LmrContentApp = facadeOf(hub);
  bindHub(hub);
  followAccount(hub);
  bootHub(hub);
}
