import { vi } from 'vitest';
import { commands } from 'vitest/browser';
import { installPartRegistries } from '../src/kernel/part-registries';
import { installStateWrite } from '../src/kernel/storage/state-write';
import { publishLayers } from '../src/native/layers/overlay-stack';

declare module 'vitest/browser' {
  interface BrowserCommands {
    /** Empties what the browser keeps for the page: storage, databases, caches, files, cookies. */
    forgetEverything(): Promise<void>;
  }
}

// One second, the default, is too short on a busy machine, and there is no setting for it.
const { waitFor } = vi;
vi.waitFor = (check, options = 10_000) => waitFor(check, options);

sessionStorage.clear();
await commands.forgetEverything();

// As the first script list leaves them, which the page can't do without.
installPartRegistries();
installStateWrite();
publishLayers();
