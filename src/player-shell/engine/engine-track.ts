import { idOf } from '../../kernel/work';
import { enterQueueAhead, queueAhead } from '../core/next-track';
import type { PlayerCore } from '../core/player-core';
import { writeQueueSnapshot } from '../core/queue-snapshot';
import type { PhoneEngine } from './phone-engine';

/** The engine says which work it holds, and where in it. The screens follow, unless the user has asked for another. */
export function noteEngineTrack(engine: PhoneEngine, id: string, seconds = 0): void {
  const { core } = engine;
  if (!id) return;
  const wanted = core._loadWantId;
  const other = wanted !== '' && id !== wanted;
  if (!other) core._wantOpen = 0;
  const switching = engine.isSwitching();
  if (!other || !(core._wantOpen || switching)) follow(engine, id, seconds);

  if (core._engineTrackId === id || (other && switching)) return;
  core._engineTrackId = id;
  core.emit('engine-track', id);
  if (!switching) void engine.lyrics.flush();
}

/** The engine went to another work by itself: that is what is wanted from now on. */
export function followAdvance(engine: PhoneEngine, id: string): void {
  window.LmrStateWrite!.loadWantId(engine.core, id);
  engine.core._wantOpen = 0;
  engine.core._nativeEndedHandled = false;
  noteEngineTrack(engine, id);
}

/** Makes the queue's row with that id the current one. Never starts a load: the work sounds already. */
function follow({ core, meanwhile, ahead }: PhoneEngine, id: string, seconds: number): void {
  const wentOn = idOf(core.track) !== id && core._engineTrackId !== id;
  if (wentOn && queueAhead(core).queue.some(row => idOf(row) === id)) enterQueueAhead(core);
  const here = idOf(core.queue[core.index]) === id;
  const index = here ? core.index : core.queue.findIndex(row => idOf(row) === id);
  if (index < 0) return;
  const changed = idOf(core.track) !== id || core.index !== index;
  core._nativeTrackId = id;
  window.LmrStateWrite!.loadWantId(core, id);
  if (!changed) return;
  const isAnother = idOf(core.track) !== id;
  if (wentOn) meanwhile.wentOn(core.index, index, seconds);
  core.index = index;
  core.track = core.queue[index]!;
  if (isAnother) Object.assign(core, { _nativeUrl: '', _nativeTime: 0, _nativeDuration: 0 });
  if (wentOn) {
    core._nativeEndedHandled = false;
    core.heard();
    ahead.afterStart();
    core.stateSource('work');
    holdModelReading(core);
  }
  window.LmrCoverColorExtractor?.noteTrack(core);
  writeQueueSnapshot(core);
  core.emit('trackchange', core.track);
}

/** What the engine reaches without a load is never a recording. */
export function holdModelReading(core: PlayerCore): void {
  core._playUrlKind = 'work';
  core._squareShareId = 0;
  core._heldTakeId = 0;
  core.end.settleLoopRule();
}
