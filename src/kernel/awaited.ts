/**
 * Facades that rooms call although the room that makes them doesn't stand yet: each with just the
 * members that are called. Who builds the room declares the facade there and takes its entry away here.
 */
export {};

declare global {
  interface Window {
    LMR_CONTENT_IMAGES?: Record<string, string>;
    LMR_CONTENT_FONTS?: { zhuokai?: string; dakai?: string };
    /** The user as the page was delivered with. */
    /** The revision of the running bundle. */
    __LMR_OTA_REVISION__?: string;
    LmrContentApp?: { switchTab?(tab: string): unknown };
    /** One step back within the message and social pages. */
    goBack?: (fromPop?: boolean) => void;
    LmrLyricNextPrefetch?: { keepUrl?(url: string): boolean };
    LmrFullPlayerView?: { active?: { getModeId?(): string } | null };
    LumoraSync?: { flushOutbox?(): Promise<unknown>; clearOnLogout?(): void };
    LmrPlayerModeRegistry?: { STORAGE_KEY?: string; migrateModeId?(id: string): string };
  }
}
