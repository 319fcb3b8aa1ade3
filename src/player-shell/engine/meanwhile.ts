import { clamp } from '../../kernel/clamp';
import type { EngineState } from '../../kernel/native-bridge';
import { readJson, writeJson } from '../../kernel/storage/storage';
import { ENDING_S, idOf, type WorkTrack } from '../../kernel/work';
import { lengthOf } from '../core/left-at';
import { OVER_MS } from '../core/transport';
import type { PhoneEngine } from './phone-engine';

/** A work that repeats may have been silent for a while, unseen: more than that is not believed. */
const UNSEEN_S = 1800;
/** Of a work whose length nobody knows. */
const SOME_LENGTH_S = 60;
/** Lengths are told in whole seconds. */
const ROUNDED_S = 1;
/** A place worth less is given up when nobody can tell whether the work was heard out. */
const WORTH_KEEPING_S = 180;

/** Where the engine was a moment ago, for a page that starts while it sounds on. */
const LOOKED_KEY = 'lumora_engine_looked_v1';
const KEPT_EVERY_MS = 5000;

interface Looked {
  id: string;
  seconds: number;
  /** By the phone's clock. */
  at: number;
}

/** Goes on while the phone sleeps, as the page's own clock doesn't, and is never put back with the phone's. */
function createClock(): () => number {
  let at = 0;
  let date = Date.now();
  let page = performance.now();
  return () => {
    const [nextDate, nextPage] = [Date.now(), performance.now()];
    at += Math.max(nextDate - date, nextPage - page);
    [date, page] = [nextDate, nextPage];
    return at;
  };
}

/**
 * What has the engine played since the page last looked, and is the listening over? The page may hear of
 * it at once, late, all in one moment or never. So this goes by the clock, by where the engine was and is,
 * and by the lengths of the works between; the history and the time listened take its answer.
 */
export class Meanwhile {
  private readonly now = createClock();
  /** Where the engine was at the last look. */
  private id = '';
  private seconds = 0;
  private sounded = false;
  private lookedAt = this.now();
  private keptAt = 0;
  /** When it was last heard, as far as that can be told. */
  private heardAt = this.lookedAt;

  constructor(private readonly engine: PhoneEngine) {}

  /** Goes on where the page before this one has left off. */
  begin(): void {
    const looked = readJson<Looked | null>(LOOKED_KEY, null);
    if (!looked) return;
    const { id, seconds, at } = looked;
    Object.assign(this, { id, seconds, sounded: true });
    this.lookedAt = this.heardAt = this.now() - Math.max(0, Date.now() - at);
  }

  /** The engine tells where it is. */
  look({
    trackId,
    currentTime,
    isPlaying,
  }: Pick<EngineState, 'trackId' | 'currentTime' | 'isPlaying'>): void {
    const now = this.now();
    const gone = (now - this.lookedAt) / 1000;
    const isOther = trackId !== this.id;
    // The page has sent it there a moment ago, perhaps to the middle of the work.
    if (isOther) this.seconds = Math.max(0, currentTime - ROUNDED_S);
    const moved = currentTime - this.seconds;
    let heard = clamp(moved, 0, gone);
    const isLonger = this.sounded && isPlaying && gone - moved > ROUNDED_S;
    if (isLonger && gone - moved >= this.round()) heard = Math.min(gone, UNSEEN_S);
    if (isPlaying) this.heardAt = now;
    else if (heard) this.heardAt = this.lookedAt + heard * 1000;
    Object.assign(this, { id: trackId, seconds: currentTime, sounded: isPlaying, lookedAt: now });
    if (isPlaying && (isOther || now - this.keptAt >= KEPT_EVERY_MS)) {
      this.keptAt = now;
      writeJson(LOOKED_KEY, { id: trackId, seconds: currentTime, at: Date.now() } satisfies Looked);
    }
    if (heard) this.engine.core.emit('listened', heard);
  }

  /** The current work has sounded to its end. */
  private heardOut(until: number): void {
    const { core } = this.engine;
    const length = this.length();
    this.hear(this.rest(), until);
    this.seconds = length;
    const { _nativePlaying } = core;
    // It has sounded until then, though the sleep timer may have silenced it since.
    Object.assign(core, { _nativeTime: length, _nativeDuration: length, _nativePlaying: true });
    core.emit('timeupdate', length, length);
    core._nativePlaying &&= _nativePlaying;
  }

  /** The engine has gone on by itself, from one row of the queue to that second of another. */
  wentOn(from: number, to: number, at: number): void {
    const { core } = this.engine;
    const { queue } = core;
    const now = this.now();
    const left = () => (now - this.lookedAt) / 1000 + ROUNDED_S;
    const before = (row: number) => (row + queue.length - 1) % queue.length;
    const isBack = to < from && core.getLoopMode() !== 'list';
    const between: WorkTrack[] = [];
    for (let row = before(to); !isBack && from in queue && row !== from; row = before(row)) {
      if (!queue[row]!._isOutOfReach) between.push(queue[row]!);
    }
    if (isBack || !this.isHeardOut(between, at)) this.hear(this.rest(), now);
    else {
      this.heardOut(now);
      core.emit('ended');
    }
    const works = [queue[to]!];
    let seconds = 0;
    // Whoever has pressed a key on the lock screen has left some out: the time is too short for them.
    for (const work of between) {
      const length = lengthInList(work);
      if (seconds + length > left() + ROUNDED_S * works.length) break;
      seconds += length;
      works.unshift(work);
    }
    this.hear(seconds, now);
    Object.assign(this, { id: idOf(queue[to]), seconds: 0, sounded: true });
    void window.LumoraUserWorks?.recordPlay(...works);
  }

  /**
   * Whether the current work has sounded to its end, and then the others up to where the engine is now. Who has
   * paused in the dark, or left a work by a key, has taken more time than that, or less: a long one keeps its place.
   */
  private isHeardOut(others: WorkTrack[], at: number): boolean {
    const unexplained = (this.now() - this.lookedAt) / 1000 - this.rest();
    if (this.seconds < WORTH_KEEPING_S) return unexplained >= -ROUNDED_S;
    const silent = others.reduce((time, work) => time - lengthInList(work), unexplained - at);
    return silent > -ENDING_S && silent < ENDING_S + ROUNDED_S * others.length;
  }

  /** The engine rests at the end of the current work. Told late, or twice, that leads on only once. */
  ended(): void {
    const { core } = this.engine;
    if (core._nativeEndedHandled) return;
    core._nativeEndedHandled = true;
    this.heardOut(this.now());
    core._nativePlaying = false;
    core.emit('playstate', false);
    core.emit('ended');
    this.leadOn();
  }

  /** Nothing follows an end that the sleep timer has meant, or one that lies far back. */
  leadOn(): void {
    const { core } = this.engine;
    if (this.isOver()) core._wantPlaying = false;
    else core._onTrackEnded();
  }

  isOver(): boolean {
    return this.engine.core.pausedBy === 'timer' || this.now() - this.heardAt > OVER_MS;
  }

  /** So much has sounded since the last look, as far as there was time for it. */
  private hear(seconds: number, until: number): void {
    const heard = clamp(seconds, 0, Math.max(0, until - this.lookedAt) / 1000);
    if (heard <= 0) return;
    this.lookedAt = this.heardAt = this.lookedAt + heard * 1000;
    this.engine.core.emit('listened', heard);
  }

  private length(): number {
    const { _nativeDuration, track } = this.engine.core;
    return _nativeDuration || (track ? lengthOf(track) : 0);
  }

  /** So much of the current work was unheard at the last look. */
  private rest(): number {
    return this.length() - this.seconds;
  }

  /** How long it takes the engine at least to come to the same place again. */
  private round(): number {
    const { core } = this.engine;
    const mode = core.getLoopMode();
    const works: (WorkTrack | null)[] = mode === 'single' ? [core.track] : core.queue;
    const lengths = works.map(work => lengthInList(work) - ROUNDED_S);
    const seconds = lengths.reduce((sum, length) => sum + length, 0);
    return mode === 'single' || mode === 'list' ? seconds : Infinity;
  }
}

const lengthInList = (work: WorkTrack | null) => (work && lengthOf(work)) || SOME_LENGTH_S;
