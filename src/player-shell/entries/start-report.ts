/*
 * Judges how a tapped work's start went and writes one probe record of it, or none when a failed
 * start has a cut pending. The load mark and the arm state count only if they belong to this work.
 * From them and the player's state it follows whether the start was slow, reused an armed engine
 * or missed its seek. A successful start with none of these leaves the short record; the others
 * add details of engine, signing and server.
 */
import { probe } from '../../kernel/probe';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../core/player-core';
import type { AuthBag, ServerTimes } from '../core/player-types';

const SLOW_MS = 500;

interface StartTimes {
  /** From the submitted queue to the outcome. */
  totalMs: number;
  /** From the tap to the submitted queue. */
  clickMs: number;
}

/** Records how long a tapped work took to start, and what the time went into. */
export function reportStart(player: PlayerCore, track: WorkTrack, ok: boolean, times: StartTimes): void {
  if (!ok && player._cutPending) return;
  const id = idOf(track);
  const { _lastLoadMark: load, _armSyncMeta: armed, _usingNative: native } = player;
  // A mark from another work's load is dropped. Its times then read -1, so that they can't be
  // taken for a real 0.
  const mark = load?.trackId === id ? load.mark : null;
  const bag = mark?.authBag;
  const armMeta = armed?.trackId === id ? armed : null;
  const reused = armMeta !== null && player._nativeReady;
  const missed = native && player._lastSeekHit === 0;
  const slow = times.totalMs >= SLOW_MS;

  const short = {
    ...times,
    seekHit: player._lastSeekHit === 0 ? 0 : 1,
    trackId: id,
    playing: player.getState().playing ? 1 : 0,
    authMs: mark?.auth ?? -1,
    prepMs: mark?.prep ?? -1,
    firstByteMs: mark ? 0 : -1,
    ...authTimes(bag),
    authRetry: mark?.authRetry ?? 0,
    native: native ? 1 : 0,
    key: `${id || 'na'}:work`,
  };
  if (ok && !slow && !missed && !reused) {
    probe('player-start.work', { reason: 'fast', ...short });
    return;
  }
  const last = window.LumoraAudioAccess?.lastAuth;
  // The first cause that holds names the record: a successful reused start of 700 ms is logged as
  // reuse, not as slow.
  probe('player-start.work', {
    reason: !ok ? 'work-fail' : reused ? 'reuse' : slow ? 'slow' : 'seek-miss',
    ...short,
    playMs: 0,
    armMeta: armMeta ? 1 : 0,
    armAgeMs: armMeta ? Date.now() - armMeta.at : -1,
    hadReady: player._nativeReady && player._nativeTrackId === id ? 1 : 0,
    cutN: player._cutPending,
    loadTok: load?.token ?? -1,
    engineReuse: reused ? 1 : 0,
    urlSame: armMeta?.urlSame ?? -1,
    durValid: armMeta?.durValid ?? -1,
    authOfflineTimedOut: bag?.offlineTimedOut ?? 0,
    nativeWaitMs: mark?.nativeWait ?? 0,
    ...serverTimes([last?.srv, bag?.srv].find(srv => srv && String(srv.id) === id)),
    delivery: bag?.delivery || last?.delivery || '',
    force: 0,
  });
}

function authTimes(bag: AuthBag | undefined) {
  // Without a measurement the times are -1, even if the bag carries numbers.
  const time = (value: number | undefined) => (bag?.measured ? (value ?? -1) : -1);
  return {
    laneMs: time(bag?.laneMs),
    sessMs: time(bag?.sessMs),
    fetchMs: time(bag?.fetchMs),
    http: time(bag?.http),
    authJoined: bag?.joined ?? 0,
    authOfflineMs: time(bag?.offlineMs),
    authStartDelayMs: time(bag?.startDelayMs),
  };
}

function serverTimes(srv: ServerTimes | null | undefined) {
  // Missing and non-finite times become -1, the others are rounded: 12.6 is logged as 13.
  const time = (value: number | undefined) => (Number.isFinite(value) ? Math.round(value!) : -1);
  return {
    srvBootMs: time(srv?.boot),
    srvUserMs: time(srv?.user),
    srvTrackMs: time(srv?.track),
    srvPermMs: time(srv?.perm),
    srvSignMs: time(srv?.sign),
    srvRestMs: time(srv?.rest),
    srvTotalMs: time(srv?.total),
  };
}
