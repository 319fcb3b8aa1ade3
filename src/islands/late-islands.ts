import { lateRoom } from '../kernel/late-room';
import { isNativeApp } from '../kernel/native-bridge';
import { applyRescueSwitch } from './island-switches';

/** A browser gets only the toast bubble from them. */
export function installLateIslands(): void {
  applyRescueSwitch();
  const load = lateRoom('islands');
  // The home page of the shell has an island. Without them the classic screens stay.
  if (isNativeApp()) load().catch(() => {});
}
