/** Reading along: the player pauses after each sentence, and what the reader says then is recorded. */
import type { FollowReadCallbacks } from '../../kernel/awaited';
import { probe } from '../../kernel/probe';
import type { PageParts, PageState } from './page-state';

/** When a sentence's length is not known. */
const PAUSE_MS = 400;

/**
 * The callbacks share `state.recGen`: a start and a stop both raise it before they call the
 * recorder, so that an answer can be matched to the newest request.
 */
export function followPauses(state: PageState, parts: PageParts): FollowReadCallbacks {
  // Goes into each report's key, so that two reports on the same cue differ: cue 2 may give `s2:1`
  // first and `s2:4` later.
  let told = 0;
  const report = (reason: string, key: string, facts: object) =>
    probe('follow-read.part', { reason, ...facts, key: `${key}:${++told}` });

  function repaint(): void {
    parts.follow.syncFollowReadHint();
    parts.playKey.paintMainPlayBtn();
  }

  async function record(cueI: number, durationMs: number): Promise<void> {
    const recorder = parts.follow.followRecPlug();
    if (!recorder) return;
    const gen = ++state.recGen;
    const playing = Number(state.core.getState().playing);
    // Told before the recorder answers, so the page knows of the pause even while the start is
    // pending.
    parts.follow.acceptFollowRec('pause', { cueI, durationMs, playing, gen });
    try {
      const { skipped, targetBytes, granted, path, dir } = await recorder.pauseStart(cueI, durationMs, gen);
      const part = { target: targetBytes, granted, path, dir, gen, skipped: skipped ? 1 : 0 };
      report(skipped ? 'start-skip' : 'start', `s${cueI}`, { cueI, durationMs, ...part });
    } catch {
      parts.follow.acceptFollowRec('fail', { cueI, reason: 'start' });
    }
  }

  async function stopRecording(): Promise<void> {
    const recorder = parts.follow.followRecPlug();
    if (!recorder) return;
    const gen = ++state.recGen;
    parts.follow.acceptFollowRec('play', { gen });
    try {
      const part = await recorder.pauseStop(gen);
      // `gen` is read again after the wait and overrides the one in `part`; it is higher than the
      // number sent if another start or stop came meanwhile.
      report('stop', `e${part.cueI ?? ''}`, {
        ...part,
        gen: state.recGen,
        next: 'wait-hasParts-or-next-cue',
      });
    } catch {
      // A stop isn't told its cue, hence -1.
      parts.follow.acceptFollowRec('fail', { cueI: -1, reason: 'stop' });
    }
  }

  return {
    onPauseBegin(cueI, length) {
      // 1234.6 becomes 1235; zero, a negative length or NaN gives 400.
      const durationMs = length > 0 ? Math.round(length) : PAUSE_MS;
      const pendingRec = Number(state.pendingRec);
      // While a finished session is being saved, a pause is only reported: it neither records nor
      // repaints.
      if (state.followRecSaving) return report('save-busy', `busy${cueI}`, { cueI, durationMs, pendingRec });
      if (state.pendingRec) void record(cueI, durationMs);
      else report('unarmed', `u${cueI}`, { cueI, durationMs, pendingRec });
      repaint();
    },
    onPauseEnd() {
      if (state.pendingRec) void stopRecording();
      repaint();
    },
    onLastTick: seconds => parts.follow.paintFollowCount(seconds),
    onSessionEnd() {
      // Set before the hint is painted and the question asked, because `onPauseBegin` refuses to
      // record from here on.
      state.followRecSaving = true;
      parts.follow.syncFollowReadHint();
      parts.follow.paintFollowCount(0);
      parts.playKey.paintMainPlayBtn();
      parts.follow.maybeAskSaveRec(parts.follow.rearmFollowPass);
    },
  };
}
