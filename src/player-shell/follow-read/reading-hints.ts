/** Tells the reader whose turn it is, offers the way out, and locks the keys that would lose the place. */
import { flag, probe } from '../../kernel/probe';
import type { PageState } from '../full/page-state';
import type { HintPlace } from './follow-read-part';
import type { ReadAlong } from './read-along';
import type { ReadAloud } from './read-aloud';

export interface ReadingHints {
  paint(place: HintPlace): void;
  /** The reader's turn begins: its hint runs out with it. */
  runDown(durationMs: number): void;
}

interface Hint {
  text: string;
  /** Something is recorded, or will be. */
  isRed: boolean;
  /** Now the reader speaks. */
  isTurn?: boolean;
}

/**
 * The second keyframe squeezes the bar to no width. No fill is set, so after the duration the bar
 * goes back to its own style.
 */
const RUN_DOWN = [{ transform: 'none' }, { transform: 'scaleX(0)' }];

export function createReadingHints(state: PageState, along: ReadAlong, aloud: ReadAloud): ReadingHints {
  const { core, els } = state;
  const places = {
    short: [els.followReadHint, els.btnFollowExit],
    long: [els.followReadHintLong, els.btnFollowExitLong],
    land: [els.followReadHintLand, els.btnFollowExitLand],
  } as const;
  const lines = Object.values(places).map(([line]) => line);

  // It starts as 'off', so painting without a hint before the first one logs nothing.
  let told = 'off';

  // The key joins the place with a phase: a recorded turn in 'short' gives 'short-rec', an
  // unrecorded one 'short-echo', and outside a turn it is 'short-fan' while the player plays, else
  // 'short-wait'. The same key twice in a row is logged once, even if the text has changed
  // between.
  function report(kind: HintPlace, hint: Hint | null): void {
    const turn = hint?.isRed ? 'rec' : 'echo';
    const phase = hint?.isTurn ? turn : core.getState().playing ? 'fan' : 'wait';
    const key = hint ? `${kind}-${phase}` : 'off';
    if (key === told) return;
    told = key;
    const [land] = places.land;
    const shown = { on: flag(hint), rec: flag(hint?.isRed), copy: hint?.text ?? '' };
    probe('player.follow-read.hint', {
      reason: key,
      key,
      kind,
      ...shown,
      landHid: flag(land.hidden),
      landTr: land.hidden ? '' : getComputedStyle(land).transform.slice(0, 48),
    });
    if (hint) probe('follow-read.nav', { reason: 'ok', lock: 1, rate: 1, key: 'nav' });
  }

  // Reading aloud is asked first, so its hint wins if both are on. Null means that neither is, and
  // paint takes it as the sign to unlock the keys and bring the timer back.
  function hintNow(): Hint | null {
    if (aloud.isOn()) {
      const isTurn = aloud.isRecording();
      return { text: isTurn ? '录制中' : '请点击录制键，开始录制', isRed: true, isTurn };
    }
    if (!along.isOn()) return null;
    const isRed = along.isRecording();
    // This comes before the check on the player, so a turn is shown as the reader's whatever the
    // player says.
    if (along.isPausing()) return { text: isRed ? '录制中' : '跟读中', isRed, isTurn: true };
    // After a turn the phone's engine takes a moment to go on.
    if (core.getState().playing || !along.isResting()) return { text: '范读中', isRed: false };
    return { text: isRed ? '请点击播放，开始跟读录制' : '请点击播放，开始跟读', isRed };
  }

  return {
    paint(place) {
      const hint = hintNow();
      const isRed = hint?.isRed ?? false;
      const isTurn = hint?.isTurn ?? false;
      // All the places are painted each time, so a hint that moves from 'short' to 'land' is
      // hidden in the old place by the same call.
      for (const [name, [line, exit]] of Object.entries(places)) {
        const isHere = hint !== null && name === place;
        line.hidden = !isHere;
        line.setAttribute('aria-hidden', String(!isHere));
        line.textContent = hint?.text ?? '';
        exit.hidden = !isHere;
        // Only the last child node is rewritten, which leaves the nodes before it alone. The
        // button must have a child, or this throws.
        exit.lastChild!.textContent = aloud.isOn() ? '关闭朗读' : '关闭跟读';
      }
      for (const { classList } of [...lines, els.lyricsPanel, els.btnPlay, els.miniPlay]) {
        classList.toggle('is-rec', isRed);
        classList.toggle('is-turn', isTurn);
      }
      // The way out takes the place of the timer, which comes back as softly.
      els.btnSleep.hidden = hint !== null;
      if (hint) els.btnSleep.classList.add('is-follow-rise');
      for (const key of [els.btnPrev, els.btnNext, els.seek]) key.toggleAttribute('disabled', hint !== null);

      report(place, hint);
      // For reading along, followRec needs both a kept voice and a running turn, while followArmed
      // stays true between turns. Reading aloud sets both for as long as it is on.
      window.LumoraNativeApp?.setNativeActionChrome({
        followRead: hint !== null,
        followRec: aloud.isOn() || (along.isRecording() && along.isPausing()),
        followArmed: hint !== null && (aloud.isOn() || along.isRecording()),
        followPause: aloud.isOn() ? aloud.isRecording() : along.isPausing(),
        followAloud: aloud.isOn(),
      });
    },
    runDown(duration) {
      for (const line of lines) line.animate(RUN_DOWN, { duration, pseudoElement: '::before' });
    },
  };
}
