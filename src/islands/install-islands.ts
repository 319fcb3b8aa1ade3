import { createIslandHost, type IslandHost, watchBlank } from './island-host';
import { createMessageState } from './message-state';
import { createBubble, createNotices } from './toast-bubble';

declare module './view-runtime' {
  interface ViewRuntime {
    lmrRun?: IslandHost['run'];
    lmrWatchBlank?: typeof watchBlank;
    /** Shows a notice; false when there is nothing to show or no way to show it. */
    lmrNotify?: ReturnType<typeof createNotices>;
    lmrBubble?: typeof createBubble;
    lmrMessage?: ReturnType<typeof createMessageState>;
  }
}

export function installIslands(): void {
  const host = createIslandHost();
  window.LmrIslandHost = host;
  Object.assign(window.View!, {
    lmrRun: host.run,
    lmrWatchBlank: watchBlank,
    lmrNotify: createNotices(),
    lmrBubble: createBubble,
    lmrMessage: createMessageState(),
  });
}
