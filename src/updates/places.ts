/** Where the two copies of the app lie: the package's own, and the one that updates write. */

import { buildSettings } from '../kernel/build-settings';
import { isBridgeFileUrl } from '../kernel/native-bridge';
import { withoutEndSlashes } from '../kernel/request/address';

export const PACKAGE_ENTRY = 'app/lumora/index.html';

export const isOtaFileUrl = (url: unknown): boolean => /lumora-ota[\\/]current/i.test(String(url ?? ''));
export const isRunningFromOtaDir = (): boolean => isOtaFileUrl(location.href);
export const bundledEntry = (): string => window.LMR_APP_CONFIG?.localAppUrl || PACKAGE_ENTRY;

/** The shell misses a local file whose address has a query or a fragment. */
export const bareUrl = (url: unknown): string => String(url ?? '').replace(/[?#].*$/, '');

/** A relative entry begins at the shell's web root, not in the running page's folder. */
export function toAbsoluteAppEntryUrl(entryUrl: unknown): string {
  const url = bareUrl(entryUrl);
  if (!url || isBridgeFileUrl(url) || /^https?:/i.test(url)) return url;
  const origin = location.origin === 'null' ? buildSettings.nativeOrigin : location.origin;
  return `${withoutEndSlashes(origin)}/${url.replace(/^\/+/, '')}`;
}
