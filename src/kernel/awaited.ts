/**
 * Facades that rooms call although the room that makes them doesn't stand yet: each with just the
 * members that are called. Who builds the room declares the facade there and takes its entry away here.
 */
import type { ProbeFields } from './probe';

declare global {
  interface Window {
    LumoraCrashLog?: { accept?(probe: string, fields: ProbeFields): void };
  }
}
