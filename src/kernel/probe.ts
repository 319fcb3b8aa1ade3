import type { ProbeExtra } from './probe-channel';

/** What a probe tells: `reason` is the outcome, `key` groups repeats. */
export type ProbeFields = ProbeExtra;

/** Records an outcome in the crash and probe log, which writes into what it is given: hence the copy. */
export function probe(name: string, fields: ProbeFields): void {
  window.LumoraCrashLog?.accept(name, { via: 'js', ...fields });
}
