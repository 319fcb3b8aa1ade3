import { readNumber, removeStored, storedKeys } from '../../kernel/storage/storage';
import * as keys from '../../kernel/storage/stored-keys';

/** What lies under a name of its own, by whose it is at present. */
const HELD = {
  [keys.LIBRARY_OWNER_KEY]: [keys.PROGRESS_KEY, keys.PLAYS_KEY, keys.OUTBOX_KEY],
  [keys.SEARCHES_OWNER_KEY]: [keys.SEARCHES_KEY],
};

/** Nobody comes back for it: messages, lists and whatever else waits on the phone for one account. */
export function removeDataOf(account: number): void {
  for (const [owner, held] of Object.entries(HELD)) {
    if (readNumber(owner) === account) for (const key of [owner, ...held]) removeStored(key);
  }
  // All other names end with whose it is.
  const isTheirs = new RegExp(`[:_]${account}$`);
  for (const area of ['local', 'session'] as const) {
    for (const key of storedKeys(area)) if (isTheirs.test(key)) removeStored(key, area);
  }
}
