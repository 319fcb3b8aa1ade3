/** Reading along: after each sentence the recording waits until the reader has repeated it. */
import { createLatest } from '../../kernel/latest';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import { type ChoiceSheet, createPageSheet, openOverNative } from '../sheets/page-sheet';
import { createPacer, cueLength, type Pacer } from './pacer';
import type { Recorder } from './recorder';
import { STILL_SAVING, type TakeSaver } from './take-saver';

export interface ReadAlong extends Pick<Pacer, 'isOn' | 'isPausing' | 'onTime' | 'onEnded'> {
  /** What the reader says is kept for the end. */
  isRecording(): boolean;
  /** Leaves when it is on, else asks whether to record. */
  toggle(): void;
  /** Whether to record. */
  readonly question: ChoiceSheet;
  /** From the first sentence, with the next press of play. */
  restart(): void;
  leave(): void;
  /** Ends with the work that it is about, and asks nothing. */
  drop(): void;
  /** A recording waits for its decision. `then` runs after it. */
  finish(then: () => void): void;
}

interface Helpers {
  recorder: Recorder;
  saver: TakeSaver;
  onChange(): void;
  /** Whole seconds left of the last turn. */
  onCountdown(seconds: number): void;
}

export function createReadAlong(state: PageState, helpers: Helpers): ReadAlong {
  const { core, els, onToast } = state;
  const { recorder, saver, onChange, onCountdown } = helpers;
  const starting = createLatest();
  const question = createPageSheet(state, { name: 'follow-rec', element: els.followRecSheet });
  let isRecording = false;

  const pacer = createPacer({
    core,
    onToast,
    getCues: () => state.lyrics.getCues(),
    onPauseBegin(cue, durationMs) {
      if (isRecording) void recorder.start(cue, Math.round(durationMs));
      onChange();
    },
    onPauseEnd() {
      if (isRecording) recorder.stop();
      onChange();
    },
    onLastTick: onCountdown,
    onPassEnd() {
      onChange();
      decide(() => void beginAnew());
    },
  });

  function decide(then: () => void): void {
    if (!isRecording) return then();
    const lengths = state.lyrics.getCues().map(cue => Math.round(cueLength(cue)));
    void saver.ask({ kind: 'follow', lengths }, then);
  }

  /** Of the reader's recording: the user's own may have been playing. */
  async function toFirstSecond(): Promise<boolean> {
    if (core.getPlaybackSource() !== 'work') {
      return core.setPlaybackSource('work', { autoplay: false, seek: 0 }).catch(() => false);
    }
    await core.pause();
    core.seek(0);
    return true;
  }

  async function beginAnew(): Promise<void> {
    if (!pacer.isOn()) return;
    const current = starting.begin();
    await toFirstSecond();
    const canRecord = isRecording && (await recorder.arm(heldId(core)));
    if (!current()) return;
    isRecording = canRecord;
    pacer.releasePass();
    onChange();
  }

  async function enter(records: boolean): Promise<void> {
    const current = starting.begin();
    const isReady = await toFirstSecond();
    const canRecord = isReady && records && (await recorder.arm(heldId(core)));
    if (!current()) return;
    if (!state.isOpen) return recorder.discard();
    if (!isReady) return onToast('原声还没准备好，稍后再试');
    if (!pacer.enter()) return;
    isRecording = canRecord;
    onToast(records && !canRecord ? '麦克风没就绪，先跟读不录音' : '跟读已开启：点播放开始');
    onChange();
  }

  function leave(): void {
    starting.drop();
    if (!pacer.isOn()) return;
    if (isRecording && pacer.isPausing()) recorder.stop();
    pacer.leave();
    onToast('已退出跟读');
    decide(() => {
      isRecording = false;
      onChange();
    });
    onChange();
  }

  return {
    isOn: pacer.isOn,
    isPausing: pacer.isPausing,
    onTime: pacer.onTime,
    onEnded: pacer.onEnded,
    isRecording: () => isRecording,
    toggle() {
      if (pacer.isOn()) leave();
      else if (saver.isSaving()) onToast(STILL_SAVING);
      else openOverNative('follow-rec', question.open);
    },
    question: {
      ...question,
      pick(act) {
        question.settle();
        window.LumoraNativeApp!.scheduleReleaseNativePlayerSheet?.(true);
        void enter(act === 'allow');
      },
    },
    restart() {
      pacer.resetPass();
      core.seek(0);
    },
    leave,
    drop() {
      starting.drop();
      if (pacer.isOn()) pacer.leave();
      if (isRecording) saver.discard();
      isRecording = false;
    },
    finish(then) {
      starting.drop();
      pacer.leave();
      decide(() => {
        isRecording = false;
        then();
      });
    },
  };
}
