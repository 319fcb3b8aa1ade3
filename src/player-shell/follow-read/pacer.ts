/** Paces the reading: the recording speaks a sentence, then rests for as long as the reader needs to repeat it. */
import { probe } from '../../kernel/probe';
import type { PlayerCore } from '../core/player-core';
import type { LyricCue } from '../lyrics-panel/lyric-types';

export interface PacerOptions {
  core: PlayerCore;
  getCues(): LyricCue[];
  onToast(text: string): void;
  /** The reader's turn begins. */
  onPauseBegin(cue: number, durationMs: number): void;
  onPauseEnd(): void;
  /** Whole seconds left of the last turn; 0 while nothing counts down. */
  onLastTick(seconds: number): void;
  /** The reader has had every turn, or begins anew. */
  onPassEnd(): void;
}

export interface Pacer {
  isOn(): boolean;
  /** It is the reader's turn. */
  isPausing(): boolean;
  /** The last turn has begun, or is owed. */
  isClosing(): boolean;
  /** Nothing sounds until somebody presses play. */
  isResting(): boolean;
  /** False when the work has no sentences. */
  enter(): boolean;
  leave(): void;
  /** Back to before the first sentence. */
  resetPass(): void;
  /** The next run waits to be released. */
  endPass(): void;
  releasePass(): void;
  /** Of the sentences of this run, in ms. */
  lengths(): number[];
  /** The answer is the second at which the words stay while the reader speaks. */
  onTime(seconds: number): number | undefined;
  onEnded(): void;
}

/** One run through the work. */
interface Pass {
  /** The sentence that it has come to; -1 before the first. */
  at: number;
  /** Sentences whose turns are still to come. */
  owed: number[];
  /** With which the recording then goes on. */
  next: number | null;
  /** The recording has ended meanwhile. */
  endOwed: boolean;
  isClosing: boolean;
}

export const NO_WORDS = '需要字幕才能使用跟读功能';
const FRAME_S = 1 / 30;
/** The player tells its time in steps: it stops early enough for the next sentence not to be heard. */
const EARLY_S = 1;
const LEAST_MS = 400;
const LAST_EXTRA_MS = 2000;
const TICK_MS = 200;

const freshPass = (): Pass => ({ at: -1, owed: [], next: null, endOwed: false, isClosing: false });

export function cueLength({ start, end }: LyricCue): number {
  return end > start ? (end - start) * 1000 : LEAST_MS;
}

/** Where the sentence counts as spoken. */
function holdTime(cues: LyricCue[], at: number): number {
  const cue = cues[at];
  if (!cue) return 0;
  const end = Math.min(cue.end, cues[at + 1]?.start ?? cue.end);
  const hold = end - FRAME_S - (at > 0 ? EARLY_S : 0);
  return hold > cue.start ? hold : cue.start + Math.min(FRAME_S, Math.max(0, (end - cue.start) / 2));
}

export function createPacer(options: PacerOptions): Pacer {
  const { core, getCues, onToast, onPauseBegin, onPauseEnd, onLastTick, onPassEnd } = options;
  let isOn = false;
  let isPausing = false;
  /** Between two runs the time isn't followed. */
  let isHeld = false;
  let pass = freshPass();
  /** The words may be divided anew at any time, but not for a run that is under way. */
  let cues: LyricCue[] = [];
  let turnEnd = 0;
  let countdown = 0;

  /** Somebody else wants silence: a sleep timer, or another sound. */
  const isHushed = () => core.pausedBy !== null && core.pausedBy !== 'reading';

  function report(reason: string, facts: object = {}): void {
    const { at: cue, owed, next, isClosing, endOwed } = pass;
    const state = { cue, pause: Number(isPausing), pend: next ?? '', q: owed.join(',') };
    const wall = Date.now();
    const ends = { last: Number(isClosing), endQ: Number(endOwed) };
    probe('follow-read.state', { reason, ...state, ...ends, wall, ...facts, key: `${reason}:${wall}` });
  }

  function resetPass(): void {
    clearTimeout(turnEnd);
    clearInterval(countdown);
    onLastTick(0);
    isPausing = false;
    pass = freshPass();
  }

  function endPass(): void {
    isHeld = true;
    resetPass();
    onPassEnd();
  }

  function leave(): void {
    report('off');
    isOn = false;
    isHeld = false;
    resetPass();
  }

  function owe(from: number, to: number): void {
    const { owed } = pass;
    const before = owed.length;
    for (let cue = from; cue <= to; cue++) if (!owed.includes(cue)) owed.push(cue);
    if (owed.length === before) return;
    probe('follow-read.cue', { reason: 'ok', from, to, q: owed.length, key: `gap:${Date.now()}` });
  }

  function rest(cue: number): void {
    core.seek(holdTime(cues, cue));
    void core.pause('reading');
  }

  function endTurnIn(durationMs: number, reason: string, then: () => void): void {
    turnEnd = window.setTimeout(() => {
      isPausing = false;
      onPauseEnd();
      report(reason, { cueI: pass.at });
      if (isOn) then();
    }, durationMs);
  }

  function giveTurn(cue: number): void {
    const dur = cueLength(cues[cue]!);
    const { start: cs, end: ce } = cues[cue]!;
    isPausing = true;
    pass.at = cue;
    onPauseBegin(cue, dur);
    report('rec-start', { cueI: cue, dur, cs, ce, hold: holdTime(cues, cue) });
    rest(cue);
    endTurnIn(dur, 'rec-end', () => (isHushed() ? report('hushed') : goOn()));
  }

  /** To the next turn, or else to the next sentence. */
  function goOn(): void {
    const { at, owed, next } = pass;
    // What was passed over while the reader spoke has its turn, too.
    if (!owed.length && next !== null && at >= 0) owe(at + 1, next - 1);
    const cue = owed.shift();
    if (cue !== undefined) return giveTurn(cue);
    if (pass.endOwed) return giveLastTurn();
    report('fan', { t: next ?? '' });
    if (next !== null) {
      Object.assign(pass, { at: next, next: null });
      core.seek(cues[next]!.start);
    }
    core.endPause('reading');
  }

  function giveLastTurn(): void {
    if (pass.isClosing) return;
    const last = cues.length - 1;
    let left = Math.round(cueLength(cues[last]!)) + LAST_EXTRA_MS;
    isPausing = true;
    Object.assign(pass, { at: last, isClosing: true });
    rest(last);
    onPauseBegin(last, left);
    report('rec-last', { cueI: last, dur: left });
    endTurnIn(left, 'rec-last-end', () => {
      probe('follow-read.last', { reason: 'ok', auto: 1, keep: 1, hold: 1, empty: 0, key: 'last-end' });
      endPass();
    });
    const tell = () => onLastTick(Math.ceil(Math.max(0, left) / 1000));
    tell();
    countdown = window.setInterval(() => {
      left -= TICK_MS;
      tell();
    }, TICK_MS);
  }

  return {
    isOn: () => isOn,
    isPausing: () => isPausing,
    isClosing: () => pass.isClosing || pass.endOwed,
    isResting: () => isHeld || isHushed(),
    resetPass,
    endPass,
    leave,
    lengths: () => cues.map(cue => Math.round(cueLength(cue))),
    releasePass() {
      isHeld = false;
    },
    enter() {
      cues = getCues();
      if (!cues.length) {
        onToast(NO_WORDS);
        return false;
      }
      isOn = true;
      resetPass();
      core.audio.playbackRate = 1;
      report('on');
      return true;
    },
    onTime(seconds) {
      if (!isOn || isHeld) return undefined;
      const { at } = pass;
      if (at < 0) cues = getCues();
      const now = cues.filter(({ start }) => start <= seconds).length - 1;
      if (now < 0) return undefined;
      if (isPausing) {
        if (now > at) pass.next = Math.max(pass.next ?? 0, now);
        return holdTime(cues, at);
      }
      if (at < 0 && now === 0) {
        pass.at = 0;
        report('fan-hold', { t: seconds, cueI: 0 });
        return undefined;
      }
      const hold = holdTime(cues, Math.max(0, at));
      const hasJumped = now > at;
      if (!hasJumped && seconds < hold) return undefined;
      if (at === cues.length - 1) giveLastTurn();
      else {
        const from = Math.max(0, at);
        const next = hasJumped ? now : at + 1;
        owe(from, next - 1);
        pass.next = next;
        const how = { hold, atHold: Number(seconds >= hold), jump: Number(hasJumped) };
        report(at < 0 ? 'gap' : 'cut', { from, to: next, t: seconds, ...how });
        goOn();
      }
      return hold;
    },
    onEnded() {
      if (!isOn || isHeld) return;
      if (pass.at < 0) cues = getCues();
      if (!cues.length) {
        probe('follow-read.last', { reason: 'empty', empty: 1, n: 0, key: 'last-end' });
        leave();
        return onPassEnd();
      }
      pass.endOwed = true;
      if (isPausing) return report('ended-wait');
      if (pass.at >= 0) owe(pass.at, cues.length - 2);
      report('ended', { lastI: cues.length - 1 });
      goOn();
    },
  };
}
