/** The phone's recorder, in the shape of the page's own. It is looked up at each call: it may register late. */
import { listedPlugin, type PluginWith } from '../../kernel/native-bridge';
import type { PhoneRecorder } from '../../player-shell/follow-read/recorder';

declare global {
  interface Window {
    LmrNativeFollowRead?: { followReadRecBundle(): PhoneRecorder & { start(): Promise<unknown> } };
  }
}

/**
 * These methods are taken as present once the plugin is found. The others stay optional and are
 * called with `?.`.
 */
type Recorder = PluginWith<'LumoraFollowRead', 'requestMic' | 'begin' | 'pauseStart' | 'pauseStop' | 'save'>;

const found = () => listedPlugin('LumoraFollowRead');

function recorder(): Recorder {
  const plugin = found();
  if (!plugin) throw new Error('no-plugin');
  return plugin as Recorder;
}

/**
 * Calls that need the phone go through recorder() and reject with 'no-plugin' when it is missing.
 * Asking for parts and discarding go through found() instead, so cleaning up without a plugin
 * simply does nothing. The async wrappers turn the throw into a rejection.
 */
export function installFollowReadRecorder(): void {
  window.LmrNativeFollowRead = {
    followReadRecBundle: () => ({
      // A plugin without isAvailable counts as ready, but a missing plugin still rejects.
      start: async () => recorder().isAvailable?.() ?? { ok: true },
      requestMic: async () => recorder().requestMic() as ReturnType<PhoneRecorder['requestMic']>,
      begin: async workId => recorder().begin({ workId }),
      pauseStart: async (cueI, durationMs, gen = 0) => recorder().pauseStart({ cueI, durationMs, gen }),
      pauseStop: async (gen = 0) => recorder().pauseStop({ gen }),
      hasParts: async () => found()?.hasParts?.() ?? { n: 0 },
      discard: async () => found()?.discard?.(),
      save: async take => recorder().save(take),
      async uploadPending(take) {
        // A plugin that can't upload again gives undefined here, which becomes an error so that
        // the caller doesn't take it for a finished upload.
        const uploading = recorder().uploadPending?.(take);
        if (!uploading) throw new Error('no-retry');
        return uploading;
      },
      discardPending: async take => found()?.discardPending?.(take),
    }),
  };
}
