/** The mini player of a page that has just opened holds the work heard last, silent, where it was left. */
import { pause } from '../kernel/pause';
import type { ServerAnswer } from '../kernel/request';
import type { WorkTrack } from '../kernel/work';
import { WORTH_SEEKING_S } from '../native-player/lyrics/lyric-retry';
import { currentCore } from '../player-shell/core/current-core';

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

async function showBar(track: WorkTrack): Promise<void> {
  const core = currentCore();
  const left = (await window.LumoraSync?.loadProgress(track.id)) ?? 0;
  // The phone's engine may still sound from before, and a quick finger has chosen already.
  await core?.tryAdoptNativeSession();
  if (!core || core.track) return;
  const activateTok = core._homeActivateTok;
  core.submitQueue([track], 0, 'play');
  await core.playAt(0, { autoplay: false, from: left > WORTH_SEEKING_S ? left : 0 });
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
    // Without an answer the next look at the home page asks again.
    const track = await lastHeard().catch(() => undefined);
    if (!track || done) return;
    done = true;
    await homeRests();
    await showBar(track);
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
