import { currentCore } from './current-core';
import type { PlayerCore } from './player-core';

/** After that time the rest of the page waits no longer for a work that doesn't begin. */
const PATIENCE_MS = 2000;

/** An element that plays may still be waiting for its first second. */
function isBeginning(core: PlayerCore): boolean {
  if (!core._wantPlaying) return false;
  if (core._usingNative) return !core.getState().playing;
  return core.audio.paused || core.audio.readyState < HTMLMediaElement.HAVE_FUTURE_DATA;
}

/**
 * Settles when the wanted work sounds, or won't: for what decorates it. The browser sends few
 * requests at a time, and the one for the sound must not queue behind them.
 */
export async function onceSounding(): Promise<void> {
  // The player tells of a work just before it begins to load it.
  await new Promise(resolve => setTimeout(resolve));
  const core = currentCore();
  if (!core || !isBeginning(core)) return;
  await new Promise<void>(resolve => {
    const timer = setTimeout(end, PATIENCE_MS);
    function end(): void {
      clearTimeout(timer);
      core!.off('playstate', look);
      core!.off('error', end);
      core!.audio.removeEventListener('playing', look);
      resolve();
    }
    const look = () => {
      if (!isBeginning(core)) end();
    };
    core.on('playstate', look);
    core.on('error', end);
    core.audio.addEventListener('playing', look);
  });
}
