import { isNativeApp } from '../kernel/native-bridge';
import type { createReload } from '../updates/page/reload';
import type { createNativeSplash } from './splash/splash';

declare global {
  interface Window {
    /** What the shell adds to the facades of the splash and the updates. */
    LmrInShell?: { createNativeSplash: typeof createNativeSplash; createReload: typeof createReload };
  }
}

/**
 * What only the shell needs has a script of its own. On the phone it runs before the next list, which builds
 * on it. A browser gets it when the About page shows its versions.
 */
export function includeShellScript(): void {
  const base = window.LMR_CONTENT_CONFIG!.contentScriptBase;
  if (isNativeApp()) document.write(`<script src="${base}in-shell.js"></script>`);
}
