/** Where the app itself is passed on: its versions, its packages, a link to share. */
import { buildSettings } from '../kernel/build-settings';
import { isNativeApp } from '../kernel/native-bridge';
import { probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import { toast } from '../kernel/toast';
import { byId, type Hub } from './hub-box';

/**
 * Fields may be missing, and setPackages({}) relies on that to fill the links before the server
 * has answered.
 */
interface Versions {
  success?: boolean;
  version_name?: string;
  version_code?: number;
  ota_revision?: string;
  apk_url_oss?: string;
  apk_url?: string;
  /** Addresses by store, where a package lies on the storage host. */
  apk_vendors_oss?: Record<string, string>;
  download_page?: string;
}

const apiBase = () => window.LMR_CONTENT_CONFIG!.apiBase;
const packages = () => document.querySelectorAll<HTMLAnchorElement>('a[data-lmr-apk]');

/**
 * An empty string means that the version isn't known: in a browser, in a shell without the call,
 * or when the call fails.
 */
async function installedLabel(): Promise<string> {
  const app = window.LumoraNativeApp;
  if (!isNativeApp() || !app?.getInstalledAppInfo) return '';
  const info = await app.getInstalledAppInfo()?.catch(() => undefined);
  return (info && app.formatInstalledShellLabel(info)) || '';
}

/**
 * Runs twice for an opened page, first with nothing and then with the server's answer. A store
 * link without its own address gets a built one: for store 'abc' and version_code 12 it ends in
 * /lumora-abc.apk?v=12, and without a code the query is left out. The official link keeps its
 * present address until the answer brings one.
 */
function setPackages({ apk_url_oss, apk_url, apk_vendors_oss = {}, version_code }: Versions): void {
  for (const link of packages()) {
    const store = link.dataset['lmrApk']!;
    const official = apk_url_oss || apk_url;
    if (store !== 'official') {
      link.href =
        apk_vendors_oss[store] ||
        `${apiBase()}/lumora-${store}.apk${version_code ? `?v=${version_code}` : ''}`;
    } else if (official) link.href = official;
  }
}

async function fillDownloadPage(): Promise<void> {
  const line = byId('profile-download-ver');
  const share = byId('profile-download-copy');
  // Set just when empty, so the address that an earlier answer put there survives the next opening
  // of the page.
  if (share) share.dataset['shareUrl'] ||= `${buildSettings.publicOrigin}/lumora/download/`;
  setPackages({});
  // Read before the request, so the catch below has it to show when the server can't be reached.
  const installed = await installedLabel();
  try {
    const versions = await window.LumoraNativeApp!.fetchJson<Versions>('version_lumora.php');
    if (!versions?.success) return;
    // Version name 1.4.0 without a revision gives "v1.4.0 · OTA —".
    const published = `v${versions.version_name ?? ''} · OTA ${versions.ota_revision || '—'}`;
    if (line) line.textContent = installed ? `${installed} · 线上 ${published}` : published;
    if (share && versions.download_page) share.dataset['shareUrl'] = versions.download_page;
    setPackages(versions);
  } catch {
    // The phone still knows its own version.
    if (line) line.textContent = installed || '暂时无法获取版本信息';
  }
}

async function shareDownloadPage(): Promise<void> {
  const url = byId('profile-download-copy')!.dataset['shareUrl']!;
  const app = window.LumoraNativeApp;
  if (isNativeApp() && app?.shareToWeChat) {
    if (!(await app.shareToWeChat(url))) probe('share-app.wechat', { reason: 'fail', key: 'wx', url });
    return;
  }
  const copied = await app?.copyText(url);
  // Whoever can't have it copied can still read it.
  toast(copied ? '已复制下载页链接' : url);
}

/** In the shell a newer shell installs itself; in a browser the package is an ordinary link. */
async function installNewerShell(event: Event): Promise<void> {
  // Called below without its object, so it must not depend on this.
  const install = window.LumoraNativeApp?.downloadApkIfNewer;
  if (!isNativeApp() || !install) return;
  // Both calls have to come before the first await: after it the browser has already followed the
  // link. In a browser the function returned above and the link works as usual.
  event.preventDefault();
  event.stopPropagation();
  try {
    toast((await install()) ? '正在下载新壳' : '已是最新壳');
  } catch (error) {
    toast(sentenceOf(error, '下载未开始'));
  }
}

export function bindDownloadPage(hub: Hub): void {
  byId('btn-profile-download')?.addEventListener('click', () => {
    // Not awaited, so the overlay opens at once and the version line fills in later.
    void fillDownloadPage();
    hub.openProfileOverlay('profile-download');
  });
  byId('profile-download-copy')?.addEventListener('click', () => void shareDownloadPage());
  for (const id of ['profile-download-apk', 'profile-download-ver']) {
    // The capture phase lets installNewerShell stop the click before it gets to elements inside
    // the link.
    byId(id)?.addEventListener('click', event => void installNewerShell(event), { capture: true });
  }
}
