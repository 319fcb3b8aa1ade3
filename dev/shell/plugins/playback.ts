/*
 * Passes the playback calls on to the phone's engine, which holds the state; the plugin keeps none
 * itself. Where there is a player screen, its report is added to the engine's.
 */
import type { MakePlugin } from '../context';

export const playback: MakePlugin<'LumoraPlayback'> = ({ phone: { engine }, screen }) => ({
  prepare: async track => engine.prepare(track),
  addNext: async track => engine.addNext(track),
  seekToTrack: async ({ trackId, play }) => {
    // The engine is asked for its track after the attempt, so the answer tells where it really
    // stands, even when `ok` is false.
    const ok = engine.seekToTrack(trackId, play);
    return { ok, trackId: engine.state().trackId };
  },
  play: () => engine.play(),
  pause: async () => engine.pause(),
  seek: async ({ seconds }) => engine.seek(seconds),
  setGain: async ({ gain }) => engine.setGain(gain),
  // The screen's fields win over the engine's of the same name; without a screen the spread adds
  // nothing.
  getState: async () => ({ ...engine.state(), ...screen?.engineReport() }),
  submitQueue: async ({ json }) => engine.setQueue(json),
  setQueueSnapshot: async ({ json }) => engine.setQueue(json),
  setQueueLive: async ({ live }) => engine.setQueueLive(live),
  ackSkip: async () => engine.ackSkip(),
  ackPendingSkip: async () => engine.ackPendingSkip(),
  setChrome: async chrome => engine.setChrome(chrome),
  warmOther: track => engine.warmOther(track),
  takeOther: async ({ trackId }) => engine.takeOther(trackId),
  restoreKept: async how => {
    engine.restoreKept(how?.play);
    return { ok: true, native: 1 };
  },
  start: async () => {},
  stop: async () => {},
  stopEngine: async () => engine.stop(),
});
