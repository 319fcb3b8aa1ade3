/**
 * Facades that rooms call although the room that makes them doesn't stand yet: each with just the
 * members that are called. Who builds the room declares the facade there and takes its entry away here.
 */
import type { PartRegistry } from './part-registry';
import type { ProbeFields } from './probe';

declare global {
  interface Window {
    LmrContentApp?: { switchTab?(tab: string): unknown };
    LmrShellDoor?: PartRegistry;
    LumoraCrashLog?: { accept?(probe: string, fields: ProbeFields): void };
    /** One step back within the message and social pages. */
    goBack?: (fromPop?: boolean) => void;
  }
}
