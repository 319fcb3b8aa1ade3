/** What the log hears of how a reading is entered, and of what it shows. */
import { flag, probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import type { HintPlace } from './follow-read-part';

export interface ReadingProbes {
  enter(reason: string, facts?: ProbeExtra): void;
  ask(choice: 'sheet' | 'allow' | 'deny' | 'no-cues' | 'sheetRel'): void;
  tap(src: string, entered: boolean, facts?: ProbeExtra): void;
  /** Tells only what has changed, and measures only then. */
  chrome(kind: HintPlace, isOn: boolean): void;
}

const CHROME: Record<string, string> = { minimal: 'cream', color: 'shell', image: 'shell' };

const isOverNative = () => flag(document.documentElement.classList.contains('lmr-native-sheet-open'));

function visibilityOf(element: HTMLElement): string {
  if (element.hidden) return 'hid';
  const { display, visibility, opacity } = getComputedStyle(element);
  if (display === 'none' || visibility === 'hidden') return 'css';
  if (opacity === '0') return 'op0';
  return Math.min(element.offsetWidth, element.offsetHeight) > 1 ? 'on' : '0sz';
}

export function createReadingProbes(state: PageState, isRecording: () => boolean): ReadingProbes {
  const { core, els } = state;
  const measured = {
    ...{ hintS: els.followReadHint, hintL: els.followReadHintLong, hintLand: els.followReadHintLand },
    ...{ exitS: els.btnFollowExit, exitL: els.btnFollowExitLong, exitLand: els.btnFollowExitLand },
    ...{ study: els.btnStudy, sleep: els.btnSleep, myRead: els.btnMyRead },
  };
  let seq = 0;
  let shown = { mode: '', kind: '', isOn: false };

  const common = () => ({ pendingRec: flag(isRecording()), classOn: isOverNative() });

  /** The way out takes the place of the sleep key. */
  function reportSleepKey(): void {
    const { kind, isOn } = shown;
    const { hidden } = els.btnSleep;
    const { width, top } = els.btnSleep.getBoundingClientRect();
    const [gone, there] = isOn ? ['sleep-hid', 'sleep-on-follow'] : ['sleep-off-missing', 'sleep-shown'];
    const exitOn = flag([measured.exitS, measured.exitL, measured.exitLand].some(exit => !exit.hidden));
    probe('follow-read.sleep', {
      ...{ reason: hidden ? gone : there, exitClock: 0, on: flag(isOn), kind, exitOn },
      ...{
        sleepHid: flag(hidden),
        sleepVis: flag(!hidden),
        sleepW: Math.round(width),
        sleepT: Math.round(top),
      },
      key: `sleep:${flag(isOn)}:${kind}:${++seq}`,
    });
  }

  return {
    enter(reason, facts) {
      const about = { cueN: state.lyrics.getCues().length, src: core.getPlaybackSource(), ...common() };
      probe('follow-read.enter', { reason, ...about, key: `enter:${++seq}:${heldId(core)}`, ...facts });
    },
    ask(choice) {
      probe('follow-read.ask', {
        reason: 'ok',
        choice,
        rec: flag(choice === 'allow'),
        sheetRel: 1,
        key: choice,
      });
    },
    tap(src, entered, facts) {
      const wall = Date.now();
      const sheets = { recHid: flag(els.followRecSheet.hidden), dimHid: flag(els.dim.hidden), ...common() };
      const about = { src, entered: flag(entered), wall, ...sheets, key: `tap:${++seq}:${wall}` };
      probe('follow-read.tap', { reason: entered ? 'in' : 'out', ...about, ...facts });
    },
    chrome(kind, isOn) {
      const before = shown;
      const mode = state.modeRegistry.getModeId();
      shown = { mode, kind, isOn };
      if (isOn !== before.isOn) {
        probe('follow-read.chrome', { reason: 'transport-lock', lock: flag(isOn), key: 'transport-lock' });
        requestAnimationFrame(reportSleepKey);
      } else if (mode === before.mode && kind === before.kind) return;
      const reason = before.mode && mode !== before.mode ? 'mode' : 'hint';
      requestAnimationFrame(() => {
        const flags = Object.entries(measured).map(([name, element]) => [name, visibilityOf(element)]);
        const about = {
          mode,
          chrome: CHROME[mode] ?? 'immersive',
          kind,
          follow: flag(isOn),
          wall: Date.now(),
        };
        const key = `wch:${mode}:${kind}:${flag(isOn)}`;
        probe('follow-read.chrome', { reason, ...about, ...Object.fromEntries(flags), key });
      });
    },
  };
}
