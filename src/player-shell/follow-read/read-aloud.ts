/** Reading aloud: the whole text at once, over the muted recording, while the words go on by the clock. */

import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import type { WorkTrack } from '../../kernel/work';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import type { ReadingHelpers } from './reader';
import { STILL_SAVING, type Take } from './take-saver';

export interface ReadAloud {
  isOn(): boolean;
  isRecording(): boolean;
  enter(): Promise<void>;
  toggleRecording(): void;
  /** Ends it at once, and gives what was recorded. */
  stop(): Take | null;
  onRefused(): void;
}

interface Helpers extends ReadingHelpers {
  setPlayGain(gain: number): void;
}

const NO_WORDS = '需要字幕才能使用朗读';
const NOT_STARTED = '没开始录制';
const NO_MICROPHONE = '麦克风没有打开，请在手机设置里允许使用，再试一次';
const TICK_MS = 80;
/** For words that have no end. */
const LEAST_MS = 400;
/** Time to finish the last word. */
const EXTRA_MS = 2000;
/** Nobody reads that fast: it was the second tap of a double one, or a change of mind. */
const BLINK_MS = 800;

export function createReadAloud(state: PageState, helpers: Helpers): ReadAloud {
  const { core, onToast } = state;
  const { recorder, saver, log, onChange, leave, onTurn, takePlayer, setPlayGain } = helpers;
  const starting = createLatest();
  let isOn = false;
  /** The phone's recorder takes a moment to begin: a second press must not begin again. */
  let isBeginning = false;
  let clock = 0;
  /** What is read while the clock runs. */
  let track: WorkTrack | null = null;
  let startedAt = 0;

  function lengthMs(): number {
    const end = state.lyrics.getCues().at(-1)?.end ?? 0;
    return (end > 0 ? Math.round(1000 * end) : LEAST_MS) + EXTRA_MS;
  }

  const elapsed = () => Math.round(performance.now() - startedAt);
  const isBlink = () => elapsed() < BLINK_MS;

  function stopClock(): void {
    clearInterval(clock);
    clock = 0;
  }

  function stop(): Take | null {
    starting.drop();
    if (!isOn) return null;
    const recorded: Take | null =
      clock && track && !isBlink() ? { kind: 'aloud', track, lengths: [elapsed()] } : null;
    if (clock) recorder.stop();
    stopClock();
    isOn = false;
    isBeginning = false;
    setPlayGain(1);
    return recorded;
  }

  async function begin(): Promise<void> {
    const length = lengthMs();
    isBeginning = true;
    const isStarted = await recorder.start(0, length);
    isBeginning = false;
    if (!isOn) return;
    if (!isStarted) return onToast(NOT_STARTED);
    startedAt = performance.now();
    track = core.getState().track;
    stopClock();
    clock = window.setInterval(() => {
      const seconds = elapsed() / 1000;
      state.lyrics.updateTime(seconds);
      core.seek(seconds);
      if (elapsed() >= length) leave();
    }, TICK_MS);
    const key = 'aloud-start';
    probe('follow-read.rec', { phase: 'aloud', reason: key, dur: length, key });
    onChange();
    onTurn(length);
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
    if (!isOn) return onToast(NO_MICROPHONE);
    log.enter('aloud', { key: 'aloud-on' });
    takePlayer();
    core.seek(0);
    setPlayGain(0);
    onToast('朗读已开启');
    onChange();
    log.checkAloud(() => isOn);
  }

  // A press on the lock screen or a headset would play to nobody: the sound is turned down.
  core.on('playstate', playing => {
    if (playing && isOn) void core.pause();
  });

  return {
    isOn: () => isOn,
    isRecording: () => clock !== 0,
    stop,
    onRefused() {
      if (!isOn || saver.isBusy()) return;
      onToast(clock ? '麦克风不能用了，录音已停' : NO_MICROPHONE);
      leave();
    },
    async enter() {
      if (saver.isBusy()) return onToast(STILL_SAVING);
      if (state.lyrics.getCues().length) return log.arming('aloud', enter);
      log.enter('aloud-no-cues', { key: 'aloud-no-cues' });
      onToast(NO_WORDS);
    },
    toggleRecording() {
      if (!clock && !isBeginning) void begin();
      else if (clock && !isBlink()) leave();
    },
  };
}
