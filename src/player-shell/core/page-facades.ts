/** The player for scripts that are not the app's own: those of other pages, and of older ones. */
import { trackArtworkUrl, type WorkId, type WorkTrack } from '../../kernel/work';
import { isNativeEngineFlagOn } from './engine-flag';
import type { PlayerCore } from './player-core';
import type { PlayerFacade } from './player-facade';
import type { PlayerEvents } from './player-types';

/** An older page's callback → the event that it hears. */
const HOOKS = {
  onTrackChange: 'trackchange',
  onTimeUpdate: 'timeupdate',
  onPlayState: 'playstate',
  onError: 'error',
  onEnded: 'ended',
} as const satisfies Record<string, keyof PlayerEvents>;

/**
 * Derived from the table above, so a new entry there is accepted here and subscribed in create
 * without further changes.
 */
type Hooks = { [Hook in keyof typeof HOOKS]?: (...args: unknown[]) => void };

const flags = window as unknown as Record<string, unknown>;

function createQueueManager(core: PlayerCore) {
  // A missing or non-finite start index means slot 0, and a missing list submits an empty queue.
  const setItems = (items?: WorkTrack[] | null, startIndex?: number) =>
    core.submitQueue(items ?? [], Number.isFinite(startIndex) ? startIndex : 0, 'play');
  return {
    setItems,
    playIndex: (index: number) => core.playAt(index),
    async playWorkInList(items: WorkTrack[] | null, workId: WorkId): Promise<boolean> {
      // Ids are compared as text, so 7 finds a row whose id is '7'.
      const index = (items ?? []).findIndex(({ id }) => String(id) === String(workId));
      // An unknown work leaves the present queue untouched.
      if (index < 0) return false;
      // The queue goes in before playAt, because the index counts within the new list.
      setItems(items, index);
      return core.playAt(index);
    },
    getState: () => core.getState(),
  };
}

export function installPageFacades({ getCore, usesNativeEngine, readClock, formatTime }: PlayerFacade): void {
  const ui = {
    // The prefix is added here: get('Foo') reads window.__lmrFoo, and set writes the same global.
    get: (name: string) => flags[`__lmr${name}`],
    set: (name: string, value: unknown) => (flags[`__lmr${name}`] = value),
  };
  Object.assign(window, {
    LmrPlayerApi: { isNativeEngineFlagOn, getCore, trackArtworkUrl, usesNativeEngine, readClock, ui },
    LmrQueueManager: { create: createQueueManager },
    LmrAudioPlayer: {
      formatTime,
      create(audio?: HTMLAudioElement, hooks?: Hooks | null): PlayerCore {
        // The core is looked up at the call, not at installation, so window.LmrPlayerCore must
        // exist by the time a page calls create.
        const core = window.LmrPlayerCore!.getCore(audio);
        for (const [hook, event] of Object.entries(HOOKS)) {
          const listener = hooks?.[hook as keyof Hooks];
          if (listener) core.on(event, listener);
        }
        return core;
      },
    },
  });
}
