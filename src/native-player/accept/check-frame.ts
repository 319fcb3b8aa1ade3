/** What all checks share: wait, read what the screen reports, hold it against a table, record. */

import { pause } from '../../kernel/pause';
import { isScreenOpen } from '../../kernel/player-phase';
import { probe } from '../../kernel/probe';
import { afterFrame, nativeChromeState, type Report, type ReportKind } from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';

/** Without a key of its own a row takes that of the common fields, else its reason. */
export type Row = [holds: unknown, reason: string, key?: string, fields?: object];

export interface Check {
  /** Asked before and after every wait, as is whether the screen is open. */
  when?(): boolean;
  frames?: number;
  ms?: number;
  read?: ReportKind | (() => Promise<Report | null>);
  onNoReport?(): void;
  onFailure?(error: unknown): void;
}

export function check(env: ScreenState, how: Check, judge: (report: Report) => void): void {
  const { when, frames, ms, read } = how;
  const applies = () => isScreenOpen() && (when?.() ?? true);
  async function run(): Promise<void> {
    if (!applies()) return;
    if (frames) await afterFrame(env, frames);
    if (ms) await pause(ms);
    if (!applies()) return;
    const report = await (typeof read === 'function' ? read() : nativeChromeState(read));
    if (!applies()) return;
    if (report) judge(report);
    else how.onNoReport?.();
  }
  run().catch(error => how.onFailure?.(error));
}

function record(name: string, [, reason, key, fields]: Row, common: object): void {
  probe(name, { key: reason, ...common, ...fields, reason, ...(key && { key }) });
}

/** Records the first row that holds, and answers its reason. */
export function first(name: string, rows: Row[], common: object = {}): string {
  const row = rows.find(([holds]) => holds);
  if (row) record(name, row, common);
  return row?.[1] ?? '';
}

/** Records every row that holds. */
export function each(name: string, rows: Row[], common: object = {}): void {
  for (const row of rows) if (row[0]) record(name, row, common);
}

/** Reported, and none of these. */
export const isOther = (text: string, ...expected: string[]) => text !== '' && !expected.includes(text);
export const isTall = (layout: string) => layout === 'long' || layout === 'land';
export const allAbove = (least: number, ...values: number[]) => values.every(value => value > least);
