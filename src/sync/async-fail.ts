import type { ProbeFields } from '../kernel/probe';

/** Where background work that nobody waits for tells that it failed. Fits as the handler of a rejection. */
export interface AsyncFail {
  reject(stage: string, error: unknown, extra?: ProbeFields): void;
}

declare global {
  interface Window {
    LmrAsyncFail?: AsyncFail;
  }
}

export function reportFailure(stage: string, error: unknown, extra: ProbeFields = {}): void {
  const message = String((error as Error | null | undefined)?.message || (error ?? ''));
  try {
    window.LumoraCrashLog?.accept('js.async-fail', { stage, message, ...extra });
  } catch {
    // A failure that can't be told must not become a second one.
  }
}

export function installAsyncFail(): void {
  window.LmrAsyncFail = { reject: reportFailure };
}
