/**
 * Owners of members of `LumoraNativeApp` whose modules don't stand yet. Who builds one declares it
 * there and takes its entry away here; the facade then has the member without further ado.
 */
import type { PhoneRecorder } from '../player-shell/follow-read/recorder';

type Answer = Promise<unknown>;
type Track = object;

declare global {
  interface Window {
    LmrNativeEngine?: {
      isNativeEngineFlagOn?(): boolean;
      setNativeEngineFlag?(on: boolean): Promise<void>;
      syncEnginePrefFromFlag?(): void;
    };
    LmrNativePlayerMode?: {
      isNativePlayerUiFlagOn?(): boolean;
      setNativePlayerUiFlag?(on: boolean): void;
      isNativePlayerUiAvailable?(): boolean;
      ensureNativePlayerUiAvailable?(): Promise<boolean>;
      canOpenNativePlayerUi?(): boolean;
      nativeOverlayCapable?(): boolean;
    };
    LmrNativePlayerBridge?: {
      bindAfterShell?(): void;
      nativePlayerScriptDiag?(): { npTag: number } & Record<string, unknown>;
      setNativeGlBg?(on: boolean, kind?: string, coverHex?: string): Promise<boolean>;
      punchNativeGlPaint?(): void;
      canUseNativeGlBg?(): boolean;
      settleWebFullPlayerAccept?(): unknown;
      prepareNativePlayerOpen?(): boolean;
      openNativePlayerUi?(track: Track): unknown;
      updateNativePlayerUi?(track: Track, options?: object): unknown;
      closeNativePlayerUi?(options?: object): unknown;
      endNativePlayerSheetChrome?(): void;
      syncNativePlayerUiForMode?(modeId: string): unknown;
      enterNativeSurface?(modeId: string): Promise<boolean>;
      leaveNativeSurface?(): unknown;
      stopAmbient?(): Answer;
      concealWebPlayerPage?(): void;
      reportModeSurface?(modeId: string): Answer;
      syncNativeCloudChrome?(): unknown;
      isNativePlayerUiOpen?(): boolean;
      isNativeOverlayReady?(): boolean;
      isNativeModeHandoff?(): boolean;
      setNativePlayerUiSuspended?(on: boolean, key: string): unknown;
      setNativeActionChrome?(partial: object): unknown;
      openNativeWebSheet?(open: () => void, kind: string): void;
      releaseNativePlayerSheet?(force?: boolean): unknown;
      scheduleReleaseNativePlayerSheet?(force?: boolean): void;
    };
    LmrNativeFollowRead?: { followReadRecBundle?(): PhoneRecorder };
    /** The entry of the phone's own player page. */
    LumoraNativePlayer?: object;
  }
}
