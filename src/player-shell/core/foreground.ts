import { onReturn } from '../../kernel/on-return';
import type { PlayerCore } from './player-core';

const SPACING_MS = 400;

export function bindPage(core: PlayerCore): void {
  const back = () => onForeground(core);
  window.addEventListener('pagehide', () => core.engine.pageHidden());
  window.addEventListener('pageshow', back);
  onReturn(back);
}

/** Several signals tell of one return. Afterwards it plays or rests as the user wanted. */
async function onForeground(core: PlayerCore): Promise<void> {
  if (Date.now() - core._fgHaltAt < SPACING_MS) return;
  core._fgHaltAt = Date.now();
  await core.engine.catchUp();
  if (core._wantPlaying) core.resumeIfWanted();
  else if (core.getState().playing) void core.pause();
  if (core._usingNative) core._startNativePoll();
}
