/** Links of the packaged page. Pages that only the server has open there, app packages go to the installer. */
import { isNativeApp } from '../kernel/native-bridge';

export interface NativeNav {
  /** The full address of a page on the server. */
  serverPageUrl(path: string): string;
  /** Where a link really leads; for whoever sets the page's address. */
  nativeResolveLink(href: string): string;
  bindNativeLinkNavigation(): void;
}

declare global {
  interface Window {
    LmrNativeNav?: NativeNav;
  }
}

const SERVER_PAGE = 'content/index.php';

const serverPageUrl = (path: string) => window.LmrNativeConfig!.absApi(path);

function resolveLink(link: string): string {
  const href = String(link ?? '').trim();
  if (/^(#|javascript:|https?:\/\/)/i.test(href) || !href.includes(SERVER_PAGE)) return href;
  return serverPageUrl(href.replace(/^\.\.\//, ''));
}

function followLink(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest('a[href]') : null;
  if (!(link instanceof HTMLAnchorElement)) return;
  const written = link.getAttribute('href') ?? '';
  const apk = window.LmrNativeApk;
  if ([link.href, written].some(href => apk?.isExternalApkHref(href))) {
    event.preventDefault();
    void apk?.openExternalUrl(link.href, apk.apkGate?.apkFileName);
    return;
  }
  const resolved = resolveLink(written);
  if (resolved === written) return;
  event.preventDefault();
  location.assign(resolved);
}

export function installNativeNav(): void {
  window.LmrNativeNav = {
    serverPageUrl,
    nativeResolveLink: resolveLink,
    bindNativeLinkNavigation() {
      if (isNativeApp()) document.addEventListener('click', followLink, true);
    },
  };
  window.LmrNativeConfig!.nativePartRegister('native.nav', window.LmrNativeNav);
}
