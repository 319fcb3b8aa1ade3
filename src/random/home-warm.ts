/** The mini player of a page that has just opened holds the work heard last, silent, where it was left. */

import { watchAccount } from '../kernel/account';
import { onPageEvent } from '../kernel/page-events';
import { pause } from '../kernel/pause';
import type { ServerAnswer } from '../kernel/request';
import { sameWork, type WorkTrack } from '../kernel/work';
import { WORTH_SEEKING_S } from '../native-player/lyrics/lyric-retry';
import { currentCore } from '../player-shell/core/current-core';
import type { PlayerCore } from '../player-shell/core/player-core';

export interface HomeWarm {
  /** Once in the page's life, whichever tab it began with. */
  go(): void;
  /** Never rejects. */
  bar(): Promise<void>;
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

async function lastHeard(): Promise<WorkTrack | undefined> {
  const url = window.LmrNativeConfig!.absApi(HISTORY);
  const start = window.LmrPageDirectFetch!.startAbort<History>(url);
  const { items } = await window.LmrFetchLane!.run(url, 1, start, 'home').fresh;
  return items?.[0];
}

/** A work in the player brings requests of its own, and the browser has few connections to share. */
async function homeRests(): Promise<void> {
  while (window.LmrPageDirectFetch!.liveN()) await pause(REST_MS);
}

async function leftAt(track: WorkTrack): Promise<number> {
  const seconds = (await window.LumoraSync?.loadProgress(track.id)) ?? 0;
  return seconds > WORTH_SEEKING_S ? seconds : 0;
}

/** The work shows before the cloud has answered, and goes where another phone has left it until it is touched. */
function followCloud(core: PlayerCore, track: WorkTrack, shownAt: number): void {
  const sameAccount = watchAccount();
  let at = shownAt;
  let isTouched = false;
  core.on('playstate', playing => {
    isTouched ||= playing;
  });
  core.on('seek', seconds => {
    isTouched ||= Math.abs(seconds - at) > 1;
  });
  const follow = async () => {
    const left = await leftAt(track);
    if (isTouched || core.wantsPlaying() || !sameWork(core.track, track) || !sameAccount()) return;
    // The audio element takes no position before it knows its length.
    if (left === at || (!core._usingNative && !core.audio.duration)) return;
    at = left;
    core.seek(left);
  };
  onPageEvent('lmr-positions-pulled', () => void follow());
  core.audio.addEventListener('loadedmetadata', () => void follow(), { once: true });
  void follow();
}

async function showBar(track: WorkTrack): Promise<void> {
  const core = currentCore();
  const from = await leftAt(track);
  // The phone's engine may still sound from before, and a quick finger has chosen already.
  await core?.tryAdoptNativeSession();
  if (!core || core.track) return;
  const activateTok = core._homeActivateTok;
  core.submitQueue([track], 0, 'play');
  await core.playAt(0, { autoplay: false, from });
  followCloud(core, track, from);
  // A queue of one work would play it for ever.
  void window.LmrQueueActivate?.fromHomePlay(track, core, { activateTok });
  void window.LmrHomeIdleAhead?.pump(core);
}

export function installHomeWarm(): void {
  let started = false;
  let done = false;
  const isMember = () => window.LumoraNativeApp?.currentUser().logged_in === true;

  async function bar(): Promise<void> {
    if (done || !isMember()) return;
    const sameAccount = watchAccount();
    // Without an answer the next look at the home page asks again.
    const track = await lastHeard().catch(() => undefined);
    if (!track || done || !sameAccount()) return;
    done = true;
    await homeRests();
    if (sameAccount()) await showBar(track);
  }

  window.LmrHomeWarm = {
    bar,
    go() {
      if (started || !isMember()) return;
      started = true;
      void bar();
    },
  };
}
