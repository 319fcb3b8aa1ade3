import { createPartTable, type PartTable } from '../../kernel/part-registry';

declare global {
  interface Window {
    /** The shell came from an app store, which updates it: the page offers no package. */
    LMR_STORE_BUILD?: boolean;
    /** Parts of the splash, "splash.…". */
    LmrSplashDoor?: PartTable;
  }
}

export function installStoreBuild(): void {
  window.LMR_STORE_BUILD = navigator.userAgent.includes('LumoraAppStore');
  window.LmrSplashDoor = createPartTable();
  if (window.LMR_STORE_BUILD) document.documentElement.classList.add('lmr-store-build');
}
