/** "3分钟前": how long ago something was written. */

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** 2026/1/5 */
const shortDate = (date: Date) => `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()}`;

/** 2026-01-05 */
export const dashedDate = (date: Date) =>
  `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;

/** Epoch milliseconds, or the server's "2026-01-05 08:30:00", which is local time. Null for anything else. */
export function parseTime(time: unknown): Date | null {
  if (!time || (typeof time !== 'string' && typeof time !== 'number')) return null;
  const date = new Date(typeof time === 'string' ? time.replace(/^(\d{4}-\d\d-\d\d) /, '$1T') : time);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** From a week on it is the date. Empty for what is no time. */
export function relativeTime(time: unknown, writeDate = shortDate): string {
  const date = parseTime(time);
  if (!date) return '';
  const age = Date.now() - date.getTime();
  if (age < MINUTE) return '刚刚';
  if (age < HOUR) return `${Math.floor(age / MINUTE)}分钟前`;
  if (age < DAY) return `${Math.floor(age / HOUR)}小时前`;
  return age < 7 * DAY ? `${Math.floor(age / DAY)}天前` : writeDate(date);
}
