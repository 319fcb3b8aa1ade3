/** The promise, or a rejection when it takes longer. What it stands for goes on, unheard. */
export function within<T>(
  ms: number,
  promise: Promise<T>,
  complaint = `No answer within ${ms} ms`,
): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(complaint)), ms);
    promise.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** For answers that can be done without: null when there is none, when it fails or when it is late. */
export async function withinOrNull<T>(ms: number, promise: Promise<T> | undefined): Promise<T | null> {
  return promise ? within(ms, promise).catch(() => null) : null;
}
