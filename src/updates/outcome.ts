/** What a run of the update engine tells, and how it ends. */
import { messageOf } from '../kernel/request/message-of';

/** The page that the app should open. */
export interface OtaEntry {
  entryUrl: string;
  source: 'ota' | 'bundled';
  revision: string;
  didDownload?: boolean;
}

/** How a run of the engine ended: the phase under which it is recorded. */
export interface RunEnd extends OtaEntry {
  phase?: string;
  /** Why, when the phase is "error". */
  error?: string;
}

/** `none`: nothing was asked. `shell`: a newer shell goes first. `waiting`: an update is there, and needs a reload. */
export type CheckOutcome = 'none' | 'shell' | 'waiting' | 'latest' | 'offline' | 'failed';

export function outcomeOf({ phase = '' }: RunEnd): CheckOutcome {
  if (phase === 'error') return 'failed';
  return phase.startsWith('skip-') ? 'offline' : 'latest';
}

export interface ProgressEvent {
  phase: 'skip-network' | 'start' | 'zip' | 'prepare' | 'seed' | 'download' | 'done' | 'error';
  reason?: string;
  message?: string;
  revision?: string;
  total?: number;
  downloadTotal?: number;
  done?: number;
  path?: string;
}

export type OnProgress = (event: ProgressEvent) => void;

/** The phase of a run that has left alone what failed a moment ago. */
export const RESTING = 'resting';

export const BACKGROUND_READY = 'lumora-ota-background-ready';
export const OTA_SKIP_REASON = 'ota_skip_network';
export const TIMED_OUT = `${OTA_SKIP_REASON}:timeout`;

/** A fault of the bundle itself. Its message may name a file, and a file may be called "offline.png". */
export const bundleError = (message: string): Error =>
  Object.assign(new Error(message), { name: 'BundleError' });

/** A weak network is no failed update: the next check simply tries again. */
export function isWeakNetwork(error: unknown): boolean {
  const name = (error as Error | null)?.name;
  if (name === 'BundleError') return false;
  if (name === 'AbortError' || name === 'TypeError') return true;
  return /failed to fetch|network|timeout|abort|offline/i.test(messageOf(error));
}

export const shortMessage = (error: unknown): string => messageOf(error).slice(0, 120);
