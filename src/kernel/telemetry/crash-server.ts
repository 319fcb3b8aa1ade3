/*
 * Gives the crash log the address and headers for its requests. What other modules have registered
 * comes first, and the page's start settings, the build's address and the headers made here fill
 * in until then.
 */
import { isNativeApp } from '../native-bridge';
import type { PartRegistry } from '../part-registry';
import { withoutEndSlashes } from '../request/address';
import { APP_HEADER, SESSION_HEADER } from '../request/own-servers';
import { readText } from '../storage/storage';
import { SESSION_KEY } from '../storage/stored-keys';
import type { NativeAppPart } from './crash-facts';

export interface CrashServer {
  url(path: string): string;
  headers(): Record<string, string>;
}

/** The crash log runs before every list, so it asks for the server's address each time. */
export function createCrashServer(parts: PartRegistry, defaultBase: string): CrashServer {
  return {
    // An empty address counts as none and falls through to the next. The path must come without a
    // leading slash, as one is added here.
    url(path) {
      const base =
        parts.part<{ apiBase?: string }>('native.appConfig')?.apiBase ||
        window.LMR_CFG_BOOT?.apiBase ||
        defaultBase;
      return `${withoutEndSlashes(base)}/${path}`;
    },
    headers() {
      const json = { 'Content-Type': 'application/json' };
      const app = parts.part<NativeAppPart>('native.app');
      // The app's own headers replace those below entirely; they are handed just the content type.
      if (app?.nativeRequestHeaders) return app.nativeRequestHeaders(json);
      const native = isNativeApp();
      const session = native ? readText(SESSION_KEY) : '';
      // Spreading an empty session adds nothing, so its header is left out rather than sent empty.
      return {
        ...json,
        [APP_HEADER]: native ? '1' : '0',
        'X-Requested-With': 'XMLHttpRequest',
        ...(session && { [SESSION_HEADER]: session }),
      };
    },
  };
}
