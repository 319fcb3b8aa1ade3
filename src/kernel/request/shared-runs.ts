/** Joins equal jobs: who asks for one that is running gets its outcome. */
export function createSharedRuns<Result>() {
  const running = new Map<string, Promise<Result>>();
  return (key: string, start: () => Promise<Result>): Promise<Result> => {
    const known = running.get(key);
    if (known) return known;
    const run = start().finally(() => running.delete(key));
    running.set(key, run);
    return run;
  };
}
