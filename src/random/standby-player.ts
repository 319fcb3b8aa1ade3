/** The phone's engine has a second player, which can hold the first random work in silence. */
import { flag, probe } from '../kernel/probe';
import { idOf, type WorkTrack } from '../kernel/work';
import type { PlayerCore } from '../player-shell/core/player-core';
import { leave, type ModeSwitch, paintLeaveMode } from './page-leave';
import { ownsPlayer, playerCore } from './play-slots';

interface StandbyTake {
  /** The second player sounds the work now. */
  ok: boolean;
  ready: 0 | 1;
  sameId: 0 | 1;
  native: 0 | 1;
  trackId: string;
}

export const NOT_READY = '第二只还没备好';

const plug = () => playerCore()._nativePlug();

export function createStandby() {
  let held = false;
  let generation = 0;
  let taken: { trackId: string; answer: Promise<StandbyTake> } | null = null;

  function reset(): void {
    held = false;
    taken = null;
    window.__lmrStandbyHandoff = 0;
  }

  async function warm(track: WorkTrack): Promise<void> {
    const engine = plug();
    if (!engine?.warmOther) return;
    const trackId = idOf(track);
    let failure = 'warm-fail';
    try {
      const url = await window.LumoraAudioAccess!.prefetchTrackUrl(track);
      if (url) await engine.warmOther({ url, trackId, title: track.title ?? '', artist: track.artist ?? '' });
      failure = url ? '' : 'empty-url';
    } catch {
      // Told below.
    }
    window.warmFailPlay = flag(failure);
    const facts = { trackId, native: 1, ready: 0, sameId: 0, tookMs: 0, slot: 'standby' };
    if (failure) probe('standby.warm', { via: 'click', reason: failure, ...facts });
  }

  async function ask(trackId: string): Promise<StandbyTake> {
    const ticket = generation;
    window.__lmrStandbyHandoff = 1;
    const told = await plug()!.takeOther!({ trackId }).catch(() => null);
    // A switch to another work has overtaken it.
    const answer = ticket === generation ? told : null;
    const [ready, sameId] = [flag(answer?.ready), flag(answer?.sameId)];
    const ok = Boolean(answer?.ok && ready && sameId);
    if (ok) held = true;
    else if (ticket === generation) reset();
    return { ok, ready, sameId, native: 1, trackId };
  }

  async function take(trackId: string): Promise<StandbyTake> {
    if (!plug()?.takeOther) return { ok: false, ready: 0, sameId: 0, native: 0, trackId };
    if (taken?.trackId !== trackId) taken = { trackId, answer: ask(trackId) };
    return taken.answer;
  }

  /** Begins with the second player where that holds the first work, else with the main one. */
  async function openAt(core: PlayerCore, items: WorkTrack[]): Promise<boolean> {
    if (!ownsPlayer()) return false;
    if (window.warmFailPlay) return core.playAt(0, { force: true });
    const askedAt = Date.now();
    const { ok, ...took } = await take(idOf(items[0]));
    if (!ownsPlayer()) return false;
    window.__lmrStandbyHandoff = 0;
    if (ok) {
      core.engine.followHandOver();
      return true;
    }
    if (took.native) {
      const facts = { reason: took.ready ? 'id' : 'not-ready', ...took, tookMs: Date.now() - askedAt };
      probe('standby.take', { via: 'overlay', ...facts, copy: took.ready ? '' : NOT_READY });
      probe('standby.warm', { via: 'click', ...facts });
    }
    return core.playAt(0, { force: true });
  }

  return {
    warm,
    take,
    openAt,
    /** Gives the main player back. There is something to wait for only when the second may sound. */
    drop(): Promise<unknown> | undefined {
      const maySound = taken !== null;
      generation++;
      reset();
      const restoring = plug()
        ?.restoreKept?.({ play: false })
        .catch(() => {});
      return maySound ? restoring : undefined;
    },
    noteDropped: reset,
    resetHeld: reset,
    holding: () => held,
    paintLeaveMode,
    /** Before the player's page sinks, and when it is gone. */
    beforeWebClose: (modes: ModeSwitch) => void leave(modes),
    webClose: (modes: ModeSwitch) => void paintLeaveMode(modes),
  };
}

declare global {
  interface Window {
    LmrAudioStandby?: ReturnType<typeof createStandby>;
    /** 1 while the second player takes over, or has done so. */
    __lmrStandbyHandoff?: 0 | 1;
    /** 1 when the second player couldn't be loaded. */
    warmFailPlay?: 0 | 1;
  }
}

export function installStandby(): void {
  window.LmrAudioStandby = createStandby();
  window.LmrRandomRoomDoor!.register('rand.standby', window.LmrAudioStandby);
}
