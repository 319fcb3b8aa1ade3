/** Chooses the newest package's address and hands it to the shell, which downloads it and opens the installer. */

import { isNativeApp, nativePlugin, type PackageDownload } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { wholeNumber } from '../../kernel/text/whole-number';
import { toast } from '../../kernel/toast';
import { acknowledge, type GateState } from './gate-state';
import { mayInstall } from './install-socket';
import {
  apkFtpFromRemote,
  apkOssFromRemote,
  hostOf,
  isExternalApkHref,
  isProviderUrl,
  isStorageUrl,
  onMainHost,
  packageFileName,
  type RemoteVersion,
  trimmed,
} from './package-links';

/** Older shells download only from the site. */
const OSS_CNAME_MIN_CODE = 382;
/** Older shells never turn to the second address by themselves. */
const FALLBACK_MIN_CODE = 373;

/**
 * The check and the prompts come in as functions, because the gate builds all three parts and they
 * call one another.
 */
interface Gate {
  fetchRemoteAppVersion(): Promise<RemoteVersion | null>;
  resolveApkRequired(options: { force: boolean }): Promise<boolean>;
  showApkRequiredPrompt(options: { force: boolean }): void;
}

const reportLink = (reason: string, href: string) => probe('apk-gate.href', { reason, key: 'href', href });
const reportFallback = (reason: string, from: string, to: string, more = {}) =>
  probe('apk.fallback', { reason, key: 'fallback', from, to, ...more });

/**
 * Nobody waits for this request. Success and failure both end in a report, so it cannot disturb
 * the download.
 */
function reportReach(url: string): void {
  const report = (reason: string, fields: object) =>
    probe('apk.dm', { reason, key: 'head', host: hostOf(url), oss: 0, ...fields });
  window.fetch(url, { method: 'HEAD', credentials: 'omit', cache: 'no-store' }).then(
    ({ status, headers }) => report('js-head', { http: status, len: headers.get('Content-Length') ?? '' }),
    error => report('js-head-fail', { msg: messageOf(error).slice(0, 80) }),
  );
}

/**
 * `window.open` is tried only without the plugin, and its null result leads to the failure
 * message. If the plugin itself rejects, so does this function, and no toast appears.
 */
export async function openApkInSystemBrowser(url: string): Promise<void> {
  const browser = nativePlugin('Browser', 'open');
  if (browser) await browser.open({ url });
  toast(browser || window.open(url, '_system') ? '已用系统浏览器打开，请安装' : '无法打开下载');
}

export function createShellPackage(state: GateState, gate: Gate) {
  // The current name goes in as a candidate for when the server names neither a file nor a
  // version. A version 1.2 without a file name gives `Lumorav1.2.apk`.
  function rememberApkFileName(remote: RemoteVersion | null): string {
    state.apkFileName = packageFileName(remote, state.apkFileName);
    return state.apkFileName;
  }

  // Also stores the site's address, even if the storage wins, because it is the fallback later.
  // Local 381 gets the site; local 382 gets the storage, provided that the server sent an address
  // that is allowed.
  function pickInAppApkUrl(remote: RemoteVersion | null, local: number, code: number): string {
    state.apkFtpUrl = apkFtpFromRemote(remote, code);
    return (local >= OSS_CNAME_MIN_CODE && apkOssFromRemote(remote)) || state.apkFtpUrl;
  }

  function applyRemoteApkUrls(remote: RemoteVersion | null, local: number, latest: number): void {
    rememberApkFileName(remote);
    state.apkUrl = pickInAppApkUrl(remote, local, latest);
  }

  /** The site's address comes from the server too, and passes the same test as any link. */
  const siteUrlBeside = (url: string) =>
    state.apkFtpUrl !== url && isExternalApkHref(state.apkFtpUrl) ? state.apkFtpUrl : '';

  function announce(url: string, filename: string, result: PackageDownload): void {
    const { purged, browser, queued, inProgress, installing, headLen = '' } = result;
    // A count of 0 is still reported; only a result without the field is skipped.
    if (purged !== undefined)
      probe('apk-gate.purge', { reason: 'ok', key: 'purge', n: purged, keep: filename });
    reportLink(browser ? 'browser' : queued || inProgress || installing ? 'dm' : 'other', url);
    const from = { host: hostOf(url), oss: flag(isProviderUrl(url)), headLen };
    probe('apk.dm', {
      reason: 'queued',
      key: 'js',
      ...from,
      queued: flag(queued),
      installing: flag(installing),
    });
    if (!isNativeApp() && !isProviderUrl(url)) reportReach(url);

    const code = state.remoteCode;
    state.dlToastCode = code;
    toast(
      installing
        ? '已有相同版本，正在打开安装'
        : inProgress || queued
          ? '正在下载，完成后会弹出安装'
          : '正在准备安装包',
    );
    const kind = inProgress ? 'inProgress' : queued ? 'queued' : 'other';
    if (code) probe('apk.toast', { reason: 'once', key: String(code), n: 1, kind });
  }

  // Rejects if the plugin is missing or its call fails, and `download` then turns to another
  // address. A result that comes back empty is treated as one with no fields.
  async function handOver(url: string, filename: string): Promise<void> {
    const shell = nativePlugin('LumoraStatusBar', 'openExternalUrl');
    if (!shell) throw new Error('The shell installs no packages');
    // Empty if `url` is the site's address already, or if that address fails the link test.
    const fallbackUrl = siteUrlBeside(url);
    const result = (await shell.openExternalUrl({ url, filename, fallbackUrl })) ?? {};
    announce(url, filename, result);
    // A queued download can still fail later, unseen by this code. So a shell at 370 that queued a
    // provider address is called a second time with the site's address, while one at 373 relies on
    // the `fallbackUrl` it was given.
    const mayStall = state.localCode < FALLBACK_MIN_CODE && (result.queued || result.inProgress);
    if (!mayStall || !isProviderUrl(url) || !fallbackUrl) return;
    reportLink('oss-fallback', fallbackUrl);
    reportFallback('js-old-shell', url, fallbackUrl, { local: state.localCode });
    await shell.openExternalUrl({ url: fallbackUrl, filename, fallbackUrl: '' });
  }

  // Both marks are cleared because either would keep `offerOrAutoApk` silent about this build. A
  // required update is demanded again at once, with `force`, whatever the user agreed to before.
  function fail(message: string): void {
    state.dlStartedCode = 0;
    acknowledge(state, 0);
    if (state.required) gate.showApkRequiredPrompt({ force: true });
    toast(message);
  }

  // Tries two addresses at most, since the second round runs with `mayFallBack` false and ends in
  // `fail`.
  async function download(url: string, filename: string, mayFallBack: boolean): Promise<void> {
    try {
      await handOver(url, filename);
    } catch {
      // A storage address gives way to the site's, and a file on the standalone host to the same
      // path on the main host. For other addresses the result is empty, and the download fails at
      // once.
      const other = mayFallBack && (isStorageUrl(url) ? siteUrlBeside(url) : onMainHost(url));
      if (!other) {
        reportLink('plugin-reject', url);
        return fail('安装包下载失败，请稍后在个人中心再试');
      }
      reportLink(isProviderUrl(url) ? 'oss-fallback' : 'host-fallback', other);
      reportFallback(isProviderUrl(url) ? 'oss-to-ftp' : 'host', url, other);
      await download(other, filename, false);
    }
  }

  /** Also for a package that is on its way, or lies on the phone: the shell knows, and opens its installer again. */
  async function openExternalUrl(link: string, fileName?: string): Promise<void> {
    if (!mayInstall()) return;
    let url = trimmed(link);
    if (!isExternalApkHref(url)) {
      reportLink('invalid', url);
      const site = siteUrlBeside(url);
      // Nothing is left to try if the refused link was the site's address itself, or if that
      // address fails the same test.
      if (!site) return fail('下载地址无效');
      reportFallback('invalid-to-ftp', url, site);
      url = site;
    }
    // Set before the hand-over, so that `isDownloading` is true while the shell works; `fail` sets
    // it back to 0.
    state.dlStartedCode = state.remoteCode;
    await download(url, trimmed(fileName) || state.apkFileName, true);
  }

  // Asks the server again, so the address is fresh. Without an answer it falls back to the
  // standard package on the site with the last known code, such as `lumora.apk?v=400`.
  async function installLatestApk(): Promise<void> {
    if (!mayInstall()) return;
    const remote = await gate.fetchRemoteAppVersion();
    applyRemoteApkUrls(remote, state.localCode, remote ? wholeNumber(remote.version_code) : state.remoteCode);
    // Not awaited: the caller is done once the address is chosen, and failures show up as toasts.
    void openExternalUrl(state.apkUrl);
  }

  /** Without `force` for who has just asked the server. False: the installed shell is the newest. */
  async function downloadApkIfNewer({ force = true } = {}): Promise<boolean> {
    if (!isNativeApp()) return false;
    await gate.resolveApkRequired({ force });
    const { localCode: local, remoteCode: latest } = state;
    const isNewer = latest > local;
    // Silence matters only if nothing newer is known. With local 390 and 400 known from an earlier
    // check the download goes ahead, but with 400 on both sides "current" would be a guess, so it
    // throws.
    if (!isNewer && state.unanswered) throw new Error('检查更新失败，请稍后重试');
    const reason = isNewer ? 'download' : 'current';
    probe('profile.apk-tap', { reason, key: reason, local, latest });
    if (isNewer) void openExternalUrl(state.apkUrl);
    return isNewer;
  }

  return {
    rememberApkFileName,
    pickInAppApkUrl,
    applyRemoteApkUrls,
    openExternalUrl,
    installLatestApk,
    downloadApkIfNewer,
  };
}
