/**
 * While the user looks at the home page, random listening gets its first works, after the mini player
 * has got its own.
 */
import { accountId, isMember, watchAccount } from '../kernel/account';
import { onReturn } from '../kernel/on-return';
import { onAccountChange, onPageEvent } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { messageOf } from '../kernel/request/message-of';
import { createSharedRuns } from '../kernel/request/shared-runs';
import { withinOrNull } from '../kernel/request/within';
import { watchScroll } from '../kernel/watch-scroll';
import { idOf } from '../kernel/work';
import { currentCore } from '../player-shell/core/current-core';
import { createFirstWork } from '../player-shell/mini/first-work';
import { itemsToShow } from './page-open';
import { ownsPlayer, slots } from './play-slots';
import { askPool, fetchPool, poolUrl, statusOf, without } from './pool';
import { chosenSet, hydrateTags } from './tag-list';

interface HomeWarm {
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

const PACK = 10;
const TAGS_MS = 400;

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
function createWarmUp(merging: Promise<void> | null, scrollRests: () => Promise<void>): HomeWarm {
  const sameAccount = watchAccount();
  const mini = createFirstWork(scrollRests);
  let started = false;
  let pulling: Promise<boolean> | null = null;

  function mergeTags(): Promise<void> {
    merging ??= hydrateTags();
    return merging;
  }

  /** A finger that waits gets what it hasn't heard, and nothing is put on the mini player for it. */
  async function pull(isAwaited: boolean): Promise<boolean> {
    const miniId = idOf(currentCore()?.track);
    const url = isAwaited ? poolUrl(PACK) : poolUrl(mini.isDone() ? PACK : PACK + 1, { exclude: miniId });
    try {
      const { items } = await askPool(url, 'home');
      if (!sameAccount() || ownsPlayer()) return false;
      const forBar = mini.isDone() || isAwaited ? undefined : items.shift();
      const pack = without(items, [miniId]).slice(0, PACK);
      if (!pack.length) {
        probe('home.warm', { reason: 'same', which: 'pool', status: 0, err: miniId, key: 'warm' });
        probe('home.warm', { reason: 'same', which: 'pool', key: 'warm-pull' });
      }
      slots().seed(pack);
      if (forBar) void mini.show(forBar).then(readyFirst);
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
    await mini.showLastHeard();
    await mergeTags();
    if (sameAccount() && !ownsPlayer()) await pullOnce(false);
  }

  return { bar: mini.showLastHeard, go: () => void go(), pending: () => pullOnce(true) };
}

/** Another phone may have chosen other tags meanwhile, and what lies ready was drawn for the old ones. */
async function followTags(): Promise<void> {
  const before = chosenSet();
  await hydrateTags();
  if (chosenSet() === before) return;
  window.LmrRandomPick?.paint();
  const reply = ownsPlayer() ? null : await fetchPool(poolUrl(PACK), 'random-return');
  if (reply && !ownsPlayer()) slots().seed(reply.items);
}

export function installHomeWarm(): void {
  const scrollRests = watchScroll();
  const begin = (merging: Promise<void> | null = null) => {
    window.LmrHomeWarm = createWarmUp(merging, scrollRests);
    window.LmrRandomRoomDoor!.register('rand.warm', window.LmrHomeWarm);
  };
  begin();
  // Whoever has just signed in may tap 随机 at once.
  onAccountChange(({ to }) => begin(to ? hydrateTags() : null));
  const sharedRuns = createSharedRuns<void>();
  onReturn(() => isMember() && void sharedRuns(String(accountId()), followTags));
  // Its own last work waits for the user on every tab.
  onPageEvent('lumora-login-success', () => void window.LmrHomeWarm!.bar());
}
