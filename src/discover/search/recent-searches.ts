import { keepForAccount } from '../../kernel/account';

const KEY = 'lumora_search_recent_v1';
const MOST = 12;

export interface RecentSearches {
  /** The newest first. */
  list(): string[];
  remember(query: string): void;
  forget(): void;
}

export function createRecentSearches(): RecentSearches {
  const kept = keepForAccount<unknown[]>(KEY, () => [], Array.isArray);
  const list = () =>
    kept
      .read()
      .filter((query): query is string => typeof query === 'string' && query !== '')
      .slice(0, MOST);
  return {
    list,
    remember: query => kept.write([query, ...list().filter(other => other !== query)].slice(0, MOST)),
    forget: kept.forget,
  };
}
