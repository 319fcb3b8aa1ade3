/**
 * Produces ISO times in UTC and labels such a time by its age, in a unit that grows with it.
 */
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

export function hoursAgo(hours: number): string {
  return new Date(Date.now() - hours * HOUR).toISOString();
}

export function now(): string {
  return new Date().toISOString();
}

/** "3小时前", and after a week the date. */
export function timeLabel(time: string): string {
  const age = Date.now() - Date.parse(time);
  if (age < MINUTE) return '刚刚';
  // Rounded down: 119 seconds are still one minute.
  if (age < HOUR) return `${Math.floor(age / MINUTE)}分钟前`;
  if (age < DAY) return `${Math.floor(age / HOUR)}小时前`;
  if (age < 7 * DAY) return `${Math.floor(age / DAY)}天前`;
  // The first ten characters of an ISO time are its date.
  return time.slice(0, 10);
}
