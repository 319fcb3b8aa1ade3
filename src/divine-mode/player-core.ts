import type { PlayerCore } from '../player-shell/core/player-core';

export function playerCore(): PlayerCore | undefined {
  try {
    return window.LmrShellDoor?.part<{ getCore(): PlayerCore }>('shell.playerCore')?.getCore();
  } catch {
    // The page hasn't made it yet.
    return undefined;
  }
}
