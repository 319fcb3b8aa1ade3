/** Minutes and seconds, without hours: 62:05. */
export function formatTime(seconds?: number): string {
  const whole = Math.floor(Number(seconds ?? 0));
  // Negative, infinite and NaN input becomes 0.
  const shown = Number.isFinite(whole) && whole > 0 ? whole : 0;
  // 3725 gives 62 and 5, padded to 62:05.
  return `${Math.floor(shown / 60)}:${String(shown % 60).padStart(2, '0')}`;
}
