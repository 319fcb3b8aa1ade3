import { probe } from '../../kernel/probe';
import { idOf, type WorkTrack } from '../../kernel/work';
import { queueOwner } from './current-core';
import { heldBy } from './held-track';
import { leftAt } from './left-at';
import { enterQueueAhead, indexToGoTo, queueAhead, REPLAY, type SkipKind } from './next-track';
import { releaseOtaHoldPlay } from './ota-hold';
import { stateSource } from './play-source';
import type { PlayerCore } from './player-core';
import type { LoadOptions, QueueOwner } from './player-types';
import { writeQueueSnapshot } from './queue-snapshot';
import { goOn } from './transport';

/** A press counts for the play request that follows it within this time. */
const INTENT_MS = 3000;
const ARM_NEXT_MS = 400;
/** Nobody has heard a work and thought again sooner: until then a second tap on it belongs to the first. */
const DOUBLE_TAP_MS = 700;

/** The slot of a work; the given one when it holds it, since a list may hold a work more than once. */
function slotOf(queue: readonly WorkTrack[], id: string, preferred: number): number {
  if (id && idOf(queue[preferred]) === id) return preferred;
  return id ? queue.findIndex(row => idOf(row) === id) : -1;
}

export function setQueue(
  core: PlayerCore,
  items: WorkTrack[] | null,
  index: number | undefined,
  owner: QueueOwner | undefined,
  submit: boolean,
): void {
  const playing = idOf(core.track);
  if (core._nativeQueueLocked && !submit) {
    const slot = slotOf(core.queue, playing, core.index);
    if (slot >= 0) core.index = slot;
    core.emit('queue', core.queue, core.index);
    return;
  }
  if (owner === 'random') stateSource(core, 'work');
  const given = typeof index === 'number' ? index : -1;
  const gate = window.LmrPlaySlots?.gate;
  core.queue = (gate ? gate(items, given, owner) : items) ?? [];
  core.index = given;
  window.LmrCoverColorExtractor?.noteTrack(core);
  core.emit('queue', core.queue, given);
  writeQueueSnapshot(core);
  core._nativeQueueLocked = true;

  // A new queue doesn't change what sounds.
  const slot = slotOf(core.queue, playing, given);
  if (slot >= 0) core.index = slot;
  else if (!core.track) core.track = core.queue[given] ?? null;
  armNextSoon(core);
}

/** Readies the work after the current one, unless something else happens meanwhile. */
function armNextSoon(core: PlayerCore): void {
  const generation = ++core._queueGen;
  clearTimeout(core._pfNextTimer);
  core._pfNextTimer = window.setTimeout(() => {
    core._pfNextTimer = 0;
    const busy = core._queueGen !== generation || core._cutPending || core._wantOpen;
    const following = core.queue[core.index + 1];
    if (!busy && idOf(following) && core.getState().playing) core.engine.armNext(following!);
  }, ARM_NEXT_MS);
}

/**
 * Plays a slot of the queue. The queue may have changed since the finger came down, so a pressed
 * work is found again by its id.
 */
export function playAt(core: PlayerCore, index: number, options: LoadOptions = {}): Promise<boolean> {
  core.headStart.end();
  submitAgain(core, index);
  const started = core.engine.watchStart(index, options);
  const playing = playSlot(core, index, options);
  started();
  return playing.then(isOn => {
    if (isOn) recordPick(core);
    return isOn;
  });
}

function record(core: PlayerCore, track: WorkTrack | null | undefined): void {
  if (idOf(track)) core.headStart.after(() => void window.LumoraUserWorks?.recordPlay(track!));
}

/** What the user picked is in their history once it sounds, however long that takes. */
export function recordPick(core: PlayerCore): void {
  if (!core.picked || core.picked !== core.track) return;
  record(core, core.picked);
  core.picked = null;
  core.pickedAt = performance.now();
}

/** The engine may hold an older queue, and would go on with that. */
function submitAgain(core: PlayerCore, index: number): void {
  if (core.queue.length < 2 || !core.queue[index]) return;
  core.submitQueue(core.queue, index, queueOwner());
  probe('playlist.pick', {
    reason: 'ok',
    qN: core.queue.length,
    trackId: idOf(core.queue[index]),
    key: 'pick-cut',
  });
}

async function playSlot(core: PlayerCore, index: number, options: LoadOptions): Promise<boolean> {
  if (options.autoplay !== false) releaseOtaHoldPlay();
  const generation = ++core._playAtGeneration;
  const standby = window.LmrAudioStandby?.drop();
  const pressed = takeClickIntent(core);
  core.lastPick = pressed?.track ?? null;
  const loadWhenFree = async (track: WorkTrack) => {
    if (standby) await standby;
    if (core._playAtGeneration !== generation) return false;
    // What the user picks goes on where they left it; what follows by itself begins at its start.
    return core.load(track, pressed ? { from: leftAt(core, track), ...options } : options);
  };

  const slot = pressed ? slotOf(core.queue, pressed.id, index) : index;
  if (pressed && slot < 0) return pressed.track ? loadWhenFree(pressed.track) : false;
  const track = core.queue[slot];
  if (!track) return false;

  const isSecondTap =
    !core.picked && idOf(core.track) === idOf(track) && performance.now() - core.pickedAt < DOUBLE_TAP_MS;
  core.index = slot;
  core.track = track;
  const held = core._usingNative && !options.force ? heldBy(core, track) : 'no';
  // The first is in the history already.
  if (!isSecondTap) core.picked = pressed && track;
  if (pressed && held === 'no') core.pickedAt = performance.now();
  if (pressed || track._lmrSlotOwner === 'random') core.headStart.begin(track);
  window.LmrCoverColorExtractor?.noteTrack(core);
  if (held !== 'no' && options.autoplay !== false) core._wantPlaying = true;
  return held === 'no' ? loadWhenFree(track) : pressHeld(core);
}

/** The engine has the track already: a second press pauses what is heard, and nothing else. */
async function pressHeld(core: PlayerCore): Promise<boolean> {
  core.emit('trackchange', core.track);
  if (!core._wantPlaying) return false;
  if (!core.engine.isHeard()) return goOn(core);
  if (performance.now() - core.pickedAt < DOUBLE_TAP_MS) return true;
  void core.pause();
  return false;
}

function takeClickIntent(core: PlayerCore): { id: string; track: WorkTrack | null } | null {
  const { _playWantId: id, _playWantTrack: track, _playWantAt: at } = core;
  core._playWantId = '';
  core._playWantTrack = null;
  core._playWantAt = 0;
  return id && at && Date.now() - at < INTENT_MS ? { id: String(id), track } : null;
}

export async function prev(core: PlayerCore): Promise<boolean> {
  if (!core.queue.length) return false;
  if (core.queue.length === 1) return core._replayCurrent();
  const index = core.index > 0 ? core.index - 1 : core.queue.length - 1;
  const playing = core.playAt(index);
  record(core, core.queue[index]);
  return playing;
}

export async function next(core: PlayerCore): Promise<boolean> {
  if (!core.queue.length) return false;
  const asked = Date.now();
  const kind: SkipKind = window.LmrRandomSkip?.nextKind(core) ?? 'soft';
  const from = core.track;
  const isWanted = core.wishes.begin();
  const index = await indexToGoTo(core, kind);
  if (!isWanted()) return false;
  const wanted = queueAhead(core).queue[index] ?? from;
  const outcome =
    index === REPLAY ? await core._replayCurrent() : index >= 0 && (await core._advanceTo(index));
  // A skip that another has overtaken hasn't failed.
  if (core.track === wanted) window.LmrRandomSkipLoad?.noteLoadMs(core, Date.now() - asked, outcome);
  return outcome;
}

export function advanceTo(core: PlayerCore, index: number): Promise<boolean> {
  enterQueueAhead(core);
  const track = core.queue[index];
  const playing = core.playAt(index);
  record(core, track);
  const generation = core._playAtGeneration;
  const settled = () => {
    if (core._playAtGeneration === generation) window.LmrRandomPage?.afterAdvance(core);
  };
  playing.then(settled, settled).catch(error => console.error('Random listening did not follow', error));
  return playing;
}
