/*
 * Fills the counters of the site's works from the figures given or, without an argument, from
 * those stored; without a count nothing changes, while other missing figures show as 0.
 */
import { readJson } from '../../kernel/storage/storage';

export const STORED = 'lmr_work_stat_v1';

/** Works of the whole site, and their length. */
interface WorkStatistics {
  c?: number;
  h?: number;
  m?: number;
  s?: number;
}

export function paintWorkStatistics({ c, h, m, s } = readJson<WorkStatistics>(STORED, {})): void {
  if (c === undefined || c === null) return;
  const numbers = { count: c, hours: h, minutes: m, seconds: s };
  for (const [name, value] of Object.entries(numbers)) {
    const place = document.getElementById(`work-stat-${name}`);
    if (place) place.textContent = String(value ?? 0);
  }
}
