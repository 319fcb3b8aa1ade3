import type { PlayerCore } from '../../player-shell/core/player-core';
import type { PeriodKey } from '../period-table';
import { sameWork, type WorkTrack } from '../work';
import { createBehaviorSender, type EventFields } from './behavior-sender';

/** What the log hears of the player core. */
export type ListenedCore = Pick<PlayerCore, 'on' | 'getState'> & { _lmrBehaviorBound?: boolean };

/** Tells the server how long works are heard, and that the app is open. */
export interface BehaviorLogger {
  attach(core?: ListenedCore | null): void;
  record(eventType: string, fields?: EventFields): void;
}

declare global {
  interface Window {
    LmrBehaviorLogger?: BehaviorLogger;
  }
}

const SLICE = 'behavior.play';
const BEAT = 'behavior.global';
const LONGEST_SLICE_S = 120;
/** The work id under which the open app is counted. */
const APP_PAGE = 1;

/** The running number of the key's period. Two events of one period share it. */
const slot = (key: PeriodKey) => Math.floor(Date.now() / (window.LmrCycleTable!.periodOf(key) || 15_000));

function newSession(): string {
  return `sess_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`;
}

function reportHeartbeat(reason: string, key: PeriodKey): void {
  const table = window.LmrCycleTable!;
  window.LumoraCrashLog?.accept('behavior.heartbeat', {
    reason,
    key,
    period: table.periodOf(key),
    armed: table.armed(key),
    hidden: document.hidden ? 1 : 0,
  });
}

export function createBehaviorLogger(): BehaviorLogger {
  const { record, sendNow } = createBehaviorSender();
  let core: ListenedCore | null = null;
  /** As the core announced it: while it switches, its state still tells the work before. */
  let track: WorkTrack | null = null;
  let session = '';
  let beatSent = '';
  /** What sounds since when. The seconds belong to this work, also after the core moved on. */
  let slice: { since: number; track: WorkTrack | null } | null = null;
  let timing = false;

  const isPlaying = () => core?.getState().playing === true;

  function openSlice(): void {
    slice = { since: Date.now(), track: track ?? core?.getState().track ?? null };
  }

  function commitSlice(): void {
    const heard = slice;
    openSlice();
    if (!heard?.track) return;
    const seconds = Math.min(LONGEST_SLICE_S, Math.round((Date.now() - heard.since) / 1000));
    const workId = Number.parseInt(String(heard.track.id), 10);
    if (seconds <= 0 || !workId) return;
    session ||= newSession();
    record('duration_commit', {
      page_id: workId,
      title: heard.track.title || heard.track.full_title || '',
      duration_seconds: seconds,
      session_id: session,
      extraKey: `${session}:${slot(SLICE)}`,
    });
  }

  function startSlices(): void {
    openSlice();
    const job = () => {
      if (isPlaying()) commitSlice();
    };
    timing = Boolean(window.LmrCycleTable!.every(SLICE, job));
    reportHeartbeat('arm-play', SLICE);
  }

  function stopSlices(heard: boolean): void {
    if (heard) commitSlice();
    openSlice();
    // The table also forgets a job that waits for the page to show.
    window.LmrCycleTable!.stop(SLICE);
    if (timing) reportHeartbeat('stop-play', SLICE);
    timing = false;
  }

  function leave(): void {
    stopSlices(isPlaying());
    sendNow();
  }

  function beat(): void {
    const key = `global:${slot(BEAT)}`;
    if (isPlaying() || document.hidden || key === beatSent) return;
    beatSent = key;
    record('duration_commit', { page_id: APP_PAGE, title: document.title || 'Lumora', extraKey: key });
  }

  function startBeat(): void {
    if (window.LmrCycleTable!.armed(BEAT)) return;
    beat();
    window.LmrCycleTable!.every(BEAT, beat);
    reportHeartbeat('arm-global', BEAT);
  }

  function listen(to: ListenedCore): void {
    to._lmrBehaviorBound = true;
    const startSession = () => {
      session = newSession();
      startSlices();
    };
    to.on('playstate', playing => {
      if (playing) startSession();
      // The core reports a pause after it: what was heard until then still counts.
      else stopSlices(timing);
    });
    to.on('trackchange', announced => {
      track = announced;
      // The core also announces a work anew when more is known of it.
      if (sameWork(announced, slice?.track)) return;
      const playing = isPlaying();
      // The page's own player falls silent for the switch without telling of a pause.
      if (playing || timing) stopSlices(true);
      if (playing) startSession();
    });
    if (isPlaying()) startSlices();
  }

  document.addEventListener('visibilitychange', () => {
    if (document.hidden) leave();
    else if (isPlaying()) startSlices();
  });
  window.addEventListener('pagehide', leave);

  return {
    record,
    attach(given) {
      core = given ?? core;
      if (core && !core._lmrBehaviorBound) listen(core);
      startBeat();
    },
  };
}

export function installBehaviorLog(): void {
  window.LmrBehaviorLogger = createBehaviorLogger();
  window.LumoraCrashLog?.register('appShell.behaviorLogger', window.LmrBehaviorLogger);
}
