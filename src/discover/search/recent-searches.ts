import { accountId, ownKey } from '../../kernel/account';
import { readJson, readNumber, removeStored, writeJson, writeText } from '../../kernel/storage/storage';
import { SEARCHES_KEY, SEARCHES_OWNER_KEY } from '../../kernel/storage/stored-keys';

const MOST = 12;

export interface RecentSearches {
  /** The newest first. */
  list(): string[];
  remember(query: string): void;
  forget(): void;
}

const read = (key: string) =>
  readJson<unknown[]>(key, [], Array.isArray).filter(
    (query): query is string => typeof query === 'string' && query !== '',
  );

const write = (queries: string[]) => writeJson(SEARCHES_KEY, [...new Set(queries)].slice(0, MOST));

/**
 * A member's searches wait aside while someone else has the phone. Those of a guest go with them into
 * their account. Other tabs write too, perhaps for another account, so nothing is remembered here.
 */
function claim(): void {
  const id = accountId();
  const owner = readNumber(SEARCHES_OWNER_KEY);
  if (owner === id) return;
  const before = read(SEARCHES_KEY);
  const own = read(ownKey(SEARCHES_KEY));
  // Removed first: on a full phone the writes may fail, and must not leave the last user's in place.
  removeStored(SEARCHES_KEY);
  removeStored(ownKey(SEARCHES_KEY));
  writeText(SEARCHES_OWNER_KEY, String(id));
  if (owner && before.length) writeJson(ownKey(SEARCHES_KEY, owner), before);
  write(owner ? own : [...before, ...own]);
}

export function createRecentSearches(): RecentSearches {
  const list = () => {
    claim();
    return read(SEARCHES_KEY).slice(0, MOST);
  };
  return {
    list,
    remember: query => void write([query, ...list()]),
    forget() {
      claim();
      removeStored(SEARCHES_KEY);
    },
  };
}
