/** Brings divine mode into the player when an immersive look first needs it. */
import { isStackReady, loadStack, stackUrl } from '../../divine-mode/load-stack';

declare global {
  interface Window {
    LmrZanferDivineLoader?: { ensureReady(): Promise<boolean>; entryUrl(): string; isReady(): boolean };
    /** Divine mode never switches itself on in this page. */
    DivineModeAutoInitDisabled?: boolean;
  }
}

export async function ensureReady(): Promise<boolean> {
  if (!(await loadStack())) return false;
  if (!document.getElementById('divine-mode-styles')) window.DivineModeManagerEarly!.injectStylesFallback();
  return true;
}

export function installDivineLoader(): void {
  window.DivineModeAutoInitDisabled = true;
  window.LmrZanferDivineLoader = { ensureReady, entryUrl: stackUrl, isReady: isStackReady };
  window.LmrPlayerWebDoor!.register('web.autoInitOff', true);
  window.LmrPlayerWebDoor!.register('web.loader', window.LmrZanferDivineLoader);
  // Retired. An old caller finds it, and nothing happens.
  const LmrZanferDivineBridge = {
    MODE_PRESETS: {},
    activate: async () => false,
    deactivate() {},
    async onTrack() {},
    isActive: () => false,
  };
  Object.assign(window, { LmrZanferDivineBridge });
}
