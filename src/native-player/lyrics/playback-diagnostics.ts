/** Faults of playback on the phone's engine, as its poll comes across them. */
import type { EngineState } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { reportFailure } from '../../kernel/report-failure';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../../player-shell/core/player-core';

interface RandomRecorder {
  accept?(name: string, fields: ProbeExtra): void;
}

export interface PlayDiagnostics {
  fail(stage: string, error: unknown): void;
  /** A tap has changed the work. */
  cut(core: PlayerCore, previousId: string, nextId: string): void;
  mismatch(core: PlayerCore, state: EngineState, engineId: string, wantId: string): void;
  rebuf(core: PlayerCore, state: EngineState): void;
  seekHead(core: PlayerCore): void;
  muteClock(core: PlayerCore, engineId: string, wantId: string): void;
  cutCarry(before: string, track: WorkTrack, state: EngineState): void;
  /** Remembers the work that played before random listening. */
  snapTid(core: PlayerCore): string;
  resumeCore(core: PlayerCore): void;
  /** This record is what marks the random page live. */
  randomOpen(
    page: RandomRecorder,
    items: WorkTrack[],
    data: { source?: unknown } | null,
    native: unknown,
  ): void;
}

declare global {
  interface Window {
    LmrNativePlayDiag?: PlayDiagnostics;
  }
}

/** A clock up to here stands at the head of the work. */
const HEAD_S = 0.4;
/**
 * Counted in polls, not seconds: the time this covers depends on how often `seekHead` is called.
 */
const STUCK_POLLS = 8;

/**
 * The three variables below live as long as the returned object, so a second call would start with
 * fresh counts and no remembered work.
 */
export function createPlayDiagnostics(): PlayDiagnostics {
  let beforeId = '';
  let clockNoted = false;
  let head = { id: '', polls: 0 };

  return {
    fail: (stage, error) => reportFailure(stage, error),
    // `settleCut` runs on its own and the caller doesn't wait; a rejection ends in a failure
    // report instead of an unhandled one.
    cut: (core, previousId, nextId) =>
      void window.LumoraNativePlayer?.settleCut(core, previousId, nextId).catch(error =>
        reportFailure('player.cut', error),
      ),
    mismatch: (...seen) => window.LumoraNativePlayer?.mismatch(...seen),
    rebuf(core, state) {
      // The clock is tested first, so a state at 0 or without a time doesn't reach `oncePerFault`.
      // Writing it as a negated comparison also turns away NaN and undefined.
      if (!(state.currentTime > 0) || !core.oncePerFault('_bufNoted')) return;
      const { currentTime: pos, duration: dur = 0, buffered = 0, http = 0 } = state;
      const intent = { isPlaying: flag(state.isPlaying), playWhenReady: flag(state.playWhenReady) };
      const key = `buf-${core._nativeTrackId}`;
      probe('native-play.buffer', {
        reason: 'rebuf',
        state: 'BUFFERING',
        ...intent,
        pos,
        dur,
        buffered,
        http,
        key,
      });
    },
    seekHead({
      _nativeTrackId: id,
      _nativeTime: pos,
      _nativeDuration: dur,
      _nativePlaying,
      _pendingNativeSeek,
    }) {
      // A change of work restarts the count, which also makes a new report possible.
      if (id !== head.id) head = { id, polls: 0 };
      // Once the count has reached 8 it stays there until the id changes, so a work that remains
      // stuck is reported once, not at each further poll.
      if (head.polls >= STUCK_POLLS) return;
      // The polls must follow one another. With a duration of 180 and the clock at 0.2 while
      // playing, the eighth call reports; a clock of 0.5 or a pause at the fifth sets the count
      // back to 0. A duration of 1 or less doesn't count as loaded.
      head.polls = dur > 1 && pos <= HEAD_S && _nativePlaying ? head.polls + 1 : 0;
      if (head.polls < STUCK_POLLS) return;
      // The saved position tells a work that should have resumed further on (`hist` 1) from one
      // that had no place to return to. A pending seek is sent along, with -1 for none.
      const histT = window.LmrPlayProgressRepo?.readMap()[id]?.t ?? 0;
      const facts = { pos, dur, hist: flag(histT > 0), histT, pending: _pendingNativeSeek ?? -1 };
      probe('native-seek.head', { reason: 'stuck-head', ...facts, key: id || 'na' });
    },
    muteClock(core, engineTid, wantTid) {
      // One record for the life of this object is enough, whichever work it came from.
      if (clockNoted) return;
      clockNoted = true;
      const facts = { engineTid, wantTid, engT: core._nativeTime, overlayUi: 1 };
      probe('native-play.buffer', { reason: 'ok', ...facts, key: 'overlay-clock-emitted' });
    },
    cutCarry(prev, track, { currentTime: pos }) {
      const next = idOf(track);
      // Reports a new work whose clock is already past the head: going from 5 to 6 with the clock
      // at 12.5 is noted, at 0.3 it is not. Without both ids, or with the same id twice, there was
      // no switch to judge.
      if (!prev || !next || prev === next || !(pos > HEAD_S)) return;
      probe('native-seek.head', { reason: 'cut-carry', prev, next, pos, pending: -1, key: next });
    },
    // Stores the id and returns it in one expression; `randomOpen` later compares against the
    // stored one, so this has to be called before the random list takes over.
    snapTid: core => (beforeId = idOf(core.track)),
    resumeCore(core) {
      const ids = { coreTid: idOf(core.track), leaveTid: window.LmrPlayResume?.lastHit().leaveTid ?? '' };
      probe('random.page', { via: 'click', reason: 'ok', persist: false, key: 'resume-core', ...ids });
    },
    randomOpen(page, items, data, native) {
      const q0 = idOf(items[0]);
      // Tells whether the random list begins with the very work that was playing before. The test
      // on `q0` keeps an empty list from matching a `beforeId` that is still empty.
      const reuse = flag(q0 && q0 === beforeId);
      const queue = {
        n: items.length,
        source: String(data?.source ?? ''),
        native: flag(native),
        beforeId,
        q0,
        reuse,
      };
      page.accept?.('random.page', {
        via: 'overlay',
        reason: 'ok',
        key: 'random-open',
        persist: reuse === 1,
        ...queue,
      });
    },
  };
}

/**
 * The window and the door receive the same object, so both share its counts and the remembered
 * work. The door must already be installed, or `register` throws here.
 */
export function installPlaybackDiagnostics(): void {
  window.LmrNativePlayDiag = createPlayDiagnostics();
  window.LmrRandomRoomDoor!.register('rand.diag', window.LmrNativePlayDiag);
}
