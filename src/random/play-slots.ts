/** The player holds one queue. Random listening borrows it, and gives the user's own back as it stood. */
import { probe } from '../kernel/probe';
import { idOf, sameWork, type WorkTrack } from '../kernel/work';
import type { PlayerCore } from '../player-shell/core/player-core';
import type { QueueOwner } from '../player-shell/core/player-types';

interface PlaySlot {
  items: WorkTrack[];
  index: number;
  /** Where the current work stood, in seconds. It may still be looked up. */
  time: number | Promise<number>;
  wasPlaying: boolean;
}

/** The user's own queue while it waits, with what else belongs to it. */
interface Parked extends PlaySlot {
  ofOwnTakes?: boolean;
  tingdan?: Window['__LMR_TINGDAN__'];
}

const EMPTY_CLASS = 'lmr-slot-empty';

const slotOf = (items: WorkTrack[] = [], index = 0): PlaySlot => ({
  items,
  index: Math.max(0, index),
  time: 0,
  wasPlaying: false,
});

export const playerCore = () => window.LmrPlayerCore!.getCore();

function createPlaySlots() {
  let owner: QueueOwner = 'play';
  let generation = 0;
  let isArmedEmpty = false;
  let play: Parked = slotOf();
  let random = slotOf();
  let onTakenOver = () => {};

  function setOwner(next: QueueOwner, armEmpty = false): void {
    owner = next;
    generation++;
    isArmedEmpty = armEmpty;
    document.body.classList.toggle(EMPTY_CLASS, armEmpty);
    if (next === 'play') random = slotOf(random.items.slice(random.index + 1));
  }

  function positionOf(core: PlayerCore): number | Promise<number> {
    // A take in place of the work's reading isn't put back: the reading goes on where it was left.
    if (core.playbackSource === 'myRead' && !core._queueFromMyRead) return core._workTime;
    // A work that hasn't loaded yet stands nowhere.
    return core.dueStart?.track === core.track ? core.dueStart.from : core.getState().currentTime;
  }

  /** From the player, not the slot: the phone's engine moves on without telling the slots. */
  function snapshotPlay(core: PlayerCore): void {
    const { track, queue, index } = core;
    const isQueued = sameWork(queue[index], track);
    play = {
      ...(isQueued ? slotOf([...queue], index) : slotOf(track ? [track] : [])),
      time: positionOf(core),
      wasPlaying: core.wantsPlaying() || core.getState().playing,
      ofOwnTakes: core._queueFromMyRead,
      tingdan: window.__LMR_TINGDAN__,
    };
  }

  function restorePlay(core: PlayerCore, maySound: boolean): WorkTrack | undefined {
    const { items, index, time, wasPlaying, ofOwnTakes, tingdan } = play;
    const track = items[index];
    window.__LMR_TINGDAN__ = tingdan;
    core.stateSource(ofOwnTakes ? 'myRead' : 'work');
    core.submitQueue(items, track ? index : -1, 'play');
    if (!track) return void core.load(null);
    // The next start of the app names what was heard last.
    core.stampClick(track);
    void core.playAt(index, { force: true, autoplay: wasPlaying && maySound, from: time });
    // The works that were to follow it had not come when random listening began.
    if (items.length === 1 && !window.__lmrUserQueueTab) {
      void window.LmrQueueActivate?.fromHomePlay(track, core, { activateTok: core._homeActivateTok });
    }
    return track;
  }

  function take(core: PlayerCore, armEmpty: boolean): void {
    if (owner !== 'random') {
      snapshotPlay(core);
      void core.pause();
    }
    setOwner('random', armEmpty);
  }

  return {
    /** The player asks this for every queue that it takes. */
    gate(items: WorkTrack[] | null, index: number, to: QueueOwner = owner): WorkTrack[] {
      if (to !== owner) {
        setOwner(to);
        // Not in the middle of the player's own step.
        if (to === 'play') queueMicrotask(onTakenOver);
      }
      const slot = slotOf(items ?? [], index);
      for (const item of slot.items) item._lmrSlotOwner = to;
      if (to === 'play') play = slot;
      else random = slot;
      if (to === 'random' && slot.items.length) isArmedEmpty = false;
      return slot.items;
    },
    /** Random listening takes the player. */
    commit: (core: PlayerCore) => take(core, false),
    /** The same before it has a work: the page may open all the same. */
    armEmpty(): void {
      take(playerCore(), true);
      document.getElementById('full-player-title')?.replaceChildren();
    },
    allowEmptyOpen: () => isArmedEmpty,
    /** Works for the next opening. */
    seed(items: WorkTrack[]): void {
      if (items.length) random = slotOf([...items]);
    },
    /**
     * Random listening gives the player back, and keeps what it hasn't played. What played before it goes on
     * only if it may sound.
     */
    resumePlaySlot(maySound = true): WorkTrack | undefined {
      setOwner('play');
      const { items } = play;
      const track = restorePlay(playerCore(), maySound);
      // Random listening began before the mini player had its first work.
      if (!track) void window.LmrHomeWarm?.bar();
      const reason = track ? 'ok' : 'empty-play';
      const facts = { slot: 'play', otherAudible: 0, playN: items.length, playId: idOf(items[0]) };
      probe('play.slot', { reason, ...facts, key: 'slot-resume' });
      return track;
    },
    /** Neither queue is the next account's. */
    forget(): void {
      play = slotOf();
      random = slotOf();
    },
    /** A work was played from elsewhere while random listening had the player. */
    whenTakenOver(listener: () => void): void {
      onTakenOver = listener;
    },
    owner: () => owner,
    generation: () => generation,
    slotRandom: () => random,
  };
}

type PlaySlots = ReturnType<typeof createPlaySlots>;

/** Tells the next tap whether the page was left on the work that the player still holds. */
function createPlayResume() {
  let leaveTid: string | null = null;
  let last: { on?: 0 | 1; leaveTid?: string; coreTid?: string } = {};
  return {
    markLeave(): void {
      leaveTid = idOf(playerCore().track);
    },
    consumeResume(): boolean {
      const coreTid = idOf(playerCore().track);
      last = { on: leaveTid === null ? 0 : 1, leaveTid: leaveTid ?? '', coreTid };
      leaveTid = null;
      return last.on === 1 && (!last.leaveTid || !coreTid || last.leaveTid === coreTid);
    },
    lastHit: () => last,
  };
}

declare global {
  interface Window {
    LmrPlaySlots?: PlaySlots;
    LmrPlayResume?: ReturnType<typeof createPlayResume>;
  }
}

export { randomOwnsPlayer as ownsPlayer } from '../player-shell/core/current-core';

export const slots = () => window.LmrPlaySlots!;

export function installPlaySlots(): void {
  window.LmrPlaySlots = createPlaySlots();
  window.LmrPlayResume = createPlayResume();
  window.LmrRandomRoomDoor!.register('rand.slots', window.LmrPlaySlots);
}
