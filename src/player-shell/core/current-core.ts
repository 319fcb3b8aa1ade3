import type { PlayerCore } from './player-core';
import type { QueueOwner } from './player-types';

/** The page's player, or null before there is one. For every list, since it asks the facade. */
export function currentCore(): PlayerCore | null {
  try {
    return window.LmrPlayerCore?.getCore() ?? null;
  } catch {
    return null;
  }
}

/** Whose queue the player holds. */
export const queueOwner = (): QueueOwner => window.LmrPlaySlots?.owner() ?? 'play';

/** Random listening has borrowed the player; the user's own queue waits. */
export const randomOwnsPlayer = () => queueOwner() === 'random';
