/** After a failure no further item starts. It is thrown once the others have ended, so that none outlives the run. */
export async function inParallel<T>(
  items: readonly T[],
  limit: number,
  work: (item: T) => Promise<void>,
): Promise<void> {
  const waiting = [...items];
  const failures: unknown[] = [];
  const worker = async () => {
    while (waiting.length && !failures.length)
      await work(waiting.shift()!).catch(error => failures.push(error));
  };
  await Promise.all(Array.from({ length: limit }, worker));
  if (failures.length) throw failures[0];
}
