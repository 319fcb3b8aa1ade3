/** Script lists that a page has left out and names in `__LMR_LAZY_LISTS__`: loaded when first needed. */
import { loadScript } from '../kernel/load-script';
import { createSharedRuns } from '../kernel/request/shared-runs';

export interface LazyLists {
  /** Settles when every file of the list has loaded or failed. A failed one is tried again next time. */
  ensure(list: string): Promise<void>;
}

declare global {
  interface Window {
    LmrLazyLists?: LazyLists;
  }
}

function addressOf(path: string): string {
  if (/^(https?:|\/|js\/|sync\/)/.test(path)) return path;
  return (window.LMR_CONTENT_CONFIG?.contentScriptBase || 'js/') + path;
}

/** Each file finds what those before it have published. */
async function load(paths: readonly string[]): Promise<void> {
  for (const path of paths) {
    await loadScript(addressOf(path)).catch(error => console.warn(error));
  }
}

export function installLazyLists(): void {
  const sharedLoads = createSharedRuns<void>();
  window.LmrLazyLists = {
    ensure(list) {
      return sharedLoads(list, () => load(window.__LMR_LAZY_LISTS__?.[list] ?? []));
    },
  };
}
