/** The tags that narrow the pool. The account holds them; the phone keeps a copy. */
import { ownKey, watchAccount } from '../kernel/account';
import { readText, removeStored, writeText } from '../kernel/storage/storage';
import { storedList, textsOf } from './recent-lists';

const PICK = 'api/random/pick.php';

const stored = storedList('lmr_random_pick_v1');
/** Set while the server lacks the phone's newest choice: then its older list must not win. */
const unsentKey = () => ownKey('lmr_random_pick_unsent_v1');
let changes = 0;
let posts: Promise<void> = Promise.resolve();

export const chosenTags = stored.read;
/** The order in which they were chosen says nothing. */
export const chosenSet = () => [...chosenTags()].sort().join();
export const pickLabel = () => (chosenTags().length ? '自选' : '随机');

export function appendQuery(url: string): string {
  const keys = chosenTags().join(',');
  return keys ? `${url}${url.includes('?') ? '&' : '?'}tags=${encodeURIComponent(keys)}` : url;
}

/** One post at a time, so that the newest arrives last. */
function save(): void {
  const change = ++changes;
  const sameAccount = watchAccount();
  const isNewest = () => change === changes && sameAccount();
  writeText(unsentKey(), '1');
  posts = posts
    .then(async () => {
      if (!isNewest()) return;
      const body = JSON.stringify({ tags: chosenTags() });
      const init = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body };
      const answer = await window.LumoraNativeApp!.fetchJson<{ success?: boolean }>(PICK, init);
      if (isNewest() && answer?.success !== false) removeStored(unsentKey());
    })
    .catch(() => {});
}

export function chooseTags(keys: string[]): void {
  stored.write(keys);
  save();
}

export function toggleTag(key: string): void {
  const keys = chosenTags();
  chooseTags(keys.includes(key) ? keys.filter(other => other !== key) : [...keys, key]);
}

/** Brings the phone's copy and the account's list together. Never rejects. */
export async function hydrateTags(): Promise<void> {
  if (readText(unsentKey())) return save();
  const before = changes;
  const sameAccount = watchAccount();
  const answer = await window
    .LumoraNativeApp!.fetchJson<{ success?: boolean; tags?: unknown }>(PICK)
    .catch(() => null);
  // Nobody has said that the list is empty unless there is one.
  if (answer?.success === false || !Array.isArray(answer?.tags)) return;
  if (sameAccount() && changes === before) stored.write(textsOf(answer.tags));
}
