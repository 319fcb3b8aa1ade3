/*
 * Folds progress events into one row of counts and a percentage. The caller keeps the row and
 * hands it to advance with the next event; null stands both for no row yet and for an ended
 * download. Each step builds a new object and leaves the earlier one as it was.
 */
import { clamp } from '../../kernel/clamp';
import type { ProgressEvent } from '../outcome';

/** Files taken from the package, and files downloaded. */
export interface DownloadProgress {
  active: true;
  phase: ProgressEvent['phase'];
  revision: string;
  seedTotal: number;
  seedDone: number;
  dlTotal: number;
  dlDone: number;
  pct: number;
}

const NO_FILES = { seedTotal: 0, seedDone: 0, dlTotal: 0, dlDone: 0 };

function computeOtaDownloadPct({ phase, seedTotal, seedDone, dlTotal, dlDone }: DownloadProgress): number {
  const total = seedTotal + dlTotal;
  // With 10 of 10 files taken from the package and 10 of 30 downloaded, this gives 20 of 40, so
  // 50.
  if (total > 0) return clamp(Math.round((100 * (seedDone + dlDone)) / total), 0, 100);
  return phase === 'start' || phase === 'prepare' ? 1 : 0;
}

/** The progress after an event; null when the download has ended. */
export function advance(before: DownloadProgress | null, event: ProgressEvent): DownloadProgress | null {
  const { phase, total = 0, done = 0, downloadTotal } = event;
  if (phase === 'done' || phase === 'error' || phase === 'skip-network') return null;
  const revision = event.revision || before?.revision || '';
  // The order matters: defaults first, then the earlier row, then the new phase and revision.
  const row: DownloadProgress = { active: true, pct: 0, ...NO_FILES, ...before, phase, revision };
  if (phase === 'start') Object.assign(row, NO_FILES, { dlTotal: total });
  // The total from "start" counted all files as downloads. This event splits it, for example 40
  // into 10 from the package and 30 downloads.
  if (phase === 'prepare') Object.assign(row, { seedTotal: total, dlTotal: downloadTotal ?? row.dlTotal });
  // A total of 0 or none keeps the one already known.
  if (phase === 'seed') Object.assign(row, { seedDone: done, seedTotal: total || row.seedTotal });
  if (phase === 'download') Object.assign(row, { dlDone: done, dlTotal: total || row.dlTotal });
  return { ...row, pct: computeOtaDownloadPct(row) };
}
