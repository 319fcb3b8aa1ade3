/** The last numbers of each range, kept on the phone with the id of the user they belong to. */
import { accountId } from '../../kernel/account';
import { isPlainObject } from '../../kernel/is-plain-object';
import { readJson, removeStored, writeJson } from '../../kernel/storage/storage';
import type { Range } from './ranges';

export interface StatsRow {
  online_seconds?: number;
  listening_seconds?: number;
  /** 0: none yet. */
  rank?: number;
  total_users?: number;
  user_id?: number;
}

const STORED = 'lmr_user_stats_v1';
const AREAS = ['local', 'session'] as const;

let rows: Partial<Record<Range, StatsRow>> = {};

const isRows = (value: unknown) => isPlainObject(value) && Object.keys(value).length > 0;

export const hasDurations = (row?: StatsRow): boolean =>
  row?.online_seconds !== undefined || row?.listening_seconds !== undefined;

export function loadStats(): void {
  rows = readJson(STORED, readJson(STORED, {}, isRows, 'session'), isRows);
}

export function ownRow(range: Range): StatsRow | undefined {
  const row = rows[range];
  return row?.user_id === accountId() ? row : undefined;
}

/** The range's own numbers, else those of the nearest range that has some. */
export function nearestRow(range: Range): StatsRow | undefined {
  const nearest: Range[] = range === 'all' ? ['30d', '7d', 'today'] : ['all', '30d', '7d', 'today'];
  return [range, ...nearest].map(ownRow).find(hasDurations);
}

export function keepStats(range: Range, fields: StatsRow): void {
  rows[range] = { ...ownRow(range), ...fields, user_id: accountId() };
  for (const area of AREAS) writeJson(STORED, rows, area);
}

export function forgetStats(): void {
  rows = {};
  for (const area of AREAS) removeStored(STORED, area);
}
