/** Reading along: after each sentence the recording waits until the reader has repeated it. */

import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import type { WorkTrack } from '../../kernel/work';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import { type ChoiceSheet, createPageSheet } from '../sheets/page-sheet';
import { createPacer, NO_WORDS, type Pacer } from './pacer';
import type { ReadingHelpers } from './reader';
import { reportNothingToSave, STILL_SAVING, type Take } from './take-saver';

/**
 * What is picked from the pacer is handed through as it is, save `onEnded`, which also reports the
 * end of a recorded work.
 */
export interface ReadAlong
  extends Pick<Pacer, 'isOn' | 'isPausing' | 'isClosing' | 'isResting' | 'onTime' | 'onEnded'> {
  /** What the reader says is kept for the end. */
  isRecording(): boolean;
  /** Whether to record; then it begins. */
  ask(): void;
  readonly question: ChoiceSheet;
  /** From the first sentence. False when what was read so far, which that would replace, is to be decided on first. */
  restart(): boolean;
  /** Ends it at once, and gives what was recorded. */
  stop(): Take | null;
  /** The microphone is refused in the middle of it. */
  onRefused(): void;
}

interface Helpers extends ReadingHelpers {
  /** Whole seconds left of the last turn. */
  onCountdown(seconds: number): void;
}

const NO_MICROPHONE = '麦克风没就绪，先跟读不录音';

export function createReadAlong(state: PageState, helpers: Helpers): ReadAlong {
  const { core, els, onToast } = state;
  const { recorder, saver, log, onChange, leave, onTurn, onCountdown, takePlayer, returnPlayer } = helpers;
  // `enter` and `beginAnew` each take a check from here and ask it after their waits. `stop` drops
  // the current start, so that one still waiting for the player or the microphone doesn't go on.
  const starting = createLatest();
  const question = createPageSheet(state, {
    name: 'follow-rec',
    element: els.followRecSheet,
    onDismiss: () => log.ask('sheetRel'),
  });
  // True as soon as the pacer is entered with recording wanted, before the microphone has
  // answered. `armRecorder` takes it back when that fails, so true alone doesn't prove an open
  // microphone.
  let isRecording = false;
  // Noted on entering and left standing by `stop`; `taken` therefore asks for `isRecording` as
  // well.
  let track: WorkTrack | null = null;

  const pacer = createPacer({
    core,
    onToast,
    getCues: () => state.lyrics.getCues(),
    onPauseBegin(cueI, length) {
      const durationMs = Math.round(length);
      // A save under way counts before a missing recording, and only the empty reason lets a part
      // be recorded. Either way `onTurn` gets the length, so the reader's turn is shown without a
      // recording too.
      const reason = saver.isBusy() ? 'save-busy' : isRecording ? '' : 'unarmed';
      const key = `${reason}:${cueI}:${Date.now()}`;
      if (reason) probe('follow-read.part', { reason, cueI, durationMs, pendingRec: flag(isRecording), key });
      else void recorder.start(cueI, durationMs);
      onChange();
      onTurn(durationMs);
    },
    onPauseEnd() {
      if (isRecording) recorder.stop();
      onChange();
    },
    onLastTick: onCountdown,
    // With a take, the next pass waits for the answer, as `beginAnew` is handed to the saver.
    // Without one it is prepared at once.
    onPassEnd() {
      onChange();
      if (!isRecording) onToast('读完一遍了，点播放再来一遍');
      const take = taken();
      if (take) return saver.ask(take, beginAnew);
      reportNothingToSave('no-pending');
      void beginAnew();
    },
  });

  // The track is the one noted in `enter`, not what the player holds now. Whether anything was
  // heard isn't asked here.
  const taken = (): Take | null =>
    isRecording && track ? { kind: 'follow', track, lengths: pacer.lengths() } : null;

  function endRecording(): void {
    isRecording = false;
    onChange();
  }

  /** Of the reader's recording: the user's own, or a member's, may have been playing. */
  async function toFirstSecond(): Promise<boolean> {
    // Only this way can fail: a rejected switch and an empty result both come out as false, which
    // makes `enter` give up.
    if (core.playbackSource !== 'work') {
      return core.setPlaybackSource('work', { autoplay: false, seek: 0 }).then(Boolean, () => false);
    }
    // The seek doesn't wait for the pause to settle, but the caller does.
    const pausing = core.pause();
    core.seek(0);
    await pausing;
    return true;
  }

  /** Reading goes on without a recording when there is no microphone. */
  async function armRecorder(current: () => boolean): Promise<void> {
    const isArmed = await recorder.arm(heldId(core));
    // This start is out of date. The recorder is discarded only when nobody records, since a newer
    // start that does record uses the same one.
    if (!current()) {
      if (!isRecording) recorder.discard();
      return;
    }
    if (isArmed) return;
    onToast(NO_MICROPHONE);
    endRecording();
  }

  async function beginAnew(): Promise<void> {
    // The reader may have left while the question about the last take was open. Then no new pass
    // begins, and the player goes back to its place.
    if (!pacer.isOn()) {
      returnPlayer();
      return endRecording();
    }
    const current = starting.begin();
    await toFirstSecond();
    // This may turn `isRecording` off. The pass is released all the same, and the reader goes on
    // without a recording.
    if (isRecording) await armRecorder(current);
    if (!current()) return;
    pacer.releasePass();
    onChange();
    log.armed('rearm', {
      keep: 1,
      rec: flag(isRecording),
      pausing: 0,
      held: 0,
      t: core.getState().currentTime,
    });
  }

  async function enter(records: boolean): Promise<void> {
    const current = starting.begin();
    // Asked before `toFirstSecond`, which switches the player to the work and would make this 0
    // every time.
    const fromMyRead = flag(core.getPlaybackSource() === 'myRead');
    takePlayer();
    const isReady = await toFirstSecond();
    // The player isn't put back here: `leaveBy` in the reader does that itself after `stop` has
    // dropped this start.
    if (!current() || !state.isOpen) return log.warm('stale');
    log.warm(isReady ? 'ok' : 'fail');
    if (!isReady) {
      returnPlayer();
      log.tap('allow-no-model', false);
      return onToast('原声还没准备好，稍后再试');
    }
    const isEntered = pacer.enter();
    // Set before the microphone is asked for, so `holdsTake` in the reader already counts this
    // reading while the phone still asks.
    isRecording = isEntered && records;
    track = core.getState().track;
    log.enter(isEntered ? 'on' : 'toggle-fail', { wasOn: 0, on: flag(isEntered), pausing: 0 });
    if (records) log.tap('after-allow', isEntered, { next: isEntered ? 'enter' : 'enter-fail' });
    if (!isEntered) return returnPlayer();
    log.enter('hold', { on: 1, fromMyRead, held: 1, pausing: 0 });
    if (fromMyRead) log.armed('arm', { fromMyRead });
    onToast('跟读已开启：点播放开始');
    onChange();
    if (!records) return;
    await armRecorder(current);
    // A start that was dropped in the meantime is logged as stale. `micOk` then tells only what
    // `isRecording` has become.
    const [src, next] = current() ? ['after-mic', 'armed'] : ['allow-stale', 'stale'];
    log.tap(src, true, { next, micOk: flag(isRecording) });
  }

  // Ends the part of a turn that is still running, before `restart` looks for sound or `stop`
  // gives the take away. Between turns there is nothing to end.
  function cutTurn(): void {
    if (isRecording && pacer.isPausing()) recorder.stop();
  }

  // The take is made before `isRecording` is cleared, or it would be null. The reader calls this
  // on every way out, even when reading along is off; then it only drops a waiting start and gives
  // null.
  function stop(): Take | null {
    starting.drop();
    cutTurn();
    const take = taken();
    if (pacer.isOn()) pacer.leave();
    isRecording = false;
    return take;
  }

  return {
    isOn: pacer.isOn,
    isPausing: pacer.isPausing,
    isClosing: pacer.isClosing,
    isResting: pacer.isResting,
    onTime: pacer.onTime,
    onEnded() {
      pacer.onEnded();
      if (!isRecording) return;
      const workId = heldId(core);
      probe('follow-read.rec', {
        phase: 'end',
        reason: 'end',
        cueI: -1,
        last: 1,
        workId,
        key: `end:${workId}`,
      });
    },
    isRecording: () => isRecording,
    ask() {
      const isSaving = saver.isBusy();
      // Missing words are logged even during a save, but the toast then speaks of the save.
      const hasCues = state.lyrics.getCues().length > 0;
      if (!isSaving && hasCues) {
        question.open();
        log.ask('sheet');
        return log.tap('sheet', false, { next: 'sheet' });
      }
      if (!hasCues) {
        log.ask('no-cues');
        log.enter('toggle-fail', { wasOn: 0, on: 0 });
        log.tap('after-no-cues', false, { next: 'no-cues' });
      }
      onToast(isSaving ? STILL_SAVING : NO_WORDS);
    },
    question: {
      ...question,
      // Any answer but "allow" enters without recording, and no microphone is asked for.
      pick(act) {
        question.settle();
        log.ask(act === 'allow' ? 'allow' : 'deny');
        void (act === 'allow' ? log.arming(act, () => enter(true)) : enter(false));
      },
    },
    // `pressPlay` calls this only while the player stands still. False uses up the press; true
    // lets it go on to play from second 0. The running turn is cut first, so that its sound counts
    // in the question whether there is any.
    restart() {
      cutTurn();
      if (isRecording && recorder.hasSound()) {
        pacer.endPass();
        return false;
      }
      pacer.resetPass();
      core.seek(0);
      return true;
    },
    stop,
    onRefused() {
      // During a save the microphone is no longer needed, so its loss changes nothing.
      if (!isRecording || !pacer.isOn() || saver.isBusy()) return;
      // What was read up to here can still be kept.
      if (recorder.hasSound()) {
        // `leave` comes back to `stop`, which gives the take, and the reader is asked whether to
        // keep it. With no sound yet, the reading stays on and only the recording ends.
        leave();
        return onToast('麦克风不能用了，已退出跟读');
      }
      onToast(NO_MICROPHONE);
      saver.discard();
      endRecording();
    },
  };
}
