import type { PlayerCore } from '../core/player-core';

/** The page's player, or null before there is one. */
export function playerCore(): PlayerCore | null {
  try {
    return window.LmrPlayerCore?.getCore() ?? null;
  } catch {
    return null;
  }
}
