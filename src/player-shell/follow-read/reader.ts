/** Reading along with the recorded voice, and reading aloud: what only a reader needs. */
import { accountId } from '../../kernel/account';
import { onAccountChange } from '../../kernel/page-events';
import { flag } from '../../kernel/probe';
import { sameWork, type WorkTrack } from '../../kernel/work';
import type { PlaybackSource } from '../core/player-types';
import type { PageParts, PageState } from '../full/page-state';
import { onChoice } from '../sheets/page-sheet';
import { createKeepAwake } from './keep-awake';
import type { OwnReading } from './own-reading';
import { createReadAlong } from './read-along';
import { createReadAloud } from './read-aloud';
import { createReadingHints } from './reading-hints';
import { createReadingProbes, type ReadingProbes } from './reading-probes';
import { createRecorder, type Recorder } from './recorder';
import { createTakeSaver, reportNothingToSave, STILL_SAVING, type TakeSaver } from './take-saver';

export interface Reader {
  /** Reading along or aloud. */
  isOn(): boolean;
  /** The reader is being recorded, or is about to be. */
  isRecording(): boolean;
  /** A take is being recorded, asked about or saved: it would go with the page. */
  holdsTake(): boolean;
  /** The hints, the way out and the locked transport. */
  sync(): void;
  /** Whoever reads along or aloud leaves that; else it begins. */
  readAlong(): void;
  readAloud(): void;
  exit(): void;
  /** Another work is to sound, or the user's own recording. */
  giveWay(): void;
  /** The main key means something else to a reader. True when there is nothing more to do. */
  pressPlay(): boolean;
  /** The second at which the words stay while the reader speaks. */
  onTime(seconds: number): number | undefined;
  onEnded(): void;
  /** True while the page can't close for a recording. `close` runs once it is decided. */
  holdsPage(close: () => void): boolean;
  hideQuestion(): void;
}

/** What reading along and reading aloud both work with. */
export interface ReadingHelpers {
  recorder: Recorder;
  saver: TakeSaver;
  log: ReadingProbes;
  onChange(): void;
  /** The reader is through, or can't go on. */
  leave(): void;
  /** Now the reader speaks, for so long. */
  onTurn(durationMs: number): void;
  /** The reading moves the player from now on. Nothing follows the end of the work, and no place in it counts. */
  takePlayer(): void;
  /** It stands where the listener left it. */
  returnPlayer(): void;
}

/** How people leave. A hidden page and a sleep timer are no exits: the reader finds their place again. */
type Exit =
  /** "关闭跟读", "关闭朗读", the study menu, the main key, the end of the text, a lost microphone. */
  | 'done'
  /** The player's key, Back, a tab or a short video: the page waits for the answer. */
  | 'page'
  /** A search hit, a row of the playlist, "我的跟读": it sounds at once, and the question comes over it. */
  | 'sound'
  /** Another account has come. */
  | 'account';

export function createReader(state: PageState, parts: PageParts, own: OwnReading): Reader {
  const { core, els, onToast } = state;
  const recorder = createRecorder({
    onVoice: level => els.btnPlay.style.setProperty('--lmr-voice', level.toFixed(2)),
    onRefused() {
      aloud.onRefused();
      along.onRefused();
    },
  });
  const saver = createTakeSaver(state, recorder, {
    async showPage() {
      if (!state.isOpen) await parts.layer.show();
    },
    holdsVoice: (): boolean => (aloud.isRecording() || along.isRecording()) && recorder.hasSound(),
  });
  const log = createReadingProbes(state, {
    isAlong: (): boolean => along.isOn(),
    isRecording: (): boolean => along.isRecording() || aloud.isOn(),
  });
  const onTurn = (durationMs: number) => hints.runDown(durationMs);
  const leave = () => void leaveBy('done');
  const keepAwake = createKeepAwake();
  /** Where the listener was. */
  let place: { track: WorkTrack | null; source: PlaybackSource; seconds: number; inWork: number } | null =
    null;
  const helpers = {
    ...{ recorder, saver, log, onChange, leave, onTurn, onCountdown: own.count },
    takePlayer() {
      const { track, currentTime } = core.getState();
      place ??= { track, source: core.getPlaybackSource(), seconds: currentTime, inWork: core._workTime };
      core.setHoldEnded(true);
    },
    returnPlayer,
  };
  const along = createReadAlong(state, helpers);
  const aloud = createReadAloud(state, { ...helpers, setPlayGain: gain => parts.playKey.setPlayGain(gain) });
  const hints = createReadingHints(state, along, aloud);
  onChoice(els.followRecSheet, along.question);
  onChoice(els.followSaveSheet, saver.question);

  const isOn = () => along.isOn() || aloud.isOn();

  function returnPlayer(): void {
    if (!place) return;
    const { track, source, seconds, inWork } = place;
    place = null;
    // Whoever reads along turns from a recording of their own to the work.
    if (sameWork(core.getState().track, track)) {
      core.seek(core.getPlaybackSource() === source ? seconds : inWork);
    }
    core.setHoldEnded(false);
  }

  function sync(): void {
    const place = parts.follow.hintPlace();
    hints.paint(place);
    own.paint();
    keepAwake(isOn());
    log.chrome(place, isOn());
  }

  function onChange(): void {
    sync();
    parts.playKey.paintMainPlayBtn();
  }

  /** False when there is nothing to decide. Else `then` runs once it is decided. */
  function leaveBy(exit: Exit, then?: () => void): boolean {
    const [wasAlong, wasAloud] = [along.isOn(), aloud.isOn()];
    // Also who only waits for the microphone leaves.
    const take = [along.stop(), aloud.stop()].find(Boolean);
    returnPlayer();
    if (!wasAlong && !wasAloud && !saver.isBusy()) return false;
    // Nobody hears it, but it may have been started from the lock screen.
    if (wasAloud && exit !== 'sound') void core.pause();
    onChange();
    if (wasAlong && exit === 'done') {
      log.enter('off', { wasOn: 1, on: 0 });
      log.left();
      log.exit('toggle-off');
      onToast('已退出跟读');
    }
    if (saver.isBusy()) {
      // An upload goes on without the page, and brings it back if it fails.
      if (!then || saver.isSaving()) return false;
      saver.redirect(then);
      return true;
    }
    // Whoever has said something is asked whether to keep it.
    if (take) {
      saver.ask(take, () => then?.());
      return true;
    }
    if (wasAlong) reportNothingToSave('no-pending');
    saver.discard();
    return false;
  }

  onAccountChange(() => {
    if (accountId() && recorder.speaker() && accountId() !== recorder.speaker()) leaveBy('account');
  });

  return {
    isOn,
    sync,
    giveWay: () => void leaveBy('sound'),
    exit() {
      const wasAlong = along.isOn();
      leave();
      if (wasAlong) log.exit('btn');
    },
    isRecording: () => aloud.isOn() || (along.isRecording() && along.isPausing()),
    holdsTake: () => saver.isBusy() || aloud.isRecording() || along.isRecording(),
    readAlong() {
      log.enter('study-read', { src: 'study' });
      if (aloud.isOn()) return leave();
      // It may still be waiting for the microphone.
      aloud.stop();
      const isOn = along.isOn();
      const [reason, next] = isOn ? ['tap-on', 'toggle'] : ['tap-off', 'sheet'];
      log.tap('click', isOn, { reason, next, already: flag(isOn) });
      if (!isOn) return along.ask();
      if (along.isClosing()) log.tap('closing', true, { next: 'leave-closing' });
      leave();
      log.tap('after-toggle', false, { next: 'toggled' });
    },
    readAloud() {
      if (aloud.isOn()) return leave();
      log.enter('study-aloud', { src: 'study' });
      const enter = () => void aloud.enter();
      // What was recorded so far is decided on first.
      if (!along.isOn() || !leaveBy('done', enter)) enter();
    },
    pressPlay() {
      if (!isOn()) return false;
      if (saver.isBusy()) {
        onToast(STILL_SAVING);
        return true;
      }
      if (along.isOn()) return !core.getState().playing && !along.restart();
      aloud.toggleRecording();
      return true;
    },
    onTime: along.onTime,
    onEnded: along.onEnded,
    holdsPage: close => leaveBy('page', close),
    hideQuestion: along.question.hideNow,
  };
}
