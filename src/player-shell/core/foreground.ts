/*
 * Brings the player back in step when the page returns: the engine catches up first, then sound
 * resumes or falls silent as wanted.
 */
import { onReturn } from '../../kernel/on-return';
import type { PlayerCore } from './player-core';
import { silence } from './transport';

const SPACING_MS = 400;

export function bindPage(core: PlayerCore): void {
  let returnedAt = 0;
  /** Several signals tell of one return. */
  const back = () => {
    // A second signal within 400 ms is dropped; the first one passes, as `returnedAt` starts at 0.
    if (Date.now() - returnedAt < SPACING_MS) return;
    returnedAt = Date.now();
    void onForeground(core);
  };
  window.addEventListener('pagehide', () => core.engine.pageHidden());
  window.addEventListener('pageshow', back);
  onReturn(back);
}

/** Afterwards it plays or rests as the user wanted. */
async function onForeground(core: PlayerCore): Promise<void> {
  await core.engine.catchUp();
  if (core._wantPlaying) core.resumeIfWanted();
  else if (core.getState().playing) void silence(core);
  if (core._usingNative) core._startNativePoll();
}
