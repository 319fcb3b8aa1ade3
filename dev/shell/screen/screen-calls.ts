/*
 * Maps the calls of the bridge onto one `PlayerScreen`. Setters merge their arguments into its
 * model and so repaint it, while getters read the model or build a report from it.
 */
import type { PlayerUiPlugin } from '../../../src/kernel/native-bridge';
import type { PlayerScreen } from './player-screen';
import { chromeReport, lyricsReport } from './reports';

/** The calls of `LumoraPlayerUi` that concern the screen. */
export function screenCalls(screen: PlayerScreen): Partial<PlayerUiPlugin> {
  // Can be held for good, since the screen changes this object in place.
  const { model } = screen;
  return {
    open: track => screen.open(track),
    // Slides out unless told `sheet: false`.
    close: async how => screen.close(how?.sheet ?? true),
    updateTrack: async track => screen.setTrack(track),
    setVisual: async visual => screen.setVisual(visual),
    // A new cover recolours fog that is already on but doesn't switch it on: null stays null, and
    // an empty colour keeps the present one.
    bindCover: async cover =>
      screen.change({ ...cover, fogHex: model.fogHex === null ? null : cover.coverHex || model.fogHex }),
    setQueue: async ({ queueJson, queueIndex }) =>
      screen.change({ queue: JSON.parse(queueJson), queueIndex }),
    // New specs are laid over the known ones, so modes missing from this list keep theirs.
    setModes: async ({ modes }) =>
      screen.change({
        modes,
        specs: { ...model.specs, ...Object.fromEntries(modes.map(({ id, spec }) => [id, spec])) },
      }),
    setLoop: async loop => screen.change({ loop }),
    setSleep: async sleep => screen.change({ sleep }),
    setActionChrome: async actions => screen.change({ actions: { ...model.actions, ...actions } }),
    setSuspended: async ({ on }) => screen.change({ suspended: on }),
    setChromeLayout: async ({ layout }) => screen.change({ layout }),
    setFxChrome: async fx => screen.change({ fx }),
    async toggleEffect() {
      screen.change({ effectOn: !model.effectOn });
      // Already the new value, as `change` has written it.
      return { on: model.effectOn };
    },
    getEffect: async () => ({ on: model.effectOn }),
    toggleAmbient: () => screen.toggleAmbient(),
    getAmbient: async () => ({ on: model.ambientOn }),
    stopAmbient: async () => screen.stopAmbient(),
    toast: async ({ message, duration }) => screen.toast(message, duration),
    getChromeState: async () => screen.report(chromeReport),
    getLyricsState: async () => screen.report(lyricsReport),
    getQueueState: async () => screen.report(({ queue }) => ({ count: queue.length })),
  };
}
