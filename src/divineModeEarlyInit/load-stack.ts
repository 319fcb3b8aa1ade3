/** Fetches the script of divine mode, for the player and for the page mode. */
import { loadScript } from '../kernel/load-script';
import { within } from '../kernel/request/within';

const PATIENCE_MS = 20_000;

export const stackUrl = () => `${window.LmrZanferAssetBase!.root()}js/divineModeEarlyInit.js`;

export const isStackReady = () =>
  ['web.managerClass', 'web.pluginManager'].every(name => window.LmrPlayerWebDoor!.part(name));

/** Never rejects. After a failure the next call asks again. */
export async function loadStack(): Promise<boolean> {
  if (isStackReady()) return true;
  const url = stackUrl();
  await within(PATIENCE_MS, loadScript(url)).catch(() => {});
  // An error page loads as well as a script does.
  if (!isStackReady()) window.__lmrScripts?.delete(url);
  return isStackReady();
}
