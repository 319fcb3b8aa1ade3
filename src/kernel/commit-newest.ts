/**
 * For switches that people tap quickly: one request at a time per key, and always the newest wish.
 * Only the newest tap hears the outcome; the others get `superseded`.
 */
export const superseded = Symbol('superseded');

interface Job<Wish> {
  wish: Wish;
  newest: number;
  sending: Promise<void>;
}

export function createCommits<Wish, Answer>(send: (key: string, wish: Wish) => Promise<Answer>) {
  const jobs = new Map<string, Job<Wish>>();

  return async function commit(key: string, wish: Wish): Promise<Answer | typeof superseded> {
    const job = jobs.get(key) ?? { wish, newest: 0, sending: Promise.resolve() };
    jobs.set(key, job);
    job.wish = wish;
    const mine = ++job.newest;
    await job.sending;
    if (mine !== job.newest) return superseded;
    const answer = send(key, job.wish);
    job.sending = answer.then(
      () => {},
      () => {},
    );
    try {
      const settled = await answer;
      return mine === job.newest ? settled : superseded;
    } catch (error) {
      if (mine !== job.newest) return superseded;
      throw error;
    } finally {
      if (mine === job.newest) jobs.delete(key);
    }
  };
}
