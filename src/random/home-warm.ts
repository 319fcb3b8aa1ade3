/**
 * While the user looks at the home page: the mini player gets the work heard last, silent, where it was left,
 * and random listening gets its first works.
 */
import { isMember, watchAccount } from '../kernel/account';
import { onAccountChange, onPageEvent } from '../kernel/page-events';
import { pause } from '../kernel/pause';
import { probe } from '../kernel/probe';
import { messageOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { withinOrNull } from '../kernel/request/within';
import { idOf, sameWork, WORTH_SEEKING_S, type WorkTrack } from '../kernel/work';
import { isAbort } from '../lanes/fetch-abort';
import { currentCore } from '../player-shell/core/current-core';
import type { PlayerCore } from '../player-shell/core/player-core';
import { itemsToShow } from './page-open';
import { ownsPlayer, slots } from './play-slots';
import { askPool, poolUrl, statusOf, without } from './pool';
import { hydrateTags } from './tag-list';

export interface HomeWarm {
  /** Once for an account, whichever tab the page began with; again after a failure. */
  go(): void;
  /** Never rejects. */
  bar(): Promise<void>;
  /** Waits for the random works that are under way, or asks for some. True: the pool has answered with none. */
  pending(): Promise<boolean>;
}

declare global {
  interface Window {
    LmrHomeWarm?: HomeWarm;
  }
}

interface History extends ServerAnswer {
  items?: WorkTrack[];
}

const HISTORY = 'api/library/history.php';
const REST_MS = 200;
const PACK = 10;
const TAGS_MS = 400;

/** Without an answer, as the phone remembers it. */
async function lastHeard(): Promise<WorkTrack | undefined> {
  const url = window.LmrNativeConfig!.absApi(HISTORY);
  const start = window.LmrPageDirectFetch!.startAbort<History>(url);
  try {
    const { items } = await window.LmrFetchLane!.run(url, 1, start, 'home').fresh;
    if (items) return items[0];
  } catch (error) {
    // The user has left the home page; the next look at it asks again.
    if (isAbort(error)) return undefined;
  }
  return window.LumoraUserWorks?.lastPlayed();
}

/** A work in the player brings requests of its own, and the browser has few connections to share. */
async function homeRests(): Promise<void> {
  while (window.LmrPageDirectFetch!.liveN()) await pause(REST_MS);
}

async function leftAt(track: WorkTrack): Promise<number> {
  const seconds = (await window.LumoraSync?.loadProgress(track.id)) ?? 0;
  return seconds > WORTH_SEEKING_S ? seconds : 0;
}

/**
 * The work shows before the cloud has answered. Until it is touched it goes where another phone has
 * left it, and it leaves with its account.
 */
function followCloud(core: PlayerCore, track: WorkTrack, shownAt: number, loading: Promise<unknown>): void {
  const sameAccount = watchAccount();
  let at = shownAt;
  let isTouched = false;
  core.on('playstate', playing => {
    isTouched ||= playing;
  });
  core.on('seek', seconds => {
    isTouched ||= Math.abs(seconds - at) > 1;
  });
  const isWaiting = () => !isTouched && !core.wantsPlaying() && sameWork(core.track, track);
  onAccountChange(() => void (isWaiting() && core.load(null)), { once: true });
  const follow = async () => {
    await loading;
    const left = await leftAt(track);
    if (!isWaiting() || !sameAccount()) return;
    if (core.missedStart && left !== core.missedStart.from) {
      at = left;
      return void core.load(track, { autoplay: false, force: true, from: left });
    }
    // The audio element takes no position before it knows its length.
    if (left === at || (!core._usingNative && !core.audio.duration)) return;
    at = left;
    core.seek(left);
  };
  onPageEvent('lmr-positions-pulled', () => void follow());
  core.audio.addEventListener('loadedmetadata', () => void follow(), { once: true });
  void follow();
}

/** The work that a tap on 随机 begins with has its address, its colour and its place in the second player. */
function readyFirst(): void {
  const [first] = itemsToShow();
  if (!first) return;
  const colours = window.LmrCoverColorExtractor;
  colours?.ingestPoolFog({ items: [first] });
  if (!('fog_hex' in first)) colours?.prefetchUrl(first.player_cover_url || first.cover_url || '');
  void window.LumoraAudioAccess?.prefetchTrackUrl(first);
  if (currentCore()?._usingNative) void window.LmrAudioStandby!.warm(first);
}

/** For one account, whose tags may be under way already. */
function createWarmUp(merging: Promise<void> | null): HomeWarm {
  const sameAccount = watchAccount();
  let started = false;
  let barDone = false;
  let pulling: Promise<boolean> | null = null;

  function mergeTags(): Promise<void> {
    merging ??= hydrateTags();
    return merging;
  }

  async function showBar(track: WorkTrack): Promise<void> {
    if (barDone || ownsPlayer() || !sameAccount()) return;
    barDone = true;
    await homeRests();
    const core = currentCore();
    const from = await leftAt(track);
    // The phone's engine may still sound from before, and a quick finger has chosen already.
    await core?.tryAdoptNativeSession();
    // Random listening only borrows the player: the next look at the home page tries again.
    if (ownsPlayer()) barDone = false;
    if (!core || core.track || !sameAccount()) return;
    const activateTok = core._homeActivateTok;
    core.submitQueue([track], 0, 'play');
    const loading = core.playAt(0, { autoplay: false, from });
    followCloud(core, track, from, loading);
    await loading;
    if (!sameAccount()) return;
    // A queue of one work would play it for ever.
    void window.LmrQueueActivate?.fromHomePlay(track, core, { activateTok });
    void window.LmrHomeIdleAhead?.pump(core);
  }

  async function bar(): Promise<void> {
    if (barDone || !isMember()) return;
    const track = await lastHeard();
    if (track) await showBar(track);
  }

  /** A finger that waits gets what it hasn't heard, and nothing is put on the mini player for it. */
  async function pull(isAwaited: boolean): Promise<boolean> {
    const miniId = idOf(currentCore()?.track);
    const url = isAwaited ? poolUrl(PACK) : poolUrl(barDone ? PACK : PACK + 1, { exclude: miniId });
    try {
      const { items } = await askPool(url, 'home');
      if (!sameAccount() || ownsPlayer()) return false;
      const forBar = barDone || isAwaited ? undefined : items.shift();
      const pack = without(items, [miniId]).slice(0, PACK);
      if (!pack.length) {
        probe('home.warm', { reason: 'same', which: 'pool', status: 0, err: miniId, key: 'warm' });
        probe('home.warm', { reason: 'same', which: 'pool', key: 'warm-pull' });
      }
      slots().seed(pack);
      if (forBar) void showBar(forBar).then(readyFirst);
      else readyFirst();
      return !pack.length;
    } catch (error) {
      started = false;
      merging = null;
      const facts = { which: 'pool', status: statusOf(error), err: messageOf(error).slice(0, 40) };
      probe('home.warm', { reason: 'http', ...facts, key: 'warm' });
      return false;
    }
  }

  function pullOnce(isAwaited: boolean): Promise<boolean> {
    // A finger waits, but not for a slow server's tags.
    pulling ??= withinOrNull(TAGS_MS, mergeTags())
      .then(() => pull(isAwaited))
      .finally(() => {
        pulling = null;
      });
    return pulling;
  }

  async function go(): Promise<void> {
    if (started || !isMember()) return;
    started = true;
    await bar();
    await mergeTags();
    if (sameAccount() && !ownsPlayer()) await pullOnce(false);
  }

  return { bar, go: () => void go(), pending: () => pullOnce(true) };
}

export function installHomeWarm(): void {
  const begin = (merging: Promise<void> | null = null) => {
    window.LmrHomeWarm = createWarmUp(merging);
    window.LmrRandomRoomDoor!.register('rand.warm', window.LmrHomeWarm);
  };
  begin();
  // Whoever has just signed in may tap 随机 at once.
  onAccountChange(({ to }) => begin(to ? hydrateTags() : null));
}
