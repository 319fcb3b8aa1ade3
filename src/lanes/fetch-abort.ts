import type { FetchError } from '../kernel/request/abort-fetch';

/** How callers of the lane tell a request that somebody cancelled from one that failed. */
export interface FetchAbort {
  /** 1 when the home page is to keep what it shows. */
  keepHome(error: unknown): 0 | 1;
  /** 1 while a request for the random pool waits or runs. */
  keepPool(): 0 | 1;
  playPri(scope: string): 1 | 2;
}

declare global {
  interface Window {
    LmrFetchAbort?: FetchAbort;
  }
}

export const RANDOM_POOL = '/api/random/pool.php';
const TIMEOUT_CODES = ['LIST_TIMEOUT', 'AUTH_TIMEOUT'];

/** Time-outs are named "AbortError" too, so their code is looked at first. */
export function isAbort(error: unknown): boolean {
  const { name, message, code } = (error ?? {}) as Partial<FetchError>;
  if (code && TIMEOUT_CODES.includes(code)) return false;
  return name === 'AbortError' || /abort/i.test(message ?? '');
}

export function installFetchAbort(): void {
  window.LmrFetchAbort = {
    keepHome: error => ((error as Error | null)?.message === 'abort' ? 1 : 0),
    keepPool: () => window.LmrFetchLane?.inflight(RANDOM_POOL) ?? 0,
    playPri: scope => (scope === 'play' ? 2 : 1),
  };
}
