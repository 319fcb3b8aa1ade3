/** Whose library the phone keeps. Whoever else signs in finds nothing of it, and sends nothing of it. */
import { accountId, ownKey } from '../kernel/account';
import { readNumber, readText, removeStored, writeText } from '../kernel/storage/storage';
import { LIBRARY_OWNER_KEY, OUTBOX_KEY, PLAYS_KEY, PROGRESS_KEY } from '../kernel/storage/stored-keys';

/** Everybody's positions and plays, and those that the cloud has yet to hear, wait on the phone until they come back. */
function handOver(key: string, from: number, to: number): void {
  const leaving = readText(key);
  const coming = readText(ownKey(key, to));
  // Removed first: on a full phone the writes may fail, and must not leave the last user's in place.
  removeStored(key);
  removeStored(ownKey(key, to));
  if (coming) writeText(key, coming);
  if (leaving) writeText(ownKey(key, from), leaving);
}

/** True when someone is signed in. What the phone still keeps of someone else is gone by then. */
export function claimLibrary(): boolean {
  const id = accountId();
  if (!id) return false;
  const owner = readNumber(LIBRARY_OWNER_KEY);
  if (owner === id) return true;
  writeText(LIBRARY_OWNER_KEY, String(id));
  if (owner) {
    for (const key of [PROGRESS_KEY, PLAYS_KEY, OUTBOX_KEY]) handOver(key, owner, id);
    window.LumoraSync!.clearOnLogout();
  }
  return true;
}
