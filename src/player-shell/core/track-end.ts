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
  const request = core._playAtGeneration;
  try {
    const index = await nextIndex(core, 'ended');
    // Who picked a track meanwhile wants that one.
    if (core._playAtGeneration !== request) return;
    if (index === REPLAY) await core._replayCurrent();
    else if (index >= 0) await core._advanceTo(index);
    else core._wantPlaying = false;
  } catch (error) {
    console.error('No track follows', error);
  }
}

export function setLoopMode(core: PlayerCore, mode: LoopMode): LoopMode {
  if (!isLoopMode(mode)) return core.getLoopMode();
  applyLoopMode(core, mode);
  writeText(LOOP_KEY, mode);
  return mode;
}

function applyLoopMode(core: PlayerCore, mode: LoopMode): void {
  core._loopMode = mode;
  core.emit('loopchange', mode, core.getLoopMeta());
  writeQueueSnapshot(core);
}

export function cycleLoopMode(core: PlayerCore): LoopMode {
  const at = LOOP_ORDER.indexOf(core.getLoopMode());
  return core.setLoopMode(LOOP_ORDER[(at + 1) % LOOP_ORDER.length]!);
}

/**
 * A recording plays once and stops; with the model reading the user's own mode comes back. The
 * forced mode isn't stored, so that closing the app meanwhile doesn't lose theirs.
 */
export function settleLoopRule(core: PlayerCore): void {
  const recording = core.playbackSource !== 'work';
  if (!recording && !core._recordLoopForced) return;
  if (recording) {
    if (!core._recordLoopForced) core._loopBeforeRecord = core.getLoopMode();
    core._recordLoopForced = 1;
    if (core.getLoopMode() !== 'once') applyLoopMode(core, 'once');
  } else {
    const before = core._loopBeforeRecord;
    core._recordLoopForced = 0;
    core._loopBeforeRecord = '';
    if (before && before !== core.getLoopMode()) core.setLoopMode(before);
  }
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
