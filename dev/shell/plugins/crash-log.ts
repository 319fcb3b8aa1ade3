/*
 * Collects crash rows as JSON under a single key until they are drained, which hands over the text
 * and removes the key.
 */
import type { MakePlugin } from '../context';
import { keptValues } from '../kept-values';

const KEY = 'pending';

export const crashLog: MakePlugin<'LumoraCrashLog'> = () => {
  const store = keptValues('lumora-phone-crash-log:');
  const read = async (): Promise<object[]> => JSON.parse((await store.get({ key: KEY })).value ?? '[]');
  // One after another, so that no row is lost between reading and writing.
  let last: Promise<unknown> = Promise.resolve();
  // The caller gets the work's own result or error, but the queue continues from a promise that
  // can't reject; otherwise one failure would block the calls after it.
  const inTurn = <Answer>(work: () => Promise<Answer>) => {
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  };
  return {
    writePending: row =>
      inTurn(async () =>
        store.set({ key: KEY, value: JSON.stringify([...(await read()), row].slice(-200)) }),
      ),
    drainPending: () =>
      inTurn(async () => {
        const items = await read();
        await store.remove({ key: KEY });
        return { raw: JSON.stringify(items) };
      }),
  };
};
