/** The mini player's first work: the one heard last, silent, where it was left. */
import { isMember, watchAccount } from '../../kernel/account';
import { pause } from '../../kernel/pause';
import type { ServerAnswer } from '../../kernel/request/request';
import type { WorkTrack } from '../../kernel/work';
import { isAbort } from '../../lanes/fetch-abort';
import { currentCore, randomOwnsPlayer } from '../core/current-core';
import { leftAt } from '../core/left-at';

interface FirstWork {
  /** A work is on its way there, or was found there. */
  isDone(): boolean;
  /** The work heard last. Never rejects. */
  showLastHeard(): Promise<void>;
  show(track: WorkTrack): Promise<void>;
}

interface History extends ServerAnswer {
  items?: WorkTrack[];
}

const HISTORY = 'api/library/history.php';
const REST_MS = 200;

/** Without an answer, or before the server has heard of it, as the phone remembers it. */
async function lastHeard(): Promise<WorkTrack | undefined> {
  const own = window.LumoraUserWorks?.lastPlayed();
  if (own?.pending) return own;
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

/** For one account. */
export function createFirstWork(scrollRests: () => Promise<void>): FirstWork {
  const sameAccount = watchAccount();
  let isDone = false;

  async function show(track: WorkTrack): Promise<void> {
    if (isDone || randomOwnsPlayer() || !sameAccount()) return;
    isDone = true;
    await homeRests();
    // The work brings much to draw, too.
    await scrollRests();
    const core = currentCore();
    // The phone's engine may still sound from before, and a quick finger has chosen already.
    await core?.tryAdoptNativeSession();
    // Random listening only borrows the player: the next look at the home page tries again.
    if (randomOwnsPlayer()) isDone = false;
    if (!core || core.track || !sameAccount()) return;
    const activateTok = core._homeActivateTok;
    core.submitQueue([track], 0, 'play');
    await core.playAt(0, { autoplay: false, from: leftAt(core, track) });
    if (!sameAccount()) return;
    // A queue of one work would play it for ever.
    void window.LmrQueueActivate?.fromHomePlay(track, core, { activateTok });
    void window.LmrHomeIdleAhead?.pump(core);
  }

  async function showLastHeard(): Promise<void> {
    if (isDone || !isMember()) return;
    const track = await lastHeard();
    if (track) await show(track);
  }

  return { isDone: () => isDone, showLastHeard, show };
}
