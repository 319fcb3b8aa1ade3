import type { ScreenActions } from '../../kernel/native-bridge';
import { type PlayerPhase, playerPhases } from '../../kernel/player-phase';
import type { ScreenChecks } from '../accept/checks';

/** What the page knows of the phone's own player screen. */
const state = {
  /** When the last opening began; 0 before the first. */
  nativePerfOpenAt: 0,
  /** Hears that the screen has slid in. */
  onSheetIn: () => {},
  /** A mode that was picked on the screen is being put up. */
  nativeModeHandoff: false,
  /** The layers of the page that lie over the screen. */
  nativeSuspendKeys: new Set<string>(),
  nativeFakeLandscape: false,
  lastNativeUiPushKey: '',
  nativeActionChrome: {
    favorited: false,
    downloaded: false,
    commentCount: 0,
    study: false,
    followRead: false,
    followRec: false,
    followArmed: false,
    followPause: false,
    followAloud: false,
    myRead: false,
    followCount: 0,
    myReadPlaying: false,
    myReadLock: false,
  } as ScreenActions,
  nativeFxPushTimer: 0,
  nativeAmbientOn: false,
  nativeEffectOn: false,
  nativeGifPinned: false,
  /** The work whose texts were asked for last, and whether they are still on their way. */
  lyricsFetchId: '',
  lyricsFetchWait: false,
  /** Numbers the records of web sheets. */
  sheetRecords: 0,
};

export type ScreenState = typeof state;

/** The checks only record, so they load late and only where there is a screen. */
export const env: ScreenState & { checks?: ScreenChecks } = state;

let opening = new AbortController();

/** What is under way for the present opening stops when this is aborted. */
export const openingSignal = (): AbortSignal => opening.signal;

export function setScreenPhase(phase: PlayerPhase): void {
  if (phase === 'rising') opening = new AbortController();
  else if (phase !== 'open') opening.abort();
  playerPhases().screen = phase;
}
