/** Tells the reader whose turn it is, offers the way out, and locks the keys that would lose the place. */
import type { PageState } from '../full/page-state';
import type { ReadAlong } from './read-along';
import type { ReadAloud } from './read-aloud';

export type HintPlace = 'short' | 'long' | 'land';

interface Hint {
  text: string;
  /** Something is recorded, or will be. */
  isRed: boolean;
}

function hintOf(along: ReadAlong, aloud: ReadAloud, playing: boolean): Hint | null {
  if (aloud.isOn()) return { text: aloud.isRecording() ? '录制中' : '请点击录制键，开始录制', isRed: true };
  if (!along.isOn()) return null;
  const isRed = along.isRecording();
  if (along.isPausing()) return { text: isRed ? '录制中' : '跟读中', isRed };
  if (playing) return { text: '范读中', isRed: false };
  return { text: isRed ? '请点击播放，开始跟读录制' : '请点击播放，开始跟读', isRed };
}

export function paintReading(state: PageState, along: ReadAlong, aloud: ReadAloud, place: HintPlace): void {
  const { core, els } = state;
  const hint = hintOf(along, aloud, core.getState().playing);
  const places = {
    short: [els.followReadHint, els.btnFollowExit],
    long: [els.followReadHintLong, els.btnFollowExitLong],
    land: [els.followReadHintLand, els.btnFollowExitLand],
  } as const;
  for (const [name, [line, exit]] of Object.entries(places)) {
    const isHere = hint !== null && name === place;
    line.hidden = !isHere;
    line.setAttribute('aria-hidden', String(!isHere));
    line.textContent = hint?.text ?? '';
    line.classList.toggle('is-rec', hint?.isRed ?? false);
    exit.hidden = !isHere;
    exit.lastChild!.textContent = aloud.isOn() ? '关闭朗读' : '关闭跟读';
  }
  // The way out takes the place of the timer.
  els.btnSleep.hidden = hint !== null;
  for (const key of [els.btnPrev, els.btnNext, els.seek]) key.toggleAttribute('disabled', hint !== null);

  window.LumoraNativeApp?.setNativeActionChrome?.({
    followRead: hint !== null,
    followRec: aloud.isOn() || (along.isRecording() && along.isPausing()),
    followArmed: hint !== null && (aloud.isOn() || along.isRecording()),
    followPause: aloud.isOn() ? aloud.isRecording() : along.isPausing(),
    followAloud: aloud.isOn(),
  });
}
