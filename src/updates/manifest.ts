/** The bundle that the server offers. The engine and the version line both ask for it. */
import { buildSettings } from '../kernel/build-settings';
import { isPlainObject } from '../kernel/is-plain-object';
import { APP_HEADER, SESSION_HEADER } from '../kernel/request/own-servers';
import { readJson, readText, removeStored, writeJson } from '../kernel/storage/storage';
import { SESSION_KEY } from '../kernel/storage/stored-keys';
import { type BundleIndex, toIndex } from './bundle-files';
import { localVersionCode, shellQuery } from './installed-shell';
import { badRevisions } from './records';
import { revNum } from './revision';
import { timedJson } from './timed-fetch';

export interface Manifest extends BundleIndex {
  success?: boolean;
  bundle_base?: string;
  bundle_base_oss?: string;
  zip_url?: string;
  zip_url_oss?: string;
  zip_sha256?: string;
  zip_bytes?: number;
  min_shell_code?: number;
}

const OTA_MANIFEST_CACHE_KEY = 'lumora_ota_remote_manifest_cache_v1';
export const OTA_HOT_UPDATE_TIMEOUT_MS = 20_000;

const toManifest = (answer: unknown): Manifest => ({ ...(answer as object), ...toIndex(answer) });

function otaAuthHeaders(code: number): Record<string, string> {
  const own = { [APP_HEADER]: '1' };
  const session = readText(SESSION_KEY);
  return {
    ...(window.LumoraNativeApp?.nativeRequestHeaders?.(own) ?? {
      ...own,
      ...(session && { [SESSION_HEADER]: session }),
    }),
    ...(code > 0 && { 'X-Lumora-Apk-Code': String(code) }),
  };
}

async function askManifest(timeoutMs: number, headers: Record<string, string> = {}): Promise<Manifest> {
  const code = await localVersionCode();
  const url = window.LMR_APP_CONFIG?.otaManifestUrl || `${buildSettings.apiBase}/api/native-ota-manifest.php`;
  const all = { ...headers, ...otaAuthHeaders(code) };
  return toManifest(await timedJson(url + shellQuery(code), timeoutMs, 'remote manifest', all));
}

/** The newest release there is. It may not be meant for this account, so the engine never sees it. */
export const fetchNewestManifest = (timeoutMs: number) =>
  askManifest(timeoutMs, { 'X-LMR-Channel': 'latest' });

/** The release that the account is offered. */
export async function fetchRemoteManifest(timeoutMs: number): Promise<Manifest> {
  const session = readText(SESSION_KEY);
  const manifest = await askManifest(timeoutMs);
  const { revision } = manifest;
  if (revNum(revision) && session === readText(SESSION_KEY))
    writeJson(OTA_MANIFEST_CACHE_KEY, { revision, ts: Date.now(), manifest });
  return manifest;
}

/** The last answer, if it came at that time or later. It is as large as a script, so it is not fetched twice. */
export function manifestSince(time: number): Manifest | null {
  if (!time) return null;
  const { ts = 0, manifest } = readJson<{ ts?: number; manifest?: unknown }>(
    OTA_MANIFEST_CACHE_KEY,
    {},
    isPlainObject,
  );
  return manifest && ts >= time && ts <= Date.now() ? toManifest(manifest) : null;
}

/** The next account may be offered another release. */
export const forgetManifest = () => removeStored(OTA_MANIFEST_CACHE_KEY);

/** Not on offer is a bundle that needs a newer shell, or has failed to start on this phone. */
export function isOnOffer(manifest: Manifest, shellCode: number): boolean {
  if (manifest.success !== true || badRevisions().includes(revNum(manifest.revision))) return false;
  return !(shellCode > 0 && shellCode < Number(manifest.min_shell_code));
}
