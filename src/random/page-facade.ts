/** How the rest of the app reaches random listening. */
import { oncePageParsed } from '../kernel/once-page-parsed';
import { onAccountChange } from '../kernel/page-events';
import type { SkipKind } from '../player-shell/core/next-track';
import type { PlayerCore } from '../player-shell/core/player-core';
import { afterAdvance, earlySkip, endedStay, rememberCurrent } from './early-skip';
import { leave, leaveUnasked } from './page-leave';
import { play } from './page-open';
import { ownsPlayer, playerCore, slots } from './play-slots';
import { poolUrl } from './pool';
import { accept, isRandomLive } from './visit';

function randomNextIndex(core: PlayerCore, kind: SkipKind): Promise<number> {
  return kind === 'early' ? earlySkip(core) : endedStay(core);
}

const openUrl = (n = 100) => poolUrl(n);

const page = { play, leave, accept, isRandomLive, randomNextIndex, afterAdvance, openUrl };

declare global {
  interface Window {
    LmrRandomPage?: typeof page;
  }
}

function follow(core: PlayerCore): void {
  // Also those that were skipped before they sounded.
  core.on('trackchange', () => {
    // The mark is the one that gate() in the slots puts on each work. With it, a work of the
    // user's own queue isn't remembered as random listening while the player changes hands.
    if (ownsPlayer() && core.track?._lmrSlotOwner === 'random') rememberCurrent(core);
  });
  // The phone's engine moves on by itself.
  core.on('engine-track', () => void afterAdvance(core));
  window.addEventListener('online', () => void afterAdvance(core));
}

export function installRandomPage(): void {
  window.LmrRandomPage = page;
  window.LmrRandomRoomDoor!.register('rand.page', page);
  // gate() calls this in a microtask, after the owner has become 'play', so leave() passes by
  // leaveRun() and doesn't put the parked queue over the one just taken.
  slots().whenTakenOver(() => void leave(window.LmrFullPlayerView?.active));
  onAccountChange(() => {
    // The slots are emptied first because leaving restores whatever is parked: in the other order
    // the former account's queue would come back into the player.
    slots().forget();
    leaveUnasked();
  });
  oncePageParsed(() => follow(playerCore()));
}
