/** An early skip counts against the work, and against its author. */

import { flag, probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { withinOrNull } from '../kernel/request/within';
import { numberOf, textOf } from '../kernel/text/ragged';
import { idOf, type WorkTrack } from '../kernel/work';
import type { SkipKind } from '../player-shell/core/next-track';
import type { PlayerCore } from '../player-shell/core/player-core';
import type { AheadKind } from '../player-shell/engine/look-ahead';
import { ownsPlayer, slots } from './play-slots';
import { fetchPool, poolTrouble, poolUrl, unheard, without } from './pool';
import { heardAuthors, heardWorks } from './recent-lists';
import { fill } from './refill';
import { accept, isRandomLive, tell, visit } from './visit';

/**
 * Returned in place of a queue index. It is negative, so `>= 0` tells a real index from it.
 */
export const STOP = -1;
/**
 * Either limit is enough: 60 s of a 300 s work is early by its share of 0.2, and 40 s of a 60 s
 * work is early by its seconds. 50 s of 100 s is not early.
 */
const EARLY = { seconds: 45, share: 0.3 };
const BATCH = 3;
/** With a work waiting in the queue, a finger waits no longer for a better one. */
const PATIENCE_MS = 1500;
const SLOW_MS = 500;

/**
 * Each early skip that goes to the pool or not begins a new turn here, and an older one still
 * waiting then ends with `STOP`.
 */
const skips = createLatest();
/** The work whose skip waits for the pool. */
let waitsOn: WorkTrack | null = null;

const queuedNext = ({ queue, index }: PlayerCore) => (index + 1 < queue.length ? index + 1 : STOP);

/**
 * Without a usable duration the share is -1, and the seconds alone decide.
 */
function playProbe(core: PlayerCore) {
  const { currentTime: playedSec, duration: dur } = core.getState();
  const playedPct = dur > 0 ? playedSec / dur : -1;
  const early = flag(playedSec < EARLY.seconds || (playedPct >= 0 && playedPct < EARLY.share));
  return { playedSec, playedPct, dur, early };
}

/** Tells, after a wait, whether the same work still plays in the same visit. */
function watchPlace(core: PlayerCore): () => boolean {
  const generation = slots().generation();
  const id = idOf(core.track);
  return () => ownsPlayer() && generation === slots().generation() && id === idOf(core.track);
}

export function rememberCurrent({ track }: PlayerCore): void {
  heardWorks.remember(track?.id);
  heardAuthors.remember(track?.zid);
}

/**
 * True when `fill` says so; outside live random listening nothing is filled and the answer is
 * false.
 */
export async function afterAdvance(core: PlayerCore): Promise<boolean> {
  if (!isRandomLive()) {
    if (visit.live) accept('random.queue', { reason: 'skip-class', persist: true, key: 'random-refill' });
    return false;
  }
  return fill(core);
}

/** At its end the queue is topped up, or stops: it never goes round. */
export async function endedStay(core: PlayerCore): Promise<number> {
  // While the queue still holds a work, that one is next and nothing is fetched.
  if (queuedNext(core) >= 0) return queuedNext(core);
  const isThere = watchPlace(core);
  const mixN = flag(await afterAdvance(core));
  // During the wait the user may have moved on, and an index worked out for the old place must not
  // be played.
  if (!isThere()) return STOP;
  if (queuedNext(core) < 0) {
    const qN = core.queue.length;
    accept('random.queue', { reason: 'wrap-block', persist: true, mixN, qN, key: 'random-wrap' });
    tell(poolTrouble());
  }
  return queuedNext(core);
}

/**
 * Gives the index to play next, or `STOP` if a newer skip or another work took over during a wait.
 * A queued work by another author is taken at once; otherwise the pool is asked, and without new
 * works from it `endedStay` decides.
 */
export async function earlySkip(core: PlayerCore): Promise<number> {
  const { track, queue } = core;
  const isNewest = skips.begin();
  const queued = queue[queuedNext(core)];
  // A queued work without an author counts as another author's, so it is taken without asking the
  // pool.
  const isOtherAuthor = queued?.zid === undefined || textOf(queued.zid) !== textOf(track?.zid);
  // A second tap wants any other work, and now.
  if (queued && (isOtherAuthor || waitsOn === track)) return queuedNext(core);

  const isThere = watchPlace(core);
  const isWanted = () => isNewest() && isThere();
  const [skipZid, skipCid] = [track?.zid, track?.cid].map(id => String(numberOf(id))) as [string, string];
  // The skipped author travels separately as `skip_zid`, so the list leaves it out.
  const recent = heardAuthors.read().filter(zid => zid !== skipZid);
  // Empty values and "0" are not sent: with no recent authors, `recent_zids` is missing from the
  // address altogether.
  const wishes = Object.entries({
    skip_mode: 'early',
    skip_zid: skipZid,
    skip_cid: skipCid,
    recent_zids: recent.join(','),
    current: idOf(track),
  }).filter(([, value]) => value && value !== '0');
  const skipped = { ...playProbe(core), early: 1, skipZid, skipCid };
  accept('random.skip', { via: 'overlay', reason: 'ok', ...skipped, nextZid: '', key: 'random-skip' });

  const asking = fetchPool(poolUrl(BATCH, Object.fromEntries(wishes)), 'random-early');
  // Set before the wait, so that a second tap on the same work finds it above and takes the queued
  // one.
  waitsOn = track;
  // With a work queued, null comes after 1500 ms at the latest and `endedStay` then returns that
  // work. With nothing queued there is nothing to fall back on, so no limit is set here.
  const reply = await (queued ? withinOrNull(PATIENCE_MS, asking) : asking);
  // A later skip may have put its own work here meanwhile, and that must stay.
  if (waitsOn === track) waitsOn = null;
  if (!isWanted()) return STOP;
  if (!reply) return endedStay(core);

  const items = without(unheard(reply.items), [idOf(track)]);
  const nextZid = textOf(items[0]?.zid);
  // The list is full even without the skipped author. This is only told and logged; the works that
  // came are still played.
  if (recent.length >= heardAuthors.most) {
    tell('最近十人里没有别的作者了，先播这一首');
    const facts = { ...skipped, nextZid, persist: true };
    accept('random.skip', { reason: 'authors-exhausted', ...facts, key: 'random-skip-az' });
  }
  const batch = { ...reply.facts, mixN: items.length, key: 'random-early' };
  if (!items[0]) {
    tell(reply.empty || '这一批没有换人作品');
    accept('random.queue', { reason: 'empty', persist: true, ...batch });
    return endedStay(core);
  }
  // Remembered before it plays, so the next early skip already names this author as recent.
  heardAuthors.remember(nextZid);
  accept('random.queue', { reason: 'ok', ...batch });
  // The current work goes to index 0 with the new ones behind it, so what was queued before is
  // dropped and the first new work is next.
  core.submitQueue([core.queue[core.index]!, ...items], 0, 'random');
  // A failure to attach is swallowed: the skip goes on without it. The wait is why `isWanted` is
  // asked once more below.
  if (core._usingNative) await window.LmrAheadBuffer?.attachOne(core, items[0]).catch(() => false);
  return isWanted() ? queuedNext(core) : STOP;
}

const skip = {
  nextKind: (core: PlayerCore): 'early' | 'soft' =>
    isRandomLive() && playProbe(core).early ? 'early' : 'soft',
  noteSkip(core: PlayerCore, _accept: unknown, kind: SkipKind): void {
    if (!isRandomLive()) return;
    const ids = { skipZid: textOf(core.track?.zid), skipCid: textOf(core.track?.cid), nextZid: '' };
    // The order matters: `early` after the spread replaces the probe's own finding with the kind
    // of skip that was really made.
    const facts = { ...playProbe(core), early: flag(kind === 'early'), ...ids };
    accept('random.skip', { via: 'click', reason: 'ok', ...facts, key: 'random-skip-click' });
  },
  prefetchKind(): AheadKind {
    const depth = window.LmrAheadBuffer!.DEPTH;
    return isRandomLive() ? { live: true, depth, kind: 'soft' } : { live: false, depth };
  },
};

const skipLoad = {
  /** From the tap on "next" until its work was under way. */
  noteLoadMs(_core: PlayerCore, loadMs: number, ok: boolean): void {
    // A work that loaded in 320 ms leaves no entry, one that took 800 ms is logged as slow, and a
    // failure is logged however quick it was.
    if (!isRandomLive() || (ok && loadMs < SLOW_MS)) return;
    const reason = ok ? 'slow' : 'fail';
    probe('random.skip', { reason, persist: true, loadMs, aheadHit: 0, key: 'random-skip-load' });
  },
};

declare global {
  interface Window {
    LmrRandomSkip?: typeof skip;
    LmrRandomSkipLoad?: typeof skipLoad;
  }
}

export function installEarlySkip(): void {
  window.LmrRandomSkip = skip;
  window.LmrRandomSkipLoad = skipLoad;
  window.LmrRandomRoomDoor!.register('rand.skip', skip);
}
