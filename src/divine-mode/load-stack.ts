/** Fetches the script of divine mode, for the player and for the page mode. */
import { loadScript } from '../kernel/load-script';
import { isNativeApp } from '../kernel/native-bridge';
import { within } from '../kernel/request/within';

declare global {
  interface Window {
    /** Module → version, from a page that hosts divine mode. */
    DivineModeModuleVersions?: Record<string, string>;
  }
}

const PATIENCE_MS = 20_000;

export const stackUrl = () => `${window.LmrZanferAssetBase!.root()}js/divineModeEarlyInit.js`;

/** Browsers keep a script as long as its address stays. The shell serves its files only without a query. */
export function versioned(url: string): string {
  if (isNativeApp()) return url;
  const versions = Object.values(window.DivineModeModuleVersions ?? {}).join('.');
  return `${url}?v=${encodeURIComponent(versions || Math.round(performance.timeOrigin))}`;
}

export const isStackReady = () =>
  ['web.managerClass', 'web.pluginManager'].every(name => window.LmrPlayerWebDoor!.part(name));

/** Never rejects. After a failure the next call asks again. */
export async function loadStack(): Promise<boolean> {
  if (isStackReady()) return true;
  const url = versioned(stackUrl());
  await within(PATIENCE_MS, loadScript(url)).catch(() => {});
  // An error page loads as well as a script does.
  if (!isStackReady()) window.__lmrScripts?.delete(url);
  return isStackReady();
}
