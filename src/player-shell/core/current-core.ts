import type { PlayerCore } from './player-core';

/** The page's player, or null before there is one. For every list, since it asks the facade. */
export function currentCore(): PlayerCore | null {
  try {
    return window.LmrPlayerCore?.getCore() ?? null;
  } catch {
    return null;
  }
}

/** Random listening has borrowed the player; the user's own queue waits. */
export const randomOwnsPlayer = () => window.LmrPlaySlots?.owner() === 'random';
