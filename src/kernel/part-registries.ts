import { createPartRegistry, createPartTable, type PartRegistry, type PartTable } from './part-registry';

declare global {
  interface Window {
    /** Parts of the app shell, "shell.…". */
    LmrShellDoor?: PartRegistry;
    /** Parts of the player page, "web.…". */
    LmrPlayerWebDoor?: PartRegistry;
    /** Parts of random listening, "rand.…". */
    LmrRandomRoomDoor?: PartRegistry;
    /** Parts of the moments, "moments.…". */
    LmrMomentsDoor?: PartRegistry;
    /** Keepers of the scroll position under the full player, "scroll.…". */
    LmrScrollDoor?: PartTable;
    /** Parts of the skin packs, "theme.…". */
    LmrThemeDoor?: PartTable;
  }
}

/** The registries that modules of several lists need from the start. */
export function installPartRegistries(): void {
  window.LmrShellDoor = createPartRegistry();
  window.LmrPlayerWebDoor = createPartRegistry();
  window.LmrRandomRoomDoor = createPartRegistry();
  window.LmrMomentsDoor = createPartRegistry();
}

/** The registries of the player shell's own list. */
export function installPlayerRegistries(): void {
  window.LmrScrollDoor = createPartTable();
  window.LmrThemeDoor = createPartTable();
}
