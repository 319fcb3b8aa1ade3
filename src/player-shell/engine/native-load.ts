/*
 * Puts a work into the phone's engine and starts it, unless a newer load takes over meanwhile. The
 * run's token is compared with the core's before the loading, after it and after the start, so an
 * overtaken run stops instead of writing over newer state. A work that the engine already holds
 * skips the loading. Polling begins once the work is in place, and a start that comes too late may
 * be silenced again.
 */
import { probe } from '../../kernel/probe';
import { idOf, type WorkTrack } from '../../kernel/work';
import { toNativeEngineUrl } from '../core/address/play-address';
import { otaHoldPlay } from '../core/ota-hold';
import type { LoadRun } from '../core/player-types';
import { writeQueueSnapshot } from '../core/queue-snapshot';
import type { PhoneEngine } from './phone-engine';

/** Brings a track into the phone's engine and starts it. */
export async function loadNative(engine: PhoneEngine, run: LoadRun, address: string): Promise<boolean> {
  const { track, token, mark, from } = run;
  const { core, items, poll } = engine;
  const id = idOf(track);
  const overtaken = () => core._loadToken !== token;
  const plug = engine.plug();
  if (!plug || overtaken()) return false;

  const load = { ...run, url: toNativeEngineUrl(address) };
  const held = items.holds(load);
  // Read before the new id is written below, since noteCarriedPosition needs the work that was
  // there before.
  const before = core._nativeTrackId;
  engine.enter();
  window.LmrStateWrite!.loadWantId(core, id);
  core._nativeEndedHandled = false;
  core._pendingNativeSeek = null;
  core._prefetchTried = false;
  core._bufNoted = 0;
  // A held work may be sounding already: its time and playing flag stay, or the page would report
  // a stop that never happened.
  if (!held) {
    core._nativeReady = false;
    core._nativeTime = 0;
    if (core._nativePlaying) {
      core._nativePlaying = false;
      core.emit('playstate', false);
    }
  }
  core.emit('trackchange', track);
  if (!held && !(await items.take(load))) return false;
  if (overtaken()) return false;
  core._nativeTrackId = id;
  core.dueStart = null;
  if (from) {
    core._nativeTime = from;
    plug.seek?.({ seconds: from }).catch(() => {});
  }
  writeQueueSnapshot(core);
  void noteCarriedPosition(engine, before, track);

  if (otaHoldPlay()) core._wantPlaying = false;
  // Who pressed pause while it loaded wants it silent.
  if (!core._wantPlaying) {
    poll.start();
    return true;
  }
  const asked = Date.now();
  const started = await plug.play?.();
  mark.play = Date.now() - asked;
  if (overtaken()) {
    void dropOvertaken(engine, track, token);
    return false;
  }
  // Only a plain false is a refusal; an engine that answers nothing counts as started.
  if (started === false) return false;
  poll.start();
  poll.watch(track, token);
  return true;
}

async function noteCarriedPosition(engine: PhoneEngine, before: string, track: WorkTrack): Promise<void> {
  const diag = window.LmrNativePlayDiag;
  const state = diag?.cutCarry ? await engine.state() : null;
  if (state) diag?.cutCarry(before, track, state);
}

/** A start that a newer load has overtaken is silenced, unless that silences what is wanted now. */
async function dropOvertaken(engine: PhoneEngine, track: WorkTrack, token: number): Promise<void> {
  const { core } = engine;
  const trackId = idOf(track);
  probe('player-start.load', { reason: 'stale-play', phase: '', trackId, key: `${trackId || 'na'}:stale` });
  const state = await engine.state();
  const id = state?.trackId;
  // After two loads of work 1 the older run finds id 1 in the engine, still wanted, and lets it
  // sound.
  if (!state || core._loadToken === token || (id && trackId && id !== trackId)) return;
  if (!core._wantPlaying || idOf(core.track) !== trackId) engine.silence();
}
