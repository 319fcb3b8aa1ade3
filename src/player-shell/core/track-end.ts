import { isMember } from '../../kernel/account';
import { listedPlugin, nativePlugin } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { writeText } from '../../kernel/storage/storage';
import { isAtEnd, type WorkTrack } from '../../kernel/work';
import { isLoopMode, LOOP_KEY, LOOP_ORDER, type LoopMode } from './loop-modes';
import { indexToGoTo, REPLAY } from './next-track';
import type { PlayerCore } from './player-core';
import { writeQueueSnapshot } from './queue-snapshot';

/** What follows the end of a track: a replay, a stop or the next one. Nobody else decides that. */
export class TrackEnd {
  private stopsAfterCurrent = false;
  /** Somebody reads along or aloud: the player is theirs. */
  isHeld = false;
  /** How many are busy with the work, and the work that has ended meanwhile. */
  private busy = 0;
  private due: WorkTrack | null = null;
  /** A recording plays once and stops, whatever the user's own mode is. */
  private isOnceForced = false;

  constructor(private readonly core: PlayerCore) {}

  /** For the sleep timer. */
  stopAfterCurrent(on: boolean): void {
    this.stopsAfterCurrent = on;
  }

  /** While held, the end of a track does nothing. */
  hold(on: boolean): void {
    this.isHeld = on;
  }

  /** The work has ended under somebody who is busy with it. */
  get isDue(): boolean {
    return this.due !== null;
  }

  /** For whoever is busy with the work: its end leads on once they call the answer. */
  wait(): () => void {
    this.busy++;
    return () => {
      const { core, due } = this;
      if (--this.busy || !due) return;
      this.due = null;
      const { currentTime, duration } = core.getState();
      // They may have gone back in it, and somebody may have silenced it.
      if (due === core.track && core.wantsPlaying() && isAtEnd(currentTime, duration)) this.reached();
    };
  }

  reached(): void {
    const { core } = this;
    core._gapEndedAt = Date.now();
    if (this.isHeld) return;
    // Whoever has put the phone away only listens.
    if (this.busy && !document.hidden) {
      this.due = core.track;
      return;
    }
    if (this.stopsAfterCurrent) {
      this.stopsAfterCurrent = false;
      core.emit('sleephalt');
      return;
    }
    const random = document.body.classList.contains('lmr-mode-random');
    const mode = random ? 'list' : core.getLoopMode();
    // A guest hears the one work that they were sent, and may hear it again.
    if (!isMember() && window.LumoraAudioAccess?.isWechatSharePlay(core.track?.id)) core._wantPlaying = false;
    else if (mode === 'single') void core._replayCurrent();
    else if (mode !== 'once' && core.queue.length) void this.goOn();
    else core._wantPlaying = false;
  }

  private async goOn(): Promise<void> {
    const { core } = this;
    try {
      // A work that can't be had doesn't end the listening, but the queue is gone round only once.
      for (let left = core.queue.length; left > 0; left--) {
        const isWanted = core.wishes.watch();
        const index = await indexToGoTo(core, 'ended');
        // Who picked a track meanwhile wants that one, and who wants silence, none.
        if (!isWanted()) return;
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

  loopMode(): LoopMode {
    return this.isOnceForced ? 'once' : this.core._loopMode;
  }

  /** What a recording forces gives way to what is chosen since, as it does to the next model reading. */
  setLoopMode(mode: LoopMode): LoopMode {
    if (!isLoopMode(mode)) return this.loopMode();
    this.isOnceForced = false;
    this.core._loopMode = mode;
    writeText(LOOP_KEY, mode);
    tellLoopMode(this.core);
    return mode;
  }

  cycleLoopMode(): LoopMode {
    const at = LOOP_ORDER.indexOf(this.loopMode());
    return this.core.setLoopMode(LOOP_ORDER[(at + 1) % LOOP_ORDER.length]!);
  }

  /** Called whenever what plays has become a recording, or the model reading again. */
  settleLoopRule(): void {
    const { core } = this;
    const recording = core.playbackSource !== 'work';
    if (!recording && !this.isOnceForced) return;
    const before = this.loopMode();
    this.isOnceForced = recording;
    if (this.loopMode() !== before) tellLoopMode(core);
    showLoopOnPhone(core);
    probe('record.loop', {
      reason: recording ? 'ok' : 'restore',
      key: 'record-loop',
      mode: this.loopMode(),
      src: core.playbackSource,
      n: 1,
    });
  }
}

function tellLoopMode(core: PlayerCore): void {
  core.emit('loopchange', core.getLoopMode(), core.getLoopMeta());
  writeQueueSnapshot(core);
}

function showLoopOnPhone(core: PlayerCore): void {
  const { id, label, shortLabel } = core.getLoopMeta();
  const screen = listedPlugin('LumoraPlayerUi') ?? nativePlugin('LumoraPlayerUi');
  screen?.setLoop?.({ label: shortLabel || label, mode: id }).catch(() => {});
}
