import { createPartRegistry, type PartRegistry } from './part-registry';

declare global {
  interface Window {
    /** Parts of the app shell, "shell.…". */
    LmrShellDoor?: PartRegistry;
    /** Parts of the player page, "web.…". */
    LmrPlayerWebDoor?: PartRegistry;
  }
}

/** The registries that modules of several lists need from the start. */
export function installPartRegistries(): void {
  window.LmrShellDoor = createPartRegistry();
  window.LmrPlayerWebDoor = createPartRegistry();
}
