/** The random queue has no end of its own: it is topped up while it plays. */
import { idOf, type WorkTrack } from '../kernel/work';
import type { PlayerCore } from '../player-shell/core/player-core';
import { ownsPlayer, slots } from './play-slots';
import { fetchPool, poolUrl, unheard, without } from './pool';

const FEW_LEFT = 5;
const MOST = 100;
const BATCH = 10;
/** How far "previous" still reaches after a full queue has shed its oldest works. */
const KEPT_BEHIND = 50;

/** The works that follow are others now. */
export function rearm(): void {
  if (ownsPlayer()) window.LmrAheadBuffer?.rearm();
}

/** How many of the works that were heard may stay in front of the current one. */
const keptBehind = ({ queue, index }: PlayerCore) =>
  queue.length < MOST ? index : Math.min(index, KEPT_BEHIND);

const room = (core: PlayerCore) => MOST - (core.queue.length - core.index + keptBehind(core));

/** Nothing follows the current work any longer. The answer is what would have. */
export function dropAhead(core: PlayerCore): WorkTrack[] {
  const { queue, index } = core;
  const dropped = queue.slice(index + 1);
  core.submitQueue(queue.slice(0, index + 1), index, 'random');
  rearm();
  return dropped;
}

export function append(core: PlayerCore, items: WorkTrack[]): boolean {
  const { queue, index } = core;
  const ahead = queue.slice(index);
  const fresh = without(unheard(items), ahead.map(idOf)).slice(0, room(core));
  if (!fresh.length) return false;
  // The phone's engine knows a work by its id, so one that comes again leaves its old place.
  const behind = without(queue.slice(index - keptBehind(core), index), fresh.map(idOf));
  core.submitQueue([...behind, ...ahead, ...fresh], behind.length, 'random');
  rearm();
  return true;
}

function keepForNextVisit(items: WorkTrack[]): boolean {
  slots().seed(without([...slots().slotRandom().items, ...items], []).slice(0, MOST));
  return true;
}

/** True when works were added. */
export async function fill(core: PlayerCore): Promise<boolean> {
  if (!ownsPlayer() || core.queue.length - core.index - 1 >= FEW_LEFT) return false;
  const reply = await fetchPool(poolUrl(Math.min(BATCH, room(core))), 'slot-refill');
  if (!reply?.items.length) return false;
  return ownsPlayer() ? append(core, reply.items) : keepForNextVisit(reply.items);
}
