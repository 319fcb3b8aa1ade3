/** Whose library the phone keeps. Whoever else signs in finds nothing of it, and sends nothing of it. */
import { readNumber, writeText } from '../kernel/storage';
import { userIdOf } from '../kernel/user';
import { handOver } from './play-progress';

const OWNER_KEY = 'lumora_sync_owner_v1';

/** True when someone is signed in. What the phone still keeps of someone else is gone by then. */
export function claimLibrary(): boolean {
  const user = window.LumoraNativeApp?.currentUser?.();
  if (!user?.logged_in) return false;
  const id = userIdOf(user.id || user.user_id);
  if (!id) return true;
  const owner = readNumber(OWNER_KEY);
  if (owner === id) return true;
  writeText(OWNER_KEY, String(id));
  if (owner) {
    handOver(owner, id);
    window.LumoraSync!.clearOnLogout();
  }
  return true;
}
