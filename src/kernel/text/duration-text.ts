/*
 * Writes seconds as Chinese text of at most two units.
 */
import { wholeNumber } from './whole-number';

export function durationText(seconds: unknown): string {
  const total = wholeNumber(seconds);
  const hours = Math.floor(total / 3600);
  const minutes = Math.floor((total % 3600) / 60);
  const rest = total % 60;
  // From an hour on the seconds are dropped: 3725 reads 1小时2分.
  if (hours) return `${hours}小时${minutes ? `${minutes}分` : ''}`;
  if (minutes) return `${minutes}分${rest ? `${rest}秒` : ''}`;
  return `${rest}秒`;
}
