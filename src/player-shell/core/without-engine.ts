import type { WorkTrack } from '../../kernel/work';
import type { NativeEngine } from './engine-seam';
import type { PlayerCore } from './player-core';
import { idOf } from './player-utils';
import { wantSound } from './transport';

/** Stands in for the phone's engine on a page that has only its audio element. */
export function withoutEngine(core: PlayerCore): NativeEngine {
  const no = async () => false;
  const nothing = () => {};

  /** The work before falls silent and the new one shows at once; then it is loaded like any other. */
  async function openCut(
    track: WorkTrack,
    options: Parameters<NativeEngine['openCut']>[1],
  ): Promise<boolean> {
    core.audio.pause();
    window.LmrStateWrite?.loadWantId(core, idOf(track));
    core._queueGen++;
    core.track = track;
    if (options.autoplay === false) core._wantPlaying = false;
    else wantSound(core);
    core.emit('timeupdate', 0, core.audio.duration || 0);
    return core.load(track, { ...options, _cutDone: true });
  }

  /** The next works get their addresses, so that they need only one request to sound. */
  async function signAhead(): Promise<void> {
    const { queue, index } = core;
    for (const step of [1, 2]) {
      const at = (index + step) % queue.length;
      if (at !== index) await window.LumoraAudioAccess?.prefetchTrackUrl(queue[at] ?? null);
    }
  }

  return {
    plug: () => null,
    canUse: () => false,
    waitForPlug: no,
    load: no,
    reloadFresh: no,
    resume: no,
    leave: nothing,
    openCut,
    startPoll: nothing,
    stopPoll: nothing,
    soundingTrack: () => core.track,
    watchStart: () => nothing,
    armNext: nothing,
    elementLoaded: () => void signAhead(),
    keepAlive: nothing,
    pageHidden: nothing,
    catchUp: async () => {},
    adoptSession: no,
    syncChrome: nothing,
    pcm: () => null,
  };
}
