import { probe } from '../../kernel/probe';
import { sameWork, type WorkTrack } from '../../kernel/work';
import { randomOwnsPlayer } from './current-core';
import type { PlayerCore } from './player-core';

declare global {
  interface Window {
    /** The list that playback goes on with, and of what kind it is. */
    __lmrUserQueueTab?: string;
    __lmrUserQueueItems?: WorkTrack[];
  }
}

/** Answers beside a slot of the queue. */
const STOP = -1;
export const REPLAY = -2;

/** Why playback goes on: a random track skipped early, any other skip, or its end. */
export type SkipKind = 'early' | 'soft' | 'ended';

/** Works in the order in which they play, and the current one's place among them. */
type Ahead = Pick<PlayerCore, 'queue' | 'index'>;

/** The user has chosen this list: it goes round, and "next" follows it in every loop mode. */
export function chooseList(tab: string, items: WorkTrack[]): void {
  window.__lmrUserQueueTab = tab;
  window.__lmrUserQueueItems = items;
}

function isRandom(): boolean {
  return Boolean(window.LmrRandomPage?.isRandomLive()) || randomOwnsPlayer();
}

/** Without a press, playback stays with the current track in the other modes. */
export function goesOn(core: PlayerCore): boolean {
  const mode = core.getLoopMode();
  return mode === 'keep' || mode === 'list';
}

function chosenList(): WorkTrack[] {
  return window.__lmrUserQueueTab ? (window.__lmrUserQueueItems ?? []) : [];
}

// A tab is chosen before its rows have come.
function isOwn(list: WorkTrack[]): boolean {
  return window.__lmrUserQueueTab === 'myread' && list.every(row => row.take_id);
}

/** What playback goes on in: the queue, or the list that was chosen since and takes its place then. */
export function queueAhead(core: PlayerCore): Ahead {
  const list = chosenList();
  if (list.length < 2 || isRandom()) return core;
  if (sameWork(core.queue[core.index], core.track)) {
    if (goesOn(core) && core.index + 1 < core.queue.length) return core;
    if (isOwn(list) === core._queueFromMyRead && isStretchOf(core.queue, list)) return core;
  }
  return { queue: list, index: placeIn(list, core) };
}

/** Which slot of the queue ahead follows the current track. */
export function nextIndex(core: PlayerCore): number {
  const { queue, index } = queueAhead(core);
  const following = index + 1 < queue.length ? index + 1 : null;
  const wrapped = queue.length > 1 ? 0 : REPLAY;
  if (isRandom()) return following ?? (window.LmrRandomPage?.isRandomLive() ? STOP : wrapped);
  const chosen = chosenList().length;
  if (chosen > 1) return following ?? 0;
  const isQueued = sameWork(queue[index], core.track);
  if (goesOn(core) && following !== null && (isQueued || !chosen)) return following;
  if (chosen) return REPLAY;
  const mode = core.getLoopMode();
  if (mode === 'once') return STOP;
  if (mode === 'single') return REPLAY;
  const tab = window.__lmrUserQueueTab ?? '';
  probe('queue.next', { reason: 'empty', mode, tab, n: 0, key: 'next' });
  return wrapped;
}

/** The same for who goes on now: random listening fetches other works when it needs them. */
export async function indexToGoTo(core: PlayerCore, kind: SkipKind): Promise<number> {
  const random = window.LmrRandomPage;
  return random?.isRandomLive() ? random.randomNextIndex(core, kind) : nextIndex(core);
}

/** Playback goes on: what was ahead is the queue from now on. */
export function enterQueueAhead(core: PlayerCore): void {
  const ahead = queueAhead(core);
  if (ahead === core) return;
  core.stateSource(isOwn(ahead.queue) ? 'myRead' : 'work');
  core.submitQueue(ahead.queue, ahead.index, 'play');
}

/** Who has heard a single work beside the list comes back to where they were. */
function placeIn(list: WorkTrack[], { queue, track, leftInList }: PlayerCore): number {
  const place = queue.length > 1 ? undefined : rowOf(list, leftInList);
  return Math.max(0, list.indexOf((place ?? rowOf(list, track))!));
}

/** A list of recordings may hold several of one work. */
function rowOf(list: WorkTrack[], track: WorkTrack | null): WorkTrack | undefined {
  const rows = list.filter(row => sameWork(row, track));
  return rows.find(({ take_id }) => Number(take_id) === Number(track?.take_id)) ?? rows[0];
}

/** Of a long list the playlist sheet knows only the works around the current one. */
function isStretchOf(queue: WorkTrack[], list: WorkTrack[]): boolean {
  const from = queue.findIndex(row => sameWork(row, list[0]));
  return from >= 0 && list.every((row, i) => sameWork(row, queue[from + i]));
}
