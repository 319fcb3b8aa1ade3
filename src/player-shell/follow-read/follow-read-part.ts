/** Reading along, reading aloud and the user's own recordings, as far as the player's page asks for them. */
import type { ProbeExtra } from '../../kernel/probe-channel';
import type { PageState } from '../full/page-state';

/** What a pause's recording came to; fields differ from recorder to recorder. */
export type RecordedPart = ProbeExtra & { cueI?: number; skipped?: boolean; targetBytes?: number };

export interface FollowReadRecorder {
  pauseStart(cue: number, durationMs: number, gen: number): Promise<RecordedPart>;
  pauseStop(gen: number): Promise<RecordedPart>;
  discard(): Promise<unknown>;
}

export interface FollowReadPart {
  /** The hints, the way out and the locked transport. */
  syncFollowReadHint(): void;
  /** Which of the three hints the layout has room for. */
  followHintKind(): 'short' | 'long' | 'land';
  /** Seconds left of the last sentence; 0 takes the countdown away. */
  paintFollowCount(seconds: number): void;
  probeFollowChrome(source: string): void;
  exitFollowRead(): void;

  /** Leaves reading along when it is on, else asks whether to record. */
  askFollowReadRec(): void;
  pickFollowRec(act: string): void;
  closeFollowRec(): void;
  hideFollowRecNow(): void;

  followRecPlug(): FollowReadRecorder | null;
  acceptFollowRec(phase: string, facts: ProbeExtra): void;
  /** Asks whether to keep a recording if there is one, and then goes on. */
  maybeAskSaveRec(done: () => void): void;
  pickFollowSave(act: string): void;
  hideFollowSaveUi(): void;
  rearmFollowPass(): void;

  beginFollowOrAloud(aloud: boolean): void;
  leaveReadAloudMode(): void;
  startReadAloudRec(): void;
  stopReadAloudRec(save: boolean): void;

  toggleMyRead(): void;
  syncMyReadFab(): void;
  lockMainPlayForMyRead(): void;
}

/** This app can't read along yet: whoever asks for it is told so, and the page goes on without. */
export function createFollowReadPart({ onToast }: PageState): FollowReadPart {
  const refuse = () => onToast('请更新 App');
  const nothing = () => {};
  return {
    syncFollowReadHint: nothing,
    followHintKind: () => 'short',
    paintFollowCount: nothing,
    probeFollowChrome: nothing,
    exitFollowRead: refuse,
    askFollowReadRec: refuse,
    pickFollowRec: refuse,
    closeFollowRec: nothing,
    hideFollowRecNow: nothing,
    followRecPlug: () => null,
    acceptFollowRec: nothing,
    maybeAskSaveRec: done => done(),
    pickFollowSave: refuse,
    hideFollowSaveUi: nothing,
    rearmFollowPass: nothing,
    beginFollowOrAloud: refuse,
    leaveReadAloudMode: nothing,
    startReadAloudRec: refuse,
    stopReadAloudRec: nothing,
    toggleMyRead: refuse,
    syncMyReadFab: nothing,
    lockMainPlayForMyRead: nothing,
  };
}
