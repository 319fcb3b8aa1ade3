import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { idOf, type WorkTrack } from '../../kernel/work';
import { expirySeconds, isOfflinePlayUrl, writtenExpiry } from '../core/address/play-address';
import { lengthOf } from '../core/left-at';
import { nextIndex, queueAhead } from '../core/next-track';
import { onceSounding } from '../core/once-sounding';
import type { PlayerCore } from '../core/player-core';
import { writeQueueSnapshot } from '../core/queue-snapshot';
import { setAddress } from './engine-session';
import type { PhoneEngine } from './phone-engine';

/** How far ahead a fill may ask to reach. One fill covers the current work and the one after it. */
const DEPTH = 10;
const AFTER_START_MS = 400;
const CHECK_SPACING_MS = 5000;
/** For how long the engine can play while the page sleeps, unless the sleep timer says how long it is to. */
const ALONE_S = 1800;
/**
 * So many works are readied at once; the others one by one, for as long as the page still runs. The engine is
 * handed so many at a time.
 */
const AT_ONCE = 5;
/** Of a work whose length nobody knows. */
const SHORT_S = 10;
const TIMER_JITTER_S = 3;
/** Without sound, a work counts as near its end in this stretch before it. */
const NEAR_END_S = { from: 18, to: 0.4, shortest: 12 };

/** Why and how far it looks ahead. */
export interface AheadKind {
  live: boolean;
  depth: number;
  kind?: string;
}

/** The same, as the records tell it. */
interface Reach {
  depth: number;
  live: 0 | 1;
  kind: string;
}

/** Readies the works that come next: in the phone's engine, or only their addresses for the audio element. */
interface AheadBuffer {
  DEPTH: number;
  kindOf(core: PlayerCore): AheadKind;
  fillNative(core: PlayerCore): Promise<number>;
  fillWeb(core: PlayerCore): Promise<number>;
  /** Puts one work into the engine. False: it didn't get there. */
  attachOne(core: PlayerCore, track: WorkTrack | null): Promise<boolean>;
  /** Other works follow the current one now. */
  rearm(): void;
  /** Gives up the signing requests that still wait. */
  releaseLane(): void;
}

declare module '../core/player-core' {
  interface PlayerCore {
    /** The look-ahead was done for the current work. Cleared when the queue is filled anew. */
    _prefetchTried?: boolean;
    _webAheadTried?: boolean;
  }
}

/** Random listening goes on in every loop mode, and never round. */
const isRandom = () => Boolean(window.LmrRandomPage?.isRandomLive());

export class LookAhead {
  private timer = 0;
  private checkedAt = 0;
  private readonly handings = createLatest();

  constructor(private readonly engine: PhoneEngine) {}

  /** The work sounds: its follower is armed at once, the rest when the bridge is free again. */
  afterStart(): void {
    const { core } = this.engine;
    const sounding = () => core._usingNative && core._nativePlaying;
    clearTimeout(this.timer);
    // The timers of a page out of sight stand still, and nobody is about to tap there.
    if (document.hidden) {
      this.restart();
      this.handOver();
      return;
    }
    this.timer = window.setTimeout(() => {
      if (!sounding()) return;
      this.armFollowing();
      this.timer = window.setTimeout(() => sounding() && this.restart(), AFTER_START_MS);
    });
  }

  private armFollowing(): void {
    const { core, arm } = this.engine;
    const following = core.queue[core.index + 1];
    if (!following || !idOf(following) || core.playbackSource !== 'work') return;
    void arm.start(following, { press: 1 });
    window.LmrLyricRetry?.warm(following);
  }

  /** The phone may put a hidden page to sleep at any time: the engine gets what it needs to go on alone. */
  handOver(): void {
    if (document.hidden) this.beforeSleep().catch(error => console.error('Not ready for a sleep', error));
  }

  /** The timer tells of every second: only another end changes what may be left with the engine. */
  followTimer(): void {
    let endsAt = 0;
    window.LmrSleepTimer?.active?.onChange(({ active, remainingSec }) => {
      const now = active ? performance.now() / 1000 + remainingSec : 0;
      if (Math.abs(now - endsAt) < TIMER_JITTER_S) return;
      endsAt = now;
      if (this.engine.core._usingNative) writeQueueSnapshot(this.engine.core);
    });
  }

  private async beforeSleep(): Promise<void> {
    const { core } = this.engine;
    if (!core._usingNative || !core._nativePlaying) return;
    // One that repeats has to end with the sleep timer.
    if (!this.isWanted()) return writeQueueSnapshot(core);
    const isNewest = this.handings.begin();
    const { queue, index } = queueAhead(core);
    const rows = [...queue.slice(index + 1), ...(isRandom() ? [] : queue.slice(0, index))];
    const own = rows.filter(row => !row.square_share_id);
    const timer = window.LmrSleepTimer?.active;
    const alone = timer?.isActive() ? timer.remainingSec() : ALONE_S;
    let ahead = core._nativeDuration - core._nativeTime;
    let canGoOn = false;
    let hasNews = false;
    for (let at = 0; at < own.length; ) {
      const next = own.slice(at, at + (at ? 1 : AT_ONCE));
      at += next.length;
      ahead += next.reduce((sum, row) => sum + (lengthOf(row) || SHORT_S), 0);
      const before = next.map(row => [row.playback_url, row._isOutOfReach]);
      const urls = await Promise.all(next.map(row => this.addressUntil(row, ahead)));
      if (!isNewest() || !document.hidden) return;
      // Where nothing can be had, the engine is to stop: a list that goes round would repeat the one work.
      canGoOn ||= urls.some(Boolean);
      next.forEach((row, n) => {
        row._isOutOfReach = canGoOn && !urls[n];
      });
      hasNews ||= next.some(
        (row, n) => row.playback_url !== before[n]![0] || row._isOutOfReach !== before[n]![1],
      );
      // Addresses that live shorter than that end the reach of the engine.
      const endsHere = !canGoOn || (urls.at(-1) !== '' && endsBefore(next.at(-1)!, ahead));
      const isLast = endsHere || ahead >= alone || at === own.length;
      // Handing over takes long with thousands of works.
      if (at === next.length || (hasNews && (isLast || at % AT_ONCE === 0))) {
        writeQueueSnapshot(core);
        hasNews = false;
      }
      if (isLast) return;
    }
  }

  /** An address that still works when the work's turn comes. What was signed long ago is signed anew. */
  private async addressUntil(row: WorkTrack, seconds: number): Promise<string> {
    const { arm, items } = this.engine;
    const isLate = endsBefore(row, seconds);
    const signed = isLate ? { ...row } : row;
    if (isLate) {
      arm.forget(row);
      items.forget(row);
      setAddress(signed, {});
    }
    const url = await arm.addressOf(signed, 1);
    if (isOfflinePlayUrl(url)) setAddress(row, { playback_url: url });
    else if (url && isLate) setAddress(row, signed);
    return url;
  }

  restart(): void {
    const { core } = this.engine;
    core._prefetchTried = false;
    core._webAheadTried = false;
    const filling = core._usingNative ? this.fillNative() : onceSounding().then(() => this.fillWeb());
    filling.catch(error => console.error('Nothing was readied ahead', error));
  }

  /** The poll's turn: fills while the work sounds or nears its end. */
  step(): void {
    const { core } = this.engine;
    if (core._prefetchTried || !this.isWanted()) return;
    const { _nativeDuration: duration, _nativeTime: time } = core;
    const left = duration - time;
    const nearEnd = duration > NEAR_END_S.shortest && left >= NEAR_END_S.to && left <= NEAR_END_S.from;
    if (!core._nativePlaying && !nearEnd) return;
    this.fillNative().catch(error => console.error('Nothing was readied ahead', error));
  }

  private isWanted(): boolean {
    const { core } = this.engine;
    const mode = isRandom() ? 'list' : core.getLoopMode();
    return core.playbackSource !== 'myRead' && mode !== 'once' && mode !== 'single';
  }

  async fillNative(): Promise<number> {
    const { core } = this.engine;
    // Until the engine is on the current work there is nothing to put another behind.
    const ready = core._usingNative && core._nativeTrackId === idOf(core.track);
    if (!ready || core._prefetchTried || !this.isWanted()) return 0;
    const { depth, live, kind = '' } = kindOf(core);
    if (depth < 1) return 0;
    const told: Reach = { depth: Math.min(2, depth), live: live ? 1 : 0, kind };
    if (!core.queue[core.index]) {
      probe('native-play.ahead', { reason: 'want-miss', aheadN: 0, ...told, key: 'ahead-want' });
      return 0;
    }
    core._prefetchTried = true;
    const track = this.following(depth);
    const added = track ? await this.attach(track, told) : false;
    const aheadN = added ? 2 : 1;
    probe('native-play.ahead', { reason: 'ok', aheadN, ...told, key: 'ahead-fill' });
    return aheadN;
  }

  private following(depth: number): WorkTrack | null {
    const { core } = this.engine;
    const { queue, index } = queueAhead(core);
    const next = nextIndex(core);
    const goesRound = depth > 1 && !isRandom() ? (index + 1) % queue.length : index;
    const at = next >= 0 ? next : goesRound;
    return at === index ? null : (queue[at] ?? null);
  }

  async attach(track: WorkTrack | null, why: Reach = { depth: DEPTH, live: 0, kind: '' }): Promise<boolean> {
    const { core, arm, items } = this.engine;
    const id = idOf(track);
    if (!track || core.playbackSource === 'myRead') return false;
    if (id === idOf(core.track)) return true;
    const isNew = !items.gotLately(id);
    const added = await arm.start(track);
    if (added) writeQueueSnapshot(core);
    if (added && isNew) void this.checkAdded(id, why);
    return added;
  }

  /** Looks now and then whether the engine really has what it was given. Nothing waits for that. */
  private async checkAdded(wantId: string, { depth, live, kind }: Reach): Promise<void> {
    if (Date.now() - this.checkedAt < CHECK_SPACING_MS) return;
    this.checkedAt = Date.now();
    const state = await this.engine.state();
    const nextId = String(state?.nextId ?? '');
    const engHas = nextId === wantId || state?.trackId === wantId ? 1 : 0;
    probe('native-play.prefetch', {
      reason: engHas ? 'added' : 'eng-lag',
      hasUrl: 1,
      engHas,
      itemN: Number(state?.itemN ?? -1),
      nextId,
      standbyTid: '',
      idle: live ? 0 : 1,
      depth,
      live,
      kind,
      wantId,
      key: engHas ? 'pf-ok' : 'pf-lag',
    });
  }

  /** The audio element has no playlist: the next two works are signed, so that their loads needn't ask. */
  async fillWeb(): Promise<number> {
    const { core } = this.engine;
    const { queue, index } = core;
    if (core._usingNative || core.playbackSource === 'myRead' || core._webAheadTried) return 0;
    if (queue.length < 2) return 0;
    core._webAheadTried = true;
    const ahead = new Set([1, 2].map(step => (index + step) % queue.length));
    ahead.delete(index);
    let aheadN = 0;
    for (const at of ahead) {
      if (await window.LumoraAudioAccess?.prefetchTrackUrl(queue[at] ?? null)) aheadN++;
    }
    const reason = aheadN ? 'ok' : 'sign-fail';
    probe('native-play.ahead', { reason, aheadN, depth: 2, live: 0, key: 'ahead-web' });
    return aheadN;
  }
}

function endsBefore({ playback_url = '', _audioExpiresAt }: WorkTrack, seconds: number): boolean {
  const expiry = expirySeconds(_audioExpiresAt) || writtenExpiry(playback_url);
  return expiry > 0 && expiry < Date.now() / 1000 + seconds;
}

/** A press on "next" says that once the one after it is enough. Asking uses that up. */
function kindOf(core: PlayerCore): AheadKind {
  return (
    window.LmrNextLane?.laneForNext(core, true) ??
    window.LmrRandomSkip?.prefetchKind() ?? { live: false, depth: DEPTH, kind: 'soft' }
  );
}

/** What random listening, which fills the queue by itself, uses of the look-ahead. */
export function installAheadBuffer(engine: () => PhoneEngine | null): void {
  const buffer: AheadBuffer = {
    DEPTH,
    kindOf,
    fillNative: async () => engine()?.ahead.fillNative() ?? 0,
    fillWeb: async () => engine()?.ahead.fillWeb() ?? 0,
    attachOne: async (_core, track) => engine()?.ahead.attach(track) ?? false,
    rearm() {
      const phone = engine();
      if (!phone) return;
      phone.core._refillDid = 1;
      phone.ahead.restart();
      phone.ahead.handOver();
    },
    releaseLane: () => window.LmrFetchLane?.release('prefetch'),
  };
  window.LmrAheadBuffer = buffer;
  window.LmrRandomRoomDoor!.register('rand.ahead', buffer);
}

declare global {
  interface Window {
    LmrAheadBuffer?: AheadBuffer;
  }
}
