/**
 * Facades that rooms call although the room that makes them doesn't stand yet: each with just the
 * members that are called. Who builds the room declares the facade there and takes its entry away here.
 */
import type { DiscoverRankRow, RankAction, RankLook } from '../discover/rank-pages';
import type { NativeModeSpec } from '../player-shell/mode/mode-spec';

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
  }
}
