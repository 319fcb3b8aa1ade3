import { commands } from 'vitest/browser';

declare module 'vitest/browser' {
  interface BrowserCommands {
    /** Empties what the browser keeps for the page: storage, databases, caches, files, cookies. */
    forgetEverything(): Promise<void>;
  }
}

sessionStorage.clear();
await commands.forgetEverything();
