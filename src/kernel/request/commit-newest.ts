import { messageOf } from './message-of';

/**
 * For switches that people tap quickly: one request at a time per key, and always the newest wish.
 * Only the newest tap hears the outcome; the others get `superseded`.
 */
export const superseded = Symbol('superseded');

/** The newest wish of a burst of taps was refused or lost. */
export class NotCommitted<Wish> extends Error {
  constructor(
    message: string,
    /** What the server holds: the last wish that it took, else what was there before the first tap. */
    readonly held: Wish | undefined,
  ) {
    super(message);
    this.name = 'NotCommitted';
  }
}

interface Job<Wish> {
  newest: number;
  sending: Promise<void>;
  held: Wish | undefined;
}

export function createCommits<Wish, Answer>(send: (key: string, wish: Wish) => Promise<Answer>) {
  const jobs = new Map<string, Job<Wish>>();

  /** `before`: what was there before this tap, for whoever goes back to it after a failure. */
  return async function commit(key: string, wish: Wish, before?: Wish): Promise<Answer | typeof superseded> {
    const job = jobs.get(key) ?? { newest: 0, sending: Promise.resolve(), held: before };
    jobs.set(key, job);
    const mine = ++job.newest;
    await job.sending;
    if (mine !== job.newest) return superseded;
    const answer = send(key, wish).then(settled => {
      job.held = wish;
      return settled;
    });
    job.sending = answer.then(
      () => {},
      () => {},
    );
    try {
      const settled = await answer;
      return mine === job.newest ? settled : superseded;
    } catch (error) {
      if (mine !== job.newest) return superseded;
      throw new NotCommitted(messageOf(error), job.held);
    } finally {
      if (mine === job.newest) jobs.delete(key);
    }
  };
}
