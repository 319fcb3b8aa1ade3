/** The page's half of the phone's own player screen: the shell draws, the page feeds it and obeys it. */

import { loadScript } from '../../kernel/load-script';
import type { ScreenActions } from '../../kernel/native-bridge';
import { isScreenOpen, isScreenReady } from '../../kernel/player-phase';
import { probe } from '../../kernel/probe';
import { whenIdle } from '../../kernel/when-idle';
import type { WorkTrack } from '../../kernel/work';
import { mismatch } from '../accept/engine-repair';
import { emptyPush } from '../accept/lyric-repair';
import { settleCut } from '../lyrics/cut-settlement';
import { setNativeActionChrome } from './action-chrome';
import {
  type CloseOptions,
  closeNativePlayerUi,
  endNativePlayerSheetChrome,
  leaveNativeSurface,
} from './close';
import { canUseNativeGlBg, punchNativeGlPaint, setNativeGlBg } from './gl-background';
import { syncNativeCloudChrome } from './immersive-chrome';
import { finishNativeLyricsFetch, updateNativePlayerUi } from './lyrics-settle';
import { reportModeSurface } from './mode-table';
import { enterNativeSurface, openNativePlayerUi, syncNativePlayerUiForMode } from './open-enter';
import { bindNativePlayerUiClosed } from './screen-events';
import { offers } from './screen-reads';
import { env } from './screen-state';
import type { PushOptions } from './track-push';
import { stopNativeAmbient } from './visual-effects';
import { concealWebPlayerPage, revealWebPlayerAfterNative, setNativePlayerUiSuspended } from './web-host';
import { openNativeWebSheet, releaseNativePlayerSheet, scheduleReleaseNativePlayerSheet } from './web-sheets';

/** Callers reach it through `LumoraNativeApp`. The promises never reject. */
export interface NativePlayerApi {
  /** Whether the screen is going to take over. */
  prepareNativePlayerOpen(): boolean;
  /** Opens the screen if need be, and puts the mode up. False: the web player has to draw it. */
  enterNativeSurface(modeId?: string): Promise<boolean>;
  /** Hands over to the web player. */
  leaveNativeSurface(): Promise<void>;
  /** The one or the other, as the mode wants. */
  syncNativePlayerUiForMode(modeId?: string): Promise<boolean>;
  openNativePlayerUi(track: WorkTrack | null): Promise<boolean>;
  updateNativePlayerUi(track: WorkTrack | null, options?: PushOptions): unknown;
  finishNativeLyricsFetch(track: WorkTrack, phase: 'prefetch', wantId: string, fetchOk: boolean): unknown;
  closeNativePlayerUi(options?: CloseOptions): unknown;
  endNativePlayerSheetChrome(): void;
  bindNativePlayerUiClosed(): void;
  isNativePlayerUiOpen(): boolean;
  isNativeOverlayReady(): boolean;
  isNativeModeHandoff(): boolean;

  setNativeActionChrome(partial: ScreenActions): void;
  syncNativeCloudChrome(): void;
  stopAmbient(): Promise<void>;
  canUseNativeGlBg(): boolean;
  /** True when the fog is drawn. */
  setNativeGlBg(on: boolean, kind?: string, coverHex?: string): Promise<boolean>;
  punchNativeGlPaint(): void;

  /** Lets a layer of the page lie over the screen, until it gives its key back. */
  setNativePlayerUiSuspended(on: boolean, key?: string): void;
  openNativeWebSheet(open: () => void, kind?: string): void;
  releaseNativePlayerSheet(force?: boolean): void;
  scheduleReleaseNativePlayerSheet(force?: boolean): void;
  concealWebPlayerPage(): void;
  revealWebPlayerAfterNative(): void;

  reportModeSurface(modeId?: string): Promise<void>;
  settleWebFullPlayerAccept(): void;
}

declare global {
  interface Window {
    /** A script of its own, which the bridge loads where the shell has a screen. */
    LumoraNativePlayer?: {
      attach(): NativePlayerApi;
      settleCut: typeof settleCut;
      mismatch: typeof mismatch;
    };
  }
}

const IDLE_LIMIT_MS = 3000;

async function loadChecks(): Promise<void> {
  await whenIdle(IDLE_LIMIT_MS, IDLE_LIMIT_MS);
  await loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}native-player-checks.js`);
  env.checks = window.LumoraNativePlayerAccept?.create(env, emptyPush);
}

/** Whatever may open the screen listens to it first. */
const listening =
  <Given, Answer>(open: (given: Given) => Answer) =>
  (given: Given) => {
    bindNativePlayerUiClosed();
    return open(given);
  };

function attach(): NativePlayerApi {
  if (offers('open')) loadChecks().catch(() => {});
  return {
    prepareNativePlayerOpen: () => window.LmrNativePlayerMode!.canOpenNativePlayerUi(),
    enterNativeSurface: listening(enterNativeSurface),
    leaveNativeSurface,
    syncNativePlayerUiForMode: listening(syncNativePlayerUiForMode),
    openNativePlayerUi: listening(openNativePlayerUi),
    updateNativePlayerUi,
    finishNativeLyricsFetch,
    closeNativePlayerUi,
    endNativePlayerSheetChrome,
    bindNativePlayerUiClosed,
    isNativePlayerUiOpen: isScreenOpen,
    isNativeOverlayReady: isScreenReady,
    isNativeModeHandoff: () => env.nativeModeHandoff,
    setNativeActionChrome,
    syncNativeCloudChrome,
    stopAmbient: stopNativeAmbient,
    canUseNativeGlBg,
    setNativeGlBg,
    punchNativeGlPaint,
    setNativePlayerUiSuspended,
    openNativeWebSheet,
    releaseNativePlayerSheet,
    scheduleReleaseNativePlayerSheet,
    concealWebPlayerPage,
    revealWebPlayerAfterNative,
    reportModeSurface,
    settleWebFullPlayerAccept: () => window.LmrWebPlayerCheck?.settle(),
  };
}

export function installNativePlayer(): void {
  window.LumoraNativePlayer = { attach, settleCut, mismatch };
  probe('native-player.boot', { reason: 'ready', key: 'ready' });
}
