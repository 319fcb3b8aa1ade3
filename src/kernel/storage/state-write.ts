/**
 * The one place that assigns the shared play-URL fields of tracks and the marks of the player core.
 * Others only read them. A missing target is ignored.
 */
export interface StateWrite {
  /** The address the engine plays; empty when none is known. */
  playbackUrl(track: object | null | undefined, url: string): void;
  /** When that address stops working, in seconds or milliseconds as the server gave it; 0 for unknown. */
  audioExpiresAt(track: object | null | undefined, at: number): void;
  /** The same moment in whole seconds, on a row for the native engine. */
  playbackExpires(row: object | null | undefined, seconds: number): void;
  /** The work asked for last: loads for any other are stale. */
  loadWantId(core: object | null | undefined, id: string): void;
  /** 1 while a switch waits for the wanted track to sound. */
  cutPending(core: object | null | undefined, pending: 0 | 1): void;
  scrollTop(element: Element | null | undefined, top: number): void;
  reveal(element: HTMLElement | null | undefined): void;
}

declare global {
  interface Window {
    LmrStateWrite?: StateWrite;
  }
}

function setter<Target extends object, Value>(field: string) {
  return (target: Target | null | undefined, value: Value): void => {
    if (target) (target as Record<string, unknown>)[field] = value;
  };
}

export function installStateWrite(): void {
  const reveal = setter<HTMLElement, boolean>('hidden');
  window.LmrStateWrite = {
    playbackUrl: setter('playback_url'),
    audioExpiresAt: setter('_audioExpiresAt'),
    playbackExpires: setter('expiresAt'),
    loadWantId: setter('_loadWantId'),
    cutPending: setter('_cutPending'),
    scrollTop: setter('scrollTop'),
    reveal: element => reveal(element, false),
  };
}
