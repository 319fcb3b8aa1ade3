/** Checks by which a screen tells the log that it is broken on this phone. They change nothing. */
import { painted } from './painted';
import { probe } from './probe';
import type { ProbeExtra } from './telemetry/probe-channel';
import { whenIdle } from './when-idle';

export interface SelfCheck<Subject> {
  probe: string;
  /** Of the probe; without one, its reason. */
  key?: string;
  /** What there is to tell, if anything. */
  find(subject: Subject): ProbeExtra | false;
}

/** Measuring lays the page out, so it waits until the tap is answered and the page is idle. */
export async function runChecks<Subject>(
  checks: SelfCheck<Subject>[],
  subject: Subject,
  isShown: () => boolean,
): Promise<void> {
  await painted();
  await whenIdle(1000, 200);
  if (!isShown()) return;
  for (const check of checks) {
    const found = check.find(subject);
    if (found) probe(check.probe, { key: check.key ?? found.reason, ...found });
  }
}
