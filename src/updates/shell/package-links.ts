/** Where a package of the shell may come from. It has no hash: beside the phone's installer, these hosts are its only guard. */
import { buildSettings } from '../../kernel/build-settings';
import { wholeNumber } from '../../kernel/text/whole-number';

/** The server's version list. Numbers may come as text. */
export interface RemoteVersion {
  success?: boolean;
  version_code?: number | string;
  version_name?: string;
  min_supported_code?: number | string;
  release_channel?: string;
  beta_version_name?: string;
  beta_ota_revision?: number | string;
  stable_version_name?: string;
  stable_ota_revision?: number | string;
  apk_url?: string;
  apk_url_oss?: string;
  apk_filename?: string;
}

const { mainHost, standaloneHost, storageDomain, storageHost, storageBuckets } = buildSettings;

const SITE_BASE = `https://${mainHost}/lumora`;
export const APK_FTP_HREF = `${SITE_BASE}/lumora.apk`;
export const DEFAULT_FILE_NAME = 'lumora.apk';
const NAME_LENGTH = 120;
/** Stands for the page when a relative link is resolved. */
const OWN_FOLDER = 'https://page.invalid';

export const trimmed = (value: unknown): string => String(value ?? '').trim();
export const isProviderUrl = (url: string): boolean => url.toLowerCase().includes(storageDomain);
export const isStorageUrl = (url: string): boolean =>
  isProviderUrl(url) || url.toLowerCase().includes(storageHost);

function parse(url: string, base?: string): URL | null {
  try {
    return new URL(url, base);
  } catch {
    return null;
  }
}

export const hostOf = (url: string): string => parse(url)?.hostname.slice(0, 80) ?? '';

/** Anyone can rent a host of the storage provider, so only ours count. */
function isOwnHost(host: string): boolean {
  if ([storageHost, ...storageBuckets.split(',').map(trimmed)].includes(host)) return true;
  return [mainHost, standaloneHost].some(own => host === own || host.endsWith(`.${own}`));
}

export function isExternalApkHref(href: string): boolean {
  const absolute = parse(trimmed(href));
  const url = absolute ?? parse(trimmed(href), OWN_FOLDER);
  if (!url || !/\.apk$/i.test(url.pathname)) return false;
  return absolute ? url.protocol === 'https:' && isOwnHost(url.hostname) : url.origin === OWN_FOLDER;
}

/** The address on the main host of a file on the app's own domain; empty for any other. */
export function onMainHost(url: string): string {
  const found = parse(url);
  const isStandalone = found?.hostname.replace(/^www\./, '') === standaloneHost;
  return found && isStandalone ? SITE_BASE + found.pathname + found.search : '';
}

export function toPublicApkUrl(url?: string): string {
  const moved = onMainHost(trimmed(url));
  return moved.toLowerCase().startsWith(APK_FTP_HREF) ? moved : trimmed(url) || APK_FTP_HREF;
}

export function withApkCacheBust(url: string, code?: number): string {
  const address = toPublicApkUrl(url);
  return wholeNumber(code) > 0 && !address.includes('?') ? `${address}?v=${wholeNumber(code)}` : address;
}

export const ftpApkHref = (code?: number): string => withApkCacheBust(APK_FTP_HREF, code);

export function apkFtpFromRemote(remote: RemoteVersion | null, code?: number): string {
  const url = trimmed(remote?.apk_url);
  return withApkCacheBust(isProviderUrl(url) ? '' : url, code);
}

/** The provider's own endpoints refuse to hand out packages. */
export function ossApkQueryUrlAllowed(url: string): boolean {
  const host = parse(url)?.hostname;
  if (!host || host.includes('oss-accelerate')) return false;
  return !(
    host.endsWith(`.${storageDomain}`) && /\.oss-[a-z0-9-]+\.$/.test(host.slice(0, -storageDomain.length))
  );
}

export function apkOssFromRemote(remote: RemoteVersion | null): string {
  const site = trimmed(remote?.apk_url);
  const url = trimmed(remote?.apk_url_oss) || (isProviderUrl(site) ? site : '');
  return ossApkQueryUrlAllowed(url) ? url : '';
}

export function packageFileName(remote: RemoteVersion | null, current: string): string {
  const version = trimmed(remote?.version_name);
  const names = [trimmed(remote?.apk_filename), version ? `Lumorav${version}.apk` : current];
  return names.find(name => /^[^/\\]*\.apk$/i.test(name) && name.length <= NAME_LENGTH) ?? DEFAULT_FILE_NAME;
}
