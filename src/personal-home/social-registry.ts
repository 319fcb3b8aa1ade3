import { createPartTable, type PartTable } from '../kernel/part-registry';

declare global {
  interface Window {
    /** Parts of the social pages and the message pages, "social.…" and "messages.…". */
    LmrSocialDoor?: PartTable;
  }
}

export function installSocialRegistry(): void {
  window.LmrSocialDoor = createPartTable();
}
