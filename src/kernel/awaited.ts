/**
 * Facades that rooms call although the room that makes them doesn't stand yet: each with just the
 * members that are called. Who builds the room declares the facade there and takes its entry away here.
 */
import type { DiscoverRankRow, RankAction, RankLook } from '../discover/rank-pages';
import type { PlayerCore } from '../player-shell/core/player-core';
import type { QueueOwner } from '../player-shell/core/player-types';
import type { PlayerModeController } from '../player-shell/mode/mode-controller';
import type { ModeContext, NativeModeSpec } from '../player-shell/mode/mode-spec';
import type { PlayerShell } from '../player-shell/player-shell';
import type { ProbeExtra } from './telemetry/probe-channel';
import type { WorkTrack } from './work';

interface DownloadOptions {
  /** Hears the share that is there, 0 to 1. */
  onProgress?(share: number): void;
}

declare global {
  interface Window {
    LmrViewPrivacyBridge?: { setState?(label: string): boolean };
    LmrViewNotifyBridge?: { setState?(label: string): boolean };
    /** Lifts the visible composer above the keyboard. */
    __lmrApplyComposerLift?: (trigger: string) => void;
    LmrLoginPass?: { show?(): unknown; hide?(): void };
    LmrViewDiscoverBridge?: {
      forDiscover(): {
        active(): boolean;
        setHandlers(handlers: Record<'openEntity' | 'playWork' | 'prefetchWork', RankAction>): void;
        setRank(kind: string, rows: DiscoverRankRow[], look: RankLook): boolean;
      };
    };
    /** The store's themes for the player, and the fonts that some looks are written in. */
    LmrThemeEngine?: {
      isStoreId(id: string): boolean;
      /** How a theme draws that is on the phone; null for others. */
      specOf(id: string): NativeModeSpec | null;
      itemOf(id: string): { name?: string; desc?: string } | null;
      cardState(id: string): string;
      /** The theme can run from the site. */
      canWebRemote(id: string): boolean;
      ensureWebTheme(id: string): Promise<boolean>;
      ensurePack(id: string, options?: DownloadOptions): Promise<boolean>;
      apply(id: string): Promise<boolean> | boolean;
      /** Paints the theme's picture as the host's background. */
      paintWebGif?(host: HTMLElement, id: string): Promise<boolean>;
      fontState(name: string): string;
      ensureFont(name: string, options?: DownloadOptions): Promise<unknown>;
      fontObjectUrl(name: string): string;
      onChange(listener: () => void): void;
    };
    /** The moving background of the random page. */
    LmrRandomWebFog?: { activate(context: ModeContext): unknown; deactivate(): unknown };
    /** What random listening wants of the mini player, whatever lies over it. */
    __lmrHoldMiniBar?: 0 | 1;
    __lmrForceMiniBar?: 0 | 1;
    LmrRestoreMiniTitle?: { restoreMiniTitle?(): boolean };
    LmrPlaySlots?: {
      gate?(items: WorkTrack[] | null, index: number, owner?: QueueOwner): WorkTrack[];
      owner?(): QueueOwner;
      /** The player may open before random listening has a work. */
      allowEmptyOpen?(): boolean;
    };
    LmrAudioStandby?: {
      beforeWebClose?(modes: PlayerModeController | undefined): void;
      drop?(): Promise<unknown>;
      holding?(): boolean;
      webClose?(page: PlayerShell['fullView'] | undefined, switchTab: unknown, state: object): void;
      noteDropped?(): void;
      resetHeld?(): void;
    };
    /** 1 while the second player of random listening takes over, or has done so. */
    __lmrStandbyHandoff?: 0 | 1;
    LmrRandomQueue?: {
      isRandomLive?(): boolean;
      randomNextIndex?(
        core: PlayerCore,
        accept: (name: string, fields: ProbeExtra) => void,
        kind: 'early' | 'soft' | 'ended',
      ): Promise<number>;
    };
    LmrRandomPage?: {
      play?(box: object): unknown;
      isRandomLive?(): boolean;
      randomNextIndex?(core: PlayerCore, kind: 'early' | 'soft' | 'ended'): Promise<number>;
      accept?(name: string, fields: ProbeExtra): void;
      afterAdvance?(core: PlayerCore): unknown;
    };
    LmrRandomSkip?: { nextKind?(core: PlayerCore): 'early' | 'soft' };
    LmrRandomSkipLoad?: { noteLoadMs?(core: PlayerCore, ms: number, ok: boolean): void };
  }
}
