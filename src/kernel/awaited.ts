/**
 * Facades that rooms call although the room that makes them doesn't stand yet: each with just the
 * members that are called. Who builds the room declares the facade there and takes its entry away here.
 */
import type { HomeState } from '../home/home-state';
import type { PlayerCore } from '../player-shell/core/player-core';
import type { QueueOwner } from '../player-shell/core/player-types';
import type { PageElements } from '../player-shell/full/page-elements';
import type { LyricCue } from '../player-shell/lyrics-panel/lyric-types';
import type { PlayerShell } from '../player-shell/player-shell';
import type { EngineState } from './native-plugins';
import type { PartRegistry } from './part-registry';
import type { ProbeExtra } from './probe-channel';
import type { WorkTrack } from './work';

/** One look of the player's page. */
export interface PlayerMode {
  id: string;
  label: string;
  immersive?: boolean;
  onLyricHighlight?(context: { els: PageElements; body: HTMLElement; doc: Document }): void;
}

/** Changes the looks of the player's page. */
export interface ModeController {
  getMode(): PlayerMode | null;
  getModeId(): string;
  listModes(): PlayerMode[];
  setMode(id: string, silent?: boolean, force?: boolean): Promise<boolean>;
  parkDivine(): Promise<unknown>;
  onTrack(track: WorkTrack | null): void;
  onTimeUpdate(seconds: number): void;
  applyView(view: { view: 'stage' | 'lyrics'; hasLyrics: boolean }): void;
  onOpen(): Promise<unknown>;
  onClose(): Promise<unknown>;
  /** Who draws the present look; "native-…" is the phone's own player page. */
  surfaceOwner(): string;
}

export interface ModeSheet {
  show(): void;
  hide(): void;
}

/** The record that turns while the work plays. */
export interface VinylStage {
  setCoverUrl(url: string): void;
  setPlaying(playing: boolean): void;
  setVisible(visible: boolean): void;
}

/** Paces the reading: a sentence of the recording, then time for the reader to say it. */
export interface FollowReadEngine {
  isOn(): boolean;
  /** The reader's turn. */
  isPausing(): boolean;
  /** The answer is the second that the lyrics stay at meanwhile. */
  onTime(seconds: number): number | undefined;
  onEnded(): void;
  reset(): void;
  resetPass(): void;
}

export interface FollowReadCallbacks {
  onPauseBegin(cueI: number, durationMs: number): void;
  onPauseEnd(): void;
  /** Seconds left of the last sentence. */
  onLastTick(seconds: number): void;
  onSessionEnd(): void;
}

interface DivineManager {
  handlePlaybackStateChange?(playing: boolean): void;
  getScreenRotationManager?(): { updateButtonVisibility?(): void } | null;
}

declare global {
  interface Window {
    /** The revision of the running bundle. */
    __LMR_OTA_REVISION__?: string;
    LmrViewPrivacyBridge?: { setState?(label: string): boolean };
    /** The shell's version and the bundle's revision. */
    LumoraAppBuildInfo?: { paintCachedNow?(): void; refresh?(): Promise<unknown> };
    /** The short videos among the home pages. */
    LmrHomeVideoShell?: {
      init?(state: HomeState): void;
      bindVideoScroll?(): void;
      loadVideoFeed?(fromStart: boolean): void;
    };
    /** Readies a work and random ones while the user looks at the home page. */
    LmrHomeWarm?: { go?(): void; bar?(): Promise<unknown> };
    LmrMomentsDoor?: PartRegistry;
    /** Lifts the visible composer above the keyboard. */
    __lmrApplyComposerLift?: (trigger: string) => void;
    LmrMomentReplies?: { open?(commentId: string | number): void };
    MessageListModule?: { init?(): unknown };
    MessageDetailModule?: {
      init?(userId: string | number, conversationId?: string | number): unknown;
      cleanup?(): void;
    };
    NotificationModule?: {
      initCommentNotificationsPage?(): unknown;
      initLikeNotificationsPage?(): unknown;
    };
    LmrLoginPass?: { show?(): unknown; hide?(): void };
    LmrDiscoverWorkList?: { loadList?(page: number): void; renderCategoryDetailHead?(): void };
    LmrVideoPager?: { openId?(id: number): void };
    __lmrMomentsInited?: boolean;
    initMomentsPage?: () => void;
    reloadMomentsList?: () => void;
    LmrShellLyricUi?: { syncColorMode?(panel: HTMLElement): void; syncImageMode?(panel: HTMLElement): void };
    LmrPlayerModeRegistry?: {
      STORAGE_KEY?: string;
      migrateModeId?(id: string): string;
      create?(options: {
        elements: PageElements;
        /** A look has been put up: the layout goes on top of it. */
        onViewChange(): void;
        onModeChanged(): void;
      }): ModeController;
    };
    LmrPlayerModeSheet?: {
      create(options: {
        registry: ModeController;
        fabEl: HTMLElement;
        sheetEl: HTMLElement;
        overlayEl: HTMLElement;
        listEl: HTMLElement;
        closeBtn: HTMLElement;
        peerHide(): void;
      }): ModeSheet;
    };
    LmrVinylStage?: {
      create(
        options: Record<
          'stageEl' | 'wrapperEl' | 'albumArtEl' | 'labelEl' | 'tonearmEl' | 'discImgEl',
          HTMLElement
        > & { onStageClick(): void; onTonearmClick(): void },
      ): VinylStage;
    };
    LmrFollowRead?: {
      create(
        options: FollowReadCallbacks & {
          core: PlayerCore;
          getCues(): LyricCue[];
          onToast(text: string): void;
        },
      ): FollowReadEngine;
    };
    /** What random listening wants of the mini player, whatever lies over it. */
    __lmrHoldMiniBar?: 0 | 1;
    __lmrForceMiniBar?: 0 | 1;
    LmrRestoreMiniTitle?: { restoreMiniTitle?(): boolean };
    DivineModeManager?: DivineManager;
    DivineModeManagerEarly?: DivineManager;
    LmrImmersiveChrome?: { updateLockUi?(): void };
    LmrZanferPluginRunner?: { getLeftoverBgAudio?(): string };
    LmrCoverColorExtractor?: { noteTrack?(core: PlayerCore): void };
    LmrPlaySlots?: {
      gate?(items: WorkTrack[] | null, index: number, owner?: QueueOwner): WorkTrack[];
      owner?(): QueueOwner;
      /** The player may open before random listening has a work. */
      allowEmptyOpen?(): boolean;
    };
    LmrAudioStandby?: {
      beforeWebClose?(modes: ModeController | undefined): void;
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
    /** Faults of playback on the phone's engine. */
    LmrNativePlayDiag?: {
      fail?(stage: string, error: unknown): void;
      mismatch?(core: PlayerCore, state: EngineState, engineId: string, wantId: string): unknown;
      rebuf?(core: PlayerCore, state: EngineState): void;
      seekHead?(core: PlayerCore): void;
      muteClock?(core: PlayerCore, engineId: string, wantId: string): void;
      cutCarry?(before: string, track: WorkTrack, state: EngineState): void;
      cut?(core: PlayerCore, previousId: string, nextId: string): void;
    };
    /** Which work's cues landed on the native player screen last. */
    LmrLyricPaintAfter?: { shownCueTid?(): string; clearShownCueTid?(): void };
  }
}
