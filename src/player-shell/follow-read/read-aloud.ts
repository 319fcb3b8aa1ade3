/** Reading aloud: the whole text at once, over the muted recording, while the words go on by the clock. */

import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import type { ReadingProbes } from './reading-probes';
import type { Recorder } from './recorder';
import { STILL_SAVING, type TakeSaver } from './take-saver';

export interface ReadAloud {
  isOn(): boolean;
  isRecording(): boolean;
  enter(): Promise<void>;
  /** Begins to record, or ends it and asks whether to keep it. */
  toggleRecording(): void;
  leave(): void;
  /** Leaves it to whatever plays next, which is not paused. */
  drop(): void;
  onRefused(): void;
  /** Ends the recording. `then` runs once it is decided what becomes of it. */
  finish(then?: () => void): void;
}

interface Helpers {
  recorder: Recorder;
  saver: TakeSaver;
  log: ReadingProbes;
  onChange(): void;
  /** Now the reader speaks, for so long. */
  onTurn(durationMs: number): void;
  setPlayGain(gain: number): void;
}

const NO_WORDS = '需要字幕才能使用朗读';
const NOT_STARTED = '没开始录制';
const TICK_MS = 80;
/** For words that have no end. */
const LEAST_MS = 400;
/** Time to finish the last word. */
const EXTRA_MS = 2000;

export function createReadAloud(state: PageState, helpers: Helpers): ReadAloud {
  const { core, onToast } = state;
  const { recorder, saver, log, onChange, onTurn, setPlayGain } = helpers;
  const starting = createLatest();
  let isOn = false;
  /** The phone's recorder takes a moment to begin: a second press must not begin again. */
  let isBeginning = false;
  let clock = 0;

  function lengthMs(): number {
    const end = state.lyrics.getCues().at(-1)?.end ?? 0;
    return (end > 0 ? Math.round(1000 * end) : LEAST_MS) + EXTRA_MS;
  }

  function stopClock(): void {
    clearInterval(clock);
    clock = 0;
  }

  function leave(): void {
    if (isOn) void core.pause();
    drop();
  }

  function drop(): void {
    starting.drop();
    if (!isOn) return;
    stopClock();
    isOn = false;
    isBeginning = false;
    core.setHoldEnded(false);
    setPlayGain(1);
    saver.discard();
    onChange();
  }

  async function begin(): Promise<void> {
    const length = lengthMs();
    isBeginning = true;
    const isStarted = await recorder.start(0, length);
    isBeginning = false;
    if (!isOn) return;
    if (!isStarted) return onToast(NOT_STARTED);
    const startedAt = Date.now();
    stopClock();
    clock = window.setInterval(() => {
      const elapsed = Date.now() - startedAt;
      state.lyrics.updateTime(elapsed / 1000);
      core.seek(elapsed / 1000);
      if (elapsed >= length) finish();
    }, TICK_MS);
    const key = 'aloud-start';
    probe('follow-read.rec', { phase: 'aloud', reason: key, dur: length, key });
    onChange();
    onTurn(length);
  }

  function finish(then?: () => void): void {
    stopClock();
    recorder.stop();
    onChange();
    void saver.ask({ kind: 'aloud', lengths: [lengthMs()] }, () => {
      leave();
      then?.();
    });
  }

  async function enter(): Promise<void> {
    const current = starting.begin();
    await core.pause();
    const isArmed = await recorder.arm(heldId(core));
    const micOk = flag(isArmed);
    // Left while the phone asked for the microphone.
    if (!current() || !state.isOpen) {
      log.tap('aloud-stale', false, { next: 'stale', micOk });
      return saver.discard();
    }
    log.tap('after-aloud-mic', isArmed, { next: 'armed', micOk });
    isOn = isArmed;
    log.tap('after-aloud', isOn, { next: isOn ? 'enter' : 'enter-fail', micOk });
    if (!isOn) return onToast(NOT_STARTED);
    log.enter('aloud', { key: 'aloud-on' });
    // The clock reaches the end of the recording before the reader does.
    core.setHoldEnded(true);
    core.seek(0);
    setPlayGain(0);
    onToast('朗读已开启');
    onChange();
    log.checkAloud(() => isOn);
  }

  return {
    isOn: () => isOn,
    isRecording: () => clock !== 0,
    leave,
    drop,
    finish,
    onRefused() {
      if (!isOn || saver.isBusy()) return;
      onToast(NOT_STARTED);
      leave();
    },
    async enter() {
      if (saver.isBusy()) return onToast(STILL_SAVING);
      if (state.lyrics.getCues().length) return log.arming('aloud', enter);
      log.enter('aloud-no-cues', { key: 'aloud-no-cues' });
      onToast(NO_WORDS);
    },
    toggleRecording() {
      if (clock) finish();
      else if (!isBeginning) void begin();
    },
  };
}
