/** From the tap on 随机 to sound. The works are at hand before it: the warm-up's, or the rest of the last visit. */
import type { Hub } from '../content/hub-box';
import { watchAccount } from '../kernel/account';
import { flag, probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { messageOf, sentenceOf } from '../kernel/request/message-of';
import { withinOrNull } from '../kernel/request/within';
import { idOf, type WorkTrack } from '../kernel/work';
import { releaseMiniBar } from './page-leave';
import { ownsPlayer, playerCore, slots } from './play-slots';
import { NO_WORKS, poolTrouble, statusOf, unheard, without } from './pool';
import { fill, rearm } from './refill';
import { NOT_READY } from './standby-player';
import { chosenTags } from './tag-list';
import { accept, isElsewhere, markRestore, tell, visit } from './visit';
import { paintFogHex } from './web-page';

export type LmrRandomOpenContext = Pick<
  Hub,
  'player' | 'shell' | 'isAppLoggedIn' | 'openLogin' | 'setTingdanCtx' | 'openFullPlayer' | 'fillTrackLyrics'
>;

const PATIENCE_MS = 800;
const SLOW_MS = 1500;
const FAILED = '随机失败';
const REASON_MS = 4000;

/**
 * Shared by all openings, so that one which is still waiting for works gives up once a later tap
 * has begun another.
 */
const openings = createLatest();

/** What a tap would play now. */
export const itemsToShow = (): WorkTrack[] =>
  without(unheard(slots().slotRandom().items), [idOf(playerCore().track)]);

export async function play(hub: LmrRandomOpenContext): Promise<boolean> {
  if (!hub.isAppLoggedIn()) {
    accept('random.page', { via: 'click', reason: 'unauth', persist: true, key: 'random-unauth' });
    hub.openLogin();
    return false;
  }
  accept('random.page', { via: 'click', reason: 'ok', key: 'random-click' });
  const { player, shell } = hub;
  // The second tap of two.
  if (ownsPlayer() && slots().slotRandom().items === player.queue) return true;
  const t0 = Date.now();
  // consumeResume() uses up the mark that leaving has set, so it is asked once for a tap. With
  // tags chosen it isn't asked at all, and the mark stays.
  const resumes = !chosenTags().length && window.LmrPlayResume!.consumeResume();
  // Read before showPage() sets the mode to 'random', after which getModeId() could no longer name
  // the look to go back to.
  markRestore(shell?.fullView?.getModeId());
  window.__lmrHoldMiniBar = 1;
  try {
    const holdsIt = resumes && player.track && shell?.fullView?.isOpen() && !ownsPlayer();
    // Awaited here so that a rejection reaches the catch below and not the caller.
    return await (holdsIt ? resume(hub) : open(hub, t0));
  } catch (error) {
    // Once the page is live the random queue stays, even if a later step throws. Before that the
    // user's own queue goes back.
    if (ownsPlayer() && !visit.live) slots().resumePlaySlot();
    releaseMiniBar();
    const how = {
      httpStatus: statusOf(error),
      ms: Date.now() - t0,
      homeAbort: flag(window.__lmrHomeRecBusy),
    };
    const facts = { err: messageOf(error), ...how, url: '', persist: true };
    accept('random.page', { reason: 'fetch-fail', ...facts, key: 'random-fetch' });
    tell(sentenceOf(error, FAILED));
    return false;
  }
}

/** The open player still holds the work that the page was left on. */
async function resume(hub: LmrRandomOpenContext): Promise<boolean> {
  const { player } = hub;
  // commit() parks the queue only while random listening isn't the owner yet. If submitQueue()
  // came first, the owner would have changed already and the user's queue would never be parked.
  slots().commit(player);
  player.submitQueue([...player.queue], player.index, 'random');
  window.LmrNativePlayDiag?.resumeCore(player);
  // commit() has paused the player, so it has to be started again, but only if nobody has done so
  // while the page was opening: a toggle would then stop it.
  if ((await showPage(hub)) && !player.wantsPlaying()) player.toggle();
  return true;
}

async function open(hub: LmrRandomOpenContext, t0: number): Promise<boolean> {
  const { player } = hub;
  const isNewest = openings.begin();
  hub.shell?.miniBar.setVisible(false);
  let isWanted = true;
  // False means that works were at hand or the warm-up said it isn't dry, true that it is, null
  // that no answer came in time. Only false leads to the sentence of the last request below.
  let isDry: boolean | null = false;
  if (!itemsToShow().length) {
    // Both watches begin before the wait, since they tell whether the account or the user's wish
    // has changed during it.
    const sameAccount = watchAccount();
    const isLast = player.wishes.watch();
    isDry = await withinOrNull(PATIENCE_MS, window.LmrHomeWarm!.pending());
    if (!isNewest()) return false;
    isWanted = sameAccount() && isLast() && !isElsewhere();
  }
  // Asked again, because the warm-up may have filled the slot during the wait.
  const items = itemsToShow();
  if (!isWanted || !items.length) {
    if (!ownsPlayer()) releaseMiniBar();
    if (!isWanted) return false;
    accept('random.page', {
      reason: 'pool-empty',
      hasTrack: 0,
      source: '',
      persist: true,
      key: 'random-empty',
    });
    tell(isDry === false ? poolTrouble() : NO_WORKS);
    // The key for the tags is on the page that they keep from opening.
    if (isDry && chosenTags().length) window.LmrRandomPick!.open();
    return false;
  }
  window.LmrNativePlayDiag?.snapTid(player);
  slots().commit(player);
  hub.setTingdanCtx(null);
  player.submitQueue(items, 0, 'random');
  return finish(hub, items, t0);
}

/** The sound goes first, but the page doesn't wait for one that is slow. */
async function finish(hub: LmrRandomOpenContext, items: WorkTrack[], t0: number): Promise<boolean> {
  const { player } = hub;
  const tLoad = Date.now();
  let hear = (_why: string) => {};
  // The executor runs at once, so hear is already the promise's resolver when it is registered on
  // the next line, before playAt() can report an error.
  const reason = new Promise<string>(resolve => (hear = resolve));
  player.on('error', hear);
  const playing = player.playAt(0, { force: true });
  // Read in the same turn as playAt(). A different number after the waits means that another start
  // has overtaken this one.
  const request = player._playAtGeneration;
  window.LmrCoverColorExtractor!.ingestPoolFog({ items });
  window.LmrNativePlayDiag?.randomOpen({ accept }, items, null, window.LumoraNativeApp!.isNative());
  const times = { openMs: Date.now() - t0, loadMs: Date.now() - tLoad, paintMs: 0 };
  const showing = showPage(hub).then(() => {
    times.paintMs = Date.now() - tLoad;
    // The slowest of the three decides: 200, 30 and 1600 ms are reported, while exactly 1500 ms
    // isn't.
    if (Math.max(...Object.values(times)) <= SLOW_MS) return;
    const facts = { ...times, coverSrc: 'random', ready: 0, persist: true };
    accept('random.page', { reason: 'slow', ...facts, key: 'random-slow' });
  });
  const failure = { reason: 'play-fail', persist: true, key: 'random-play' };
  // A rejected start becomes an object with the error, so the outcome is true, false or an object,
  // and the page still gets its time to open. A failure of the page itself goes on to the catch in
  // play().
  const [outcome] = await Promise.all([playing.catch((error: unknown) => ({ error })), showing]);
  // What keeps a work silent may take a moment to find out.
  const why = outcome === false ? await withinOrNull(REASON_MS, reason) : null;
  player.off('error', hear);
  // Who has skipped or left meanwhile misses nothing.
  if (request !== player._playAtGeneration || !ownsPlayer()) return false;
  if (typeof outcome === 'object') {
    probe('random.open.main-engine', { reason: 'play-fail', key: 'random-open-main-engine' });
    accept('random.page', { ...failure, err: messageOf(outcome.error) });
    tell(sentenceOf(outcome.error, FAILED));
    return false;
  }
  hub.fillTrackLyrics(items[0]!, 0);
  if (!outcome) {
    accept('random.page', { ...failure, copy: NOT_READY, ready: 0 });
    // Told already, but perhaps under the page that was about to open.
    tell(why ?? NOT_READY);
    return false;
  }
  window.LumoraUserWorks?.recordPlay(items[0]!);
  rearm();
  // Not waited for. Five works leave four after the first, fewer than FEW_LEFT, so ten more are
  // requested; six works leave five and nothing is requested yet.
  void fill(player);
  return true;
}

async function showPage({ player, shell, openFullPlayer }: LmrRandomOpenContext): Promise<boolean> {
  const view = shell?.fullView;
  await new Promise<void>(resolve => player.headStart.after(resolve));
  // On a closed page the phone's own answers no, and shows it all the same when it opens.
  await view?.setMode('random', false, true).catch(() => false);
  // The waits above give the user time to go elsewhere or play something else, so ownership is
  // checked only now. Handing the player back here makes the next check take the way out as well.
  if (ownsPlayer() && isElsewhere()) slots().resumePlaySlot();
  if (!ownsPlayer()) {
    await window.LmrRandomPage!.leave(view);
    return false;
  }
  visit.live = true;
  window.LmrRandomPick!.paint();
  openFullPlayer();
  paintFogHex();
  return true;
}
