import { readJson, removeStored, writeJson } from '../../kernel/storage/storage';

const KEY = 'lumora_search_recent_v1';
const MOST = 12;

/** The newest first. */
export function recentSearches(): string[] {
  const stored = readJson<unknown[]>(KEY, [], Array.isArray);
  return stored.filter((query): query is string => typeof query === 'string' && query !== '').slice(0, MOST);
}

export function rememberSearch(query: string): void {
  writeJson(KEY, [query, ...recentSearches().filter(other => other !== query)].slice(0, MOST));
}

export const forgetSearches = () => removeStored(KEY);
