/** Reading along with the recorded voice, and reading aloud: what only a reader needs. */
import { accountId } from '../../kernel/account';
import { onAccountChange } from '../../kernel/page-events';
import { flag } from '../../kernel/probe';
import type { PageParts, PageState } from '../full/page-state';
import { hushBackground } from '../mode/hush-background';
import { onChoice } from '../sheets/page-sheet';
import type { OwnReading } from './own-reading';
import { createReadAlong } from './read-along';
import { createReadAloud } from './read-aloud';
import { createReadingHints } from './reading-hints';
import { createReadingProbes } from './reading-probes';
import { createRecorder } from './recorder';
import { createTakeSaver, STILL_SAVING } from './take-saver';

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
  /** Ends at once, and keeps nothing. */
  drop(): void;
  /** The main key means something else to a reader. True when there is nothing more to do. */
  pressPlay(): boolean;
  /** The second at which the words stay while the reader speaks. */
  onTime(seconds: number): number | undefined;
  onEnded(): void;
  /** True while the page can't close for a recording. `close` runs once it is decided. */
  holdsPage(close: () => void): boolean;
  hideQuestion(): void;
}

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
    onSaved: () => void own.look(),
    async showPage() {
      if (!state.isOpen) await parts.layer.show();
    },
  });
  const log = createReadingProbes(state, {
    isAlong: (): boolean => along.isOn(),
    isRecording: (): boolean => along.isRecording() || aloud.isOn(),
  });
  const onTurn = (durationMs: number) => hints.runDown(durationMs);
  const helpers = { recorder, saver, log, onChange, onTurn, onCountdown: own.count };
  const along = createReadAlong(state, helpers);
  const aloud = createReadAloud(state, { ...helpers, setPlayGain: gain => parts.playKey.setPlayGain(gain) });
  const hints = createReadingHints(state, along, aloud);
  onChoice(els.followRecSheet, along.question);
  onChoice(els.followSaveSheet, saver.question);

  const isOn = () => along.isOn() || aloud.isOn();

  function sync(): void {
    const place = parts.follow.hintPlace();
    hints.paint(place);
    own.paint();
    log.chrome(place, isOn());
    // The microphone would take it up.
    if (along.isRecording() || aloud.isOn()) hushBackground();
  }

  function onChange(): void {
    sync();
    parts.playKey.paintMainPlayBtn();
  }

  function drop(): void {
    aloud.drop();
    along.drop();
    onChange();
  }

  function exit(): void {
    if (aloud.isOn()) return aloud.leave();
    const wasOn = along.isOn();
    along.leave();
    if (wasOn) log.exit('btn');
  }

  // Another account must not get the voice of the one before.
  onAccountChange(() => {
    if (accountId() && recorder.speaker() && accountId() !== recorder.speaker()) drop();
  });

  return {
    isOn,
    sync,
    drop,
    exit,
    isRecording: () => aloud.isOn() || (along.isRecording() && along.isPausing()),
    holdsTake: () => saver.isBusy() || aloud.isRecording() || along.isRecording(),
    readAlong() {
      log.enter('study-read', { src: 'study' });
      if (aloud.isOn()) return aloud.leave();
      // It may still be waiting for the microphone.
      aloud.drop();
      const isOn = along.isOn();
      const [reason, next] = isOn ? ['tap-on', 'toggle'] : ['tap-off', 'sheet'];
      log.tap('click', isOn, { reason, next, already: flag(isOn) });
      if (!isOn) return along.ask();
      if (along.isClosing()) log.tap('closing', true, { next: 'leave-closing' });
      along.leave();
      log.tap('after-toggle', false, { next: 'toggled' });
    },
    readAloud() {
      if (aloud.isOn()) return aloud.leave();
      log.enter('study-aloud', { src: 'study' });
      // What was recorded so far is decided on first.
      along.leave(() => void aloud.enter());
    },
    pressPlay() {
      if (!isOn()) return false;
      if (saver.isBusy()) {
        onToast(STILL_SAVING);
        return true;
      }
      if (along.isOn()) {
        if (!core.getState().playing) along.restart();
        return false;
      }
      aloud.toggleRecording();
      return true;
    },
    onTime: along.onTime,
    onEnded: along.onEnded,
    holdsPage(close) {
      // An upload goes on without the page, and brings it back if it fails.
      if (saver.isSaving()) drop();
      else if (saver.isBusy()) {
        saver.redirect(() => {
          drop();
          close();
        });
        return true;
      }
      const recording = [aloud, along].find(reading => reading.isRecording());
      if (recording) recording.finish(close);
      else aloud.leave();
      return Boolean(recording);
    },
    hideQuestion: along.question.hideNow,
  };
}
