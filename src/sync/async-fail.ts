import type { ProbeFields } from '../kernel/probe';

/** Tells the log that background work failed which nobody waits for. Fits as the handler of a rejection. */
export function reportFailure(stage: string, error: unknown, extra: ProbeFields = {}): void {
  const message = String((error as Error | null | undefined)?.message || (error ?? ''));
  try {
    window.LumoraCrashLog?.accept('js.async-fail', { stage, message, ...extra });
  } catch {
    // A failure that can't be told must not become a second one.
  }
}
