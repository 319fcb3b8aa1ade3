/** What the player's page knows of its reader: reading along, reading aloud, and what was recorded. */
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PageParts, PageState } from '../full/page-state';
import type { ChoiceSheet } from '../sheets/page-sheet';
import { createOwnReading } from './own-reading';
import { createReadAlong } from './read-along';
import { createReadAloud } from './read-aloud';
import { type HintPlace, paintReading } from './reading-hints';
import { createRecorder } from './recorder';
import { createTakeSaver } from './take-saver';

export interface FollowReadPart {
  /** Reading along or aloud. */
  isOn(): boolean;
  /** The reader is being recorded, or is about to be. */
  isRecording(): boolean;
  /** The hints, the way out and the locked transport. */
  sync(): void;
  hintPlace(): HintPlace;
  /** Whoever reads along or aloud leaves that; else it begins. */
  readAlong(): void;
  readAloud(): void;
  exit(): void;

  /** The main key means something else to a reader. True when there is nothing more to do. */
  pressPlay(): boolean;
  /** The second at which the words stand. */
  onTime(seconds: number): number;
  onEnded(): void;
  onTrack(track: WorkTrack | null): void;
  /** True while the page can't close for a recording. `close` runs once it is decided. */
  holdsPage(close: () => void): boolean;

  /** Whether to record, and whether to keep it. */
  readonly recording: ChoiceSheet;
  readonly saving: ChoiceSheet;
  toggleMyRead(): void;
}

export function createFollowReadPart(state: PageState, parts: PageParts): FollowReadPart {
  const { panel } = state;
  const own = createOwnReading(state);
  const recorder = createRecorder();
  const saver = createTakeSaver(state, recorder, () => void own.look());
  const helpers = { recorder, saver, onChange, onCountdown: own.count };
  const along = createReadAlong(state, helpers);
  const aloud = createReadAloud(state, { ...helpers, setPlayGain: gain => parts.playKey.setPlayGain(gain) });
  let workId = '';

  const isOn = () => along.isOn() || aloud.isOn();

  function hintPlace(): HintPlace {
    if (parts.viewport.isLandscapeViewport() || parts.viewport.isFakeLandscape()) return 'land';
    return panel.classList.contains('is-long-lyrics') ? 'long' : 'short';
  }

  function sync(): void {
    paintReading(state, along, aloud, hintPlace());
    own.paint();
  }

  function onChange(): void {
    sync();
    parts.playKey.paintMainPlayBtn();
  }

  function drop(): void {
    aloud.leave();
    along.drop();
    onChange();
  }

  return {
    isOn,
    sync,
    hintPlace,
    isRecording: () => aloud.isOn() || (along.isRecording() && along.isPausing()),
    readAlong() {
      if (aloud.isOn()) aloud.leave();
      else along.toggle();
    },
    readAloud() {
      if (aloud.isOn()) return aloud.leave();
      along.leave();
      void aloud.enter();
    },
    exit() {
      if (aloud.isOn()) aloud.leave();
      else along.leave();
    },
    pressPlay() {
      if (aloud.isOn()) aloud.toggleRecording();
      else if (along.isOn() && !state.core.getState().playing) along.restart();
      return aloud.isOn();
    },
    onTime: seconds => along.onTime(seconds) ?? seconds,
    onEnded: along.onEnded,
    onTrack(track) {
      const id = idOf(track);
      if (!id || id === workId) return;
      workId = id;
      if (isOn() || along.isRecording()) drop();
      void own.look();
    },
    holdsPage(close) {
      if (saver.isSaving()) drop();
      const recording = [aloud, along].find(reading => reading.isRecording());
      if (recording) recording.finish(close);
      else aloud.leave();
      return Boolean(recording);
    },
    recording: along.question,
    saving: saver.question,
    toggleMyRead: () => void own.toggle(drop),
  };
}
