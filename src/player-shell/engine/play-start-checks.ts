/*
 * Compares the player before a play request with the player half a second after it, and sends a
 * probe when the start looks wrong. The readings are taken when `watchStart` is called, so that
 * call has to come before the play begins; the wait runs from the call of the function it returns.
 * A first look asks whether there is sound, then a second asks the engine whether its work and
 * clock fit the screens.
 */
import { probe } from '../../kernel/probe';
import { idOf } from '../../kernel/work';
import type { LoadOptions } from '../core/player-types';
import type { PhoneEngine } from './phone-engine';

const LOOK_AFTER_MS = 500;
/** Below this a clock has not begun to run, or not moved. */
const SOME_S = 0.05;

/** Looks half a second after a play request whether the work sounds, and whether it is the right one. */
export function watchStart(engine: PhoneEngine, index: number, options: LoadOptions): () => void {
  const { core } = engine;
  const trackId = idOf(core.queue[index]);
  if (!trackId || options.autoplay === false) return () => {};
  const prevId = core._nativeTrackId || core._htmlTrackId;
  // Read now, because a switch sets `_nativeTime` to 0 and changes `_wantPlaying`.
  const before = {
    prevT: core._nativeTime,
    hit: core._lastSeekHit,
    wantPre: core._wantPlaying ? 1 : 0,
    npPre: core._nativePlaying ? 1 : 0,
  };

  return () => {
    const asked = Date.now();
    setTimeout(async () => {
      const state = core.getState();
      const shown = idOf(state.track);
      if (shown && shown !== trackId) return;
      const playing = state.playing ? 1 : 0;
      if (!playing || state.currentTime <= SOME_S) {
        const totalMs = Date.now() - asked;
        // When the mark has the same value as before, `seekMs` and `seekHit` are told as -1.
        const switched = core._lastSeekHit !== before.hit;
        probe('player-start.work', {
          reason: 'want-silent',
          totalMs,
          wantPre: before.wantPre,
          wantNow: core._wantPlaying ? 1 : 0,
          keepLeft: Math.max(0, core._keepPlayUntil - performance.now()),
          npPre: before.npPre,
          np: core._nativePlaying ? 1 : 0,
          autoplay: 1,
          sameId: prevId === trackId ? 1 : 0,
          seekMs: switched ? totalMs : -1,
          seekHit: switched ? (core._lastSeekHit ?? -1) : -1,
          using: core._usingNative ? 1 : 0,
          playing,
          t: state.currentTime,
          trackId,
          key: `${trackId}:want-watch`,
        });
      }
      await compareClocks();
    }, LOOK_AFTER_MS);
  };

  async function compareClocks(): Promise<void> {
    const heard = await engine.state();
    const { track, playing, currentTime: nowT } = core.getState();
    const jsTid = idOf(track);
    // Checked after the wait for the engine, since a newer pick may have come meanwhile.
    if ((jsTid && jsTid !== trackId) || core._cutPending || window.LumoraAudioAccess?.lastAuth.abort) return;
    const runs = core._nativeTime > SOME_S;
    const dt = nowT - before.prevT;
    // With another work before, 42.00 then and 42.03 now is stale (0.03 < 0.05); 0.60 now isn't.
    const stale = prevId && prevId !== trackId && runs && Math.abs(core._nativeTime - before.prevT) < SOME_S;
    const plugTid = heard?.trackId ?? '';
    const mismatch = plugTid && jsTid && plugTid !== jsTid && (playing || runs);
    if (!stale && !mismatch) return;
    probe('player-start.work', {
      reason: mismatch ? 'tid-mis' : 'time-stale',
      prevT: before.prevT,
      nowT,
      dt,
      plugTid,
      plugT: heard?.currentTime ?? -1,
      jsTid,
      cutP: 0,
      playing: playing ? 1 : 0,
      trackId,
      key: `${trackId}:time-stale`,
    });
  }
}
