/** What a probe tells: `reason` is the outcome, `key` groups repeats. */
export type ProbeFields = Record<string, unknown> & { reason?: string; key?: string };

/** Records an outcome in the crash and probe log. Never in the way of what is reported. */
export function probe(name: string, fields: ProbeFields): void {
  try {
    window.LumoraCrashLog?.accept?.(name, { via: 'js', ...fields });
  } catch {
    // A log that fails has nowhere to say so.
  }
}
