/*
 * Gathers diagnostic reports about playback and hands them to probe; none of it changes what
 * plays. One covers starts that failed, one recordings that sound, and one lyrics that don't
 * follow the clock. The first two report on every call that qualifies, while the lyric watch
 * remembers its last finding so that repeated pulses stay quiet.
 */
import { probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from './player-core';
import type { LoadMark } from './player-types';

/** Tells how far a start came that ended in silence. */
export function noteFailedStart(track: WorkTrack, mark: LoadMark): void {
  // Figures measured for this start take precedence; otherwise the last authorisation's stand in
  // for http and abort, and laneMs and sessMs become -1 to tell "not measured" from 0.
  const bag = mark.authBag?.measured ? mark.authBag : null;
  const last = window.LumoraAudioAccess?.lastAuth;
  const http = (bag ?? last)?.http ?? 0;
  const abort = (bag ?? last)?.abort ? 1 : 0;
  // With http 403, no abort and no recorded phase this gives 'http'; with neither a status nor an
  // abort it is 'no-http', whatever phase was recorded.
  const phase = abort || http ? last?.phase || (abort ? 'abort' : 'http') : 'no-http';
  probe('player-start.load', {
    reason: abort ? 'auth-timeout' : 'load-fail',
    authMs: mark.auth,
    prepMs: mark.prep,
    waitMs: 0,
    playMs: mark.play,
    totalMs: Date.now() - mark.t0,
    http,
    code: last?.code ?? '',
    phase,
    authPhase: phase,
    abort,
    native: mark.native,
    laneMs: bag ? (bag.laneMs ?? 0) : -1,
    sessMs: bag ? (bag.sessMs ?? 0) : -1,
    trackId: idOf(track),
    key: `${idOf(track) || 'na'}:load`,
  });
}

/** Tells when a recording sounds, above all one that nobody asked for. */
export function noteRecordingPlayed(core: PlayerCore, track: WorkTrack, url: string): void {
  // The address is checked as well as the kind: a recording's address under another kind is
  // reported as 'stale-fr'.
  const recording = /follow-read/i.test(url);
  const kind = core._playUrlKind;
  if (kind !== 'myRead' && !recording) return;
  const take = track.take_id ?? track.follow_take_id ?? core._myReadTakeId;
  probe('follow-read.play', {
    reason: kind === 'myRead' ? 'myRead' : 'stale-fr',
    gen: 0,
    wantSrc: core.playbackSource,
    src: kind,
    urlKind: recording ? 'follow-read' : url.includes('get_audio') ? 'get_audio' : 'other',
    takeId: wholeNumber(take),
    fr: recording ? 1 : 0,
    native: core._usingNative ? 1 : 0,
    key: `${idOf(track)}:${kind}:${Date.now()}`,
  });
}

const STUCK_FROM_S = 3;

/** Watches that the lyrics follow the clock. */
interface LyricClock {
  pulse(hasSrt: unknown, cues: number, index: number, time: number): void;
}

declare global {
  interface Window {
    LmrLyricClock?: LyricClock;
  }
}

export function installLyricClock(): void {
  let lastKey = '';
  window.LmrLyricClock = {
    pulse(hasSrt, cues, index, time) {
      if (!hasSrt) return;
      // A time that is no number becomes -1, which is below the threshold and so never counts as
      // stuck.
      const t = Number.isFinite(Number(time)) ? Number(time) : -1;
      const stuck = cues > 1 && t >= STUCK_FROM_S && index < 0;
      // Goes on only for lyrics without cues, or for several cues with none active from 3 s on.
      if (cues && !stuck) return;
      const reason = cues ? 'stick-miss' : 'cues-empty';
      // The same reason with the same cue count is told once in a row; a healthy pulse in between
      // doesn't reset it.
      if (lastKey === reason + cues) return;
      lastKey = reason + cues;
      probe('lyric.clock', {
        reason,
        nCue: cues,
        timed: 1,
        idx: index,
        t,
        randomSkip: 0,
        showing: 1,
        activeCue: index,
        persist: 1,
      });
    },
  };
}
