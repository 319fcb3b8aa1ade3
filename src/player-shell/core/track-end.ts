import { listedPlugin, nativePlugin } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { writeText } from '../../kernel/storage/storage';
import { isLoopMode, LOOP_KEY, LOOP_ORDER, type LoopMode } from './loop-modes';
import { nextIndex, REPLAY } from './next-track';
import type { PlayerCore } from './player-core';
import { writeQueueSnapshot } from './queue-snapshot';

/** The one place where the end of a track becomes a replay, a stop or the next track. */
export function onTrackEnded(core: PlayerCore): void {
  core._gapEndedAt = Date.now();
  if (core._holdEnded) return;
  if (core._stopAfterCurrent) {
    core._stopAfterCurrent = false;
    core.emit('sleephalt');
    return;
  }
  const random = document.body.classList.contains('lmr-mode-random');
  const mode = random ? 'list' : core.getLoopMode();
  if (mode === 'single') void core._replayCurrent();
  else if (mode !== 'once' && core.queue.length) void goOn(core);
  else core._wantPlaying = false;
}

async function goOn(core: PlayerCore): Promise<void> {
  try {
    // A work that can't be had doesn't end the listening, but the queue is gone round only once.
    for (let left = core.queue.length; left > 0; left--) {
      const request = core._playAtGeneration;
      const index = await nextIndex(core, 'ended');
      // Who picked a track meanwhile wants that one.
      if (core._playAtGeneration !== request) return;
      if (index === REPLAY) return void (await core._replayCurrent());
      if (index < 0) {
        core._wantPlaying = false;
        return;
      }
      const playing = core._advanceTo(index);
      const own = core._playAtGeneration;
      if ((await playing) || core._playAtGeneration !== own || !core.failure.isPassable()) return;
    }
  } catch (error) {
    console.error('No track follows', error);
  }
}

/** What a recording forces gives way to what is chosen since, as it does to the next model reading. */
export function setLoopMode(core: PlayerCore, mode: LoopMode): LoopMode {
  if (!isLoopMode(mode)) return core.getLoopMode();
  core._recordLoopForced = 0;
  core._loopMode = mode;
  writeText(LOOP_KEY, mode);
  tellLoopMode(core);
  return mode;
}

function tellLoopMode(core: PlayerCore): void {
  core.emit('loopchange', core.getLoopMode(), core.getLoopMeta());
  writeQueueSnapshot(core);
}

export function cycleLoopMode(core: PlayerCore): LoopMode {
  const at = LOOP_ORDER.indexOf(core.getLoopMode());
  return core.setLoopMode(LOOP_ORDER[(at + 1) % LOOP_ORDER.length]!);
}

/** A recording plays once and stops, whatever the user's own mode is. */
export function settleLoopRule(core: PlayerCore): void {
  const recording = core.playbackSource !== 'work';
  if (!recording && !core._recordLoopForced) return;
  const before = core.getLoopMode();
  core._recordLoopForced = recording ? 1 : 0;
  if (core.getLoopMode() !== before) tellLoopMode(core);
  showLoopOnPhone(core);
  probe('record.loop', {
    reason: recording ? 'ok' : 'restore',
    key: 'record-loop',
    mode: core.getLoopMode(),
    src: core.playbackSource,
    n: 1,
  });
}

function showLoopOnPhone(core: PlayerCore): void {
  const { id, label, shortLabel } = core.getLoopMeta();
  const screen = listedPlugin('LumoraPlayerUi') ?? nativePlugin('LumoraPlayerUi');
  screen?.setLoop?.({ label: shortLabel || label, mode: id }).catch(() => {});
}
