/** Whose library the phone keeps. Whoever else signs in finds nothing of it, and sends nothing of it. */
import { readNumber, writeText } from '../kernel/storage';
import { handOver } from './play-progress';

const OWNER_KEY = 'lumora_sync_owner_v1';

/** True when someone is signed in. What the phone still keeps of someone else is gone by then. */
export function claimLibrary(): boolean {
  const viewer = window.LmrSocialUser?.bootUser();
  if (!viewer?.isLoggedIn) return false;
  const { id } = viewer;
  const owner = readNumber(OWNER_KEY);
  if (owner === id) return true;
  writeText(OWNER_KEY, String(id));
  if (owner) {
    handOver(owner, id);
    window.LumoraSync!.clearOnLogout();
  }
  return true;
}
