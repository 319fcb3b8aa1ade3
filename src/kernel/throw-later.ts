/** Raises an error again in a task of its own: whoever caught it goes on, and the crash log hears of it. */
export function throwLater(error: unknown): void {
  setTimeout(() => {
    throw error;
  });
}
