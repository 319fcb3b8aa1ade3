/** What the log hears of how a reading is entered, and of what it shows. */

import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { runChecks, type SelfCheck } from '../../kernel/self-check';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import type { HintPlace } from './follow-read-part';

export interface ReadingProbes {
  enter(reason: string, facts?: ProbeExtra): void;
  ask(choice: 'sheet' | 'allow' | 'deny' | 'no-cues' | 'sheetRel'): void;
  tap(src: string, entered: boolean, facts?: ProbeExtra): void;
  /** Runs the steps from the reader's choice to the open microphone, and tells how they go. */
  arming(way: 'allow' | 'aloud', steps: () => Promise<void>): Promise<void>;
  /** The recording stands at its first second, or could not be brought there. */
  warm(reason: 'ok' | 'fail' | 'stale'): void;
  /** Follow-read waits for the play key: for the first time, or again. */
  armed(key: 'arm' | 'rearm', facts: ProbeExtra): void;
  left(): void;
  exit(reason: 'toggle-off' | 'btn'): void;
  checkAloud(isOn: () => boolean): void;
  /** Tells only what has changed, and measures only then. */
  chrome(kind: HintPlace, isOn: boolean): void;
}

/**
 * A mode that isn't listed here is logged as 'immersive'.
 */
const CHROME: Record<string, string> = { minimal: 'cream', color: 'shell', image: 'shell' };

/**
 * Each find gives the facts to log when its condition holds, and false when it doesn't: the first
 * while the question is open, the second while nothing is being recorded.
 */
const ALOUD_CHECKS: SelfCheck<{ question: HTMLElement; isRecording(): boolean }>[] = [
  {
    probe: 'player.aloud.sheet',
    key: 'sheet',
    find: ({ question }) => !question.hidden && { reason: 'open', recOpen: 1 },
  },
  {
    probe: 'player.aloud.rec',
    find: ({ isRecording }) => !isRecording() && { reason: 'skip', pendingRec: 0 },
  },
];

const isOverNative = () => flag(document.documentElement.classList.contains('lmr-native-sheet-open'));

/**
 * The cheap test comes first, so a hidden element costs no style lookup. Opacity is the element's
 * own: a see-through parent goes unnoticed. A parent with display none shows up as '0sz', since
 * the element then measures 0 by 0. The smaller side decides, so 200 by 1 is '0sz' as well.
 */
function visibilityOf(element: HTMLElement): string {
  if (element.hidden) return 'hid';
  const { display, visibility, opacity } = getComputedStyle(element);
  if (display === 'none' || visibility === 'hidden') return 'css';
  if (opacity === '0') return 'op0';
  return Math.min(element.offsetWidth, element.offsetHeight) > 1 ? 'on' : '0sz';
}

interface Reading {
  isAlong(): boolean;
  /** What the reader says will be kept. */
  isRecording(): boolean;
}

/**
 * The probes share a little state: a counter that keeps their keys apart, the number of armings
 * under way with the start of the latest, and what chrome was last told. Whether the reader is
 * reading along or recording is asked afresh for each probe that needs it.
 */
export function createReadingProbes(state: PageState, { isAlong, isRecording }: Reading): ReadingProbes {
  const { core, els } = state;
  const measured = {
    hintS: els.followReadHint,
    hintL: els.followReadHintLong,
    hintLand: els.followReadHintLand,
    exitS: els.btnFollowExit,
    exitL: els.btnFollowExitLong,
    exitLand: els.btnFollowExitLand,
    study: els.btnStudy,
    sleep: els.btnSleep,
    myRead: els.btnMyRead,
  };
  let seq = 0;
  // A count and not a flag, because a second choice may come while the first is still being worked
  // through. When one of the two ends, 1 is left and taps still say that arming goes on.
  let armings = 0;
  let armingSince = 0;
  let shown = { mode: '', kind: '', isOn: false };

  const common = () => ({ pendingRec: flag(isRecording()), classOn: isOverNative() });

  // The time since arming began is added only while something is arming. The caller's facts are
  // spread last, so they replace a field of the same name.
  function tap(src: string, entered: boolean, facts?: ProbeExtra): void {
    const wall = Date.now();
    const host = flag(state.panel.classList.contains('lmr-native-sheet-host'));
    const sheets = { recHid: flag(els.followRecSheet.hidden), dimHid: flag(els.dim.hidden), host };
    const stage = { on: flag(isAlong()), entered: flag(entered), arming: flag(armings), ...common() };
    const about = { src, wall, ...(armings && { ms: wall - armingSince }), key: `tap:${++seq}:${wall}` };
    probe('follow-read.tap', { reason: entered ? 'in' : 'out', ...about, ...stage, ...sheets, ...facts });
  }

  // Whether the timer should be hidden depends on isOn, so the same sight has two names: hidden is
  // 'sleep-hid' during a reading and 'sleep-off-missing' outside one.
  function noteSleepKey(kind: HintPlace, isOn: boolean): void {
    const { hidden } = els.btnSleep;
    const [ifHidden, ifShown] = isOn
      ? ['sleep-hid', 'sleep-on-follow']
      : ['sleep-off-missing', 'sleep-shown'];
    const exitOn = flag([measured.exitS, measured.exitL, measured.exitLand].some(exit => !exit.hidden));
    void window.LmrRepairDanRound?.noteSleep(els.btnSleep, {
      reason: hidden ? ifHidden : ifShown,
      exitClock: 0,
      on: flag(isOn),
      kind,
      sleepHid: flag(hidden),
      sleepVis: flag(!hidden),
      exitOn,
      key: `sleep:${flag(isOn)}:${kind}:${++seq}`,
    });
  }

  return {
    tap,
    enter(reason, facts) {
      const about = { cueN: state.lyrics.getCues().length, src: core.getPlaybackSource(), ...common() };
      // Here the facts come after the key and may replace it. In armed the key comes last and
      // can't be replaced.
      probe('follow-read.enter', { reason, ...about, key: `enter:${++seq}:${heldId(core)}`, ...facts });
    },
    ask(choice) {
      // The choices 'allow' and 'no-cues' carry the time in their key, so a later one has a new
      // key. The others repeat the same key each time.
      probe('follow-read.ask', {
        reason: 'ok',
        choice,
        rec: flag(choice === 'allow'),
        sheetRel: 1,
        key: ['allow', 'no-cues'].includes(choice)
          ? `${choice}:${Date.now()}`
          : choice === 'sheet'
            ? 'sheet-open'
            : choice,
      });
    },
    // The first tap is sent before the count goes up, so it says 'arming' only if an earlier run
    // is still going. In that case a busy tap follows, and both runs go on. An error from the
    // steps is logged and goes no further: the promise resolves all the same, so the caller can't
    // learn of the failure from it.
    async arming(way, steps) {
      tap(`pick-${way}`, false, { next: 'enter' });
      if (armings) tap(`${way}-busy`, false, { next: 'restart' });
      armings++;
      armingSince = Date.now();
      try {
        await steps();
      } catch (error) {
        tap(`${way}-throw`, false, { next: 'err', err: messageOf(error).slice(0, 80) });
      }
      // Reached after a failure too, because the catch above swallows the error. Without it later
      // taps would go on reporting an arming.
      armings--;
    },
    warm: reason => probe('follow-read.warm', { reason, workId: heldId(core), key: `warm:${reason}` }),
    armed(key, facts) {
      const workId = heldId(core);
      const about = { seek: 0, workId, src: core.getPlaybackSource(), on: flag(isAlong()) };
      probe('follow-read.arm', { reason: 'ok', ...about, ...facts, key: `${key}:${workId}` });
    },
    // The place is the one last given to chrome, or empty if chrome was never called.
    left() {
      const about = { rel: 1, kind: shown.kind, sleepHid: flag(els.btnSleep.hidden), wall: Date.now() };
      probe('follow-read.off', { reason: 'ok', ...about, key: `off-rel:${++seq}` });
    },
    exit(reason) {
      const [src, key] = reason === 'btn' ? ['exit-btn', 'exit'] : ['toggle', 'exit-off'];
      probe('follow-read.exit', { reason, src, wall: Date.now(), ...common(), key: `${key}:${++seq}` });
    },
    checkAloud: isOn => void runChecks(ALOUD_CHECKS, { question: els.followRecSheet, isRecording }, isOn),
    // The new state is stored before anything is compared with the old one, so the early return
    // loses nothing. A change of isOn gets a probe of its own and is measured even if mode and
    // place are the same.
    chrome(kind, isOn) {
      const before = shown;
      const mode = state.modeRegistry.getModeId();
      shown = { mode, kind, isOn };
      if (isOn !== before.isOn) {
        probe('follow-read.chrome', { reason: 'transport-lock', lock: flag(isOn), key: 'transport-lock' });
      } else if (mode === before.mode && kind === before.kind) return;
      noteSleepKey(kind, isOn);
      // The first call has no mode before it, so it counts as 'hint' and not as a change of mode.
      const reason = before.mode && mode !== before.mode ? 'mode' : 'hint';
      // Measuring waits for the next frame, so changes to the page made right after this call are
      // seen too. Mode and place are those of the call, but isAlong is asked in the frame.
      requestAnimationFrame(() => {
        const flags = Object.entries(measured).map(([name, element]) => [name, visibilityOf(element)]);
        const about = {
          mode,
          chrome: CHROME[mode] ?? 'immersive',
          kind,
          follow: flag(isAlong()),
          followBtn: 'miss',
          wall: Date.now(),
        };
        const key = `wch:${mode}:${kind}:${flag(isOn)}`;
        probe('follow-read.chrome', { reason, ...about, ...Object.fromEntries(flags), key });
      });
    },
  };
}
