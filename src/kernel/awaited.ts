/**
 * Facades that rooms call although the room that makes them doesn't stand yet: each with just the
 * members that are called. Who builds the room declares the facade there and takes its entry away here.
 */
import type { DiscoverRankRow, RankAction, RankLook } from '../discover/rank-pages';
import type { PlayerCore } from '../player-shell/core/player-core';
import type { QueueOwner } from '../player-shell/core/player-types';
import type { PlayerModeController } from '../player-shell/mode/mode-controller';
import type { ModeContext } from '../player-shell/mode/mode-spec';
import type { PlayerShell } from '../player-shell/player-shell';
import type { ProbeExtra } from './telemetry/probe-channel';
import type { WorkTrack } from './work';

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
