import type { ProbeExtra } from './telemetry/probe-channel';

/** Probes tell yes and no as 1 and 0. */
export const flag = (on: unknown): 0 | 1 => (on ? 1 : 0);

/** Records an outcome in the crash and probe log, which writes into what it is given: hence the copy. */
export function probe(name: string, fields: ProbeExtra): void {
  window.LumoraCrashLog?.accept(name, { via: 'js', ...fields });
}
