import { messageOf } from './request/message-of';
import type { ProbeExtra } from './telemetry/probe-channel';

/** Tells the log that background work failed which nobody waits for. */
export function reportFailure(stage: string, error: unknown, extra: ProbeExtra = {}): void {
  window.LumoraCrashLog?.accept('js.async-fail', { stage, message: messageOf(error), ...extra });
}
