/** Copies one splash animation that the phone still lacks, so that after a few starts it has them all. */
import { nativePlugin } from '../../kernel/native-bridge';
import type { FilesService } from '../../kernel/native-plugins';
import { probe } from '../../kernel/probe';
import { readNumber, writeText } from '../../kernel/storage/storage';
import { textOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';

/** Written by hand, so any field may hold anything. */
interface Catalogue {
  /** Carried by the app's package, so it is never missing. */
  apkFallback?: unknown;
  /** Carried by the web bundle. */
  ota?: unknown;
  /** All animations in use. */
  gifs?: unknown;
}

type Files = Pick<FilesService, 'stat' | 'uri' | 'download'>;

/** The animation starts after the splash has gone, so the first screen never waits for it. */
const AFTER_SPLASH_MS = 400;
const SITE_FOLDER = 'splash/';
const BUNDLE_FOLDER = 'app/mobile/native/zanfer-assets/images/splash/';
const OWN_FOLDER = 'lumora-splash';
const APPLIED_FOLDER = 'lumora-ota/current/zanfer-assets/images/splash';
const URI_LENGTH = 96;
const FAILED_AT_KEY = 'lmr_splash_fetch_failed_at_v1';
/** On a full phone every start would fetch an animation for nothing. */
const REST_MS = 24 * 3_600_000;
/** Names come from the server and become paths. */
const PLAIN_GIF = /^[^/\\]+\.gif$/i;

const textsOf = (list: unknown): string[] => (Array.isArray(list) ? list.map(textOf) : []);

const serverUrl = (path: string) => `${window.LmrNativeConfig!.apiBase()}/${path}`;

async function loadFrom(folder: string): Promise<Catalogue | null | undefined> {
  const answer = await fetch(serverUrl(`${folder}catalog.json`), { cache: 'no-store' });
  return window.LmrNativeConfig!.parseJsonResponse<Catalogue>(answer);
}

const loadCatalogue = () => loadFrom(SITE_FOLDER).catch(() => loadFrom(BUNDLE_FOLDER));

function animationUrl(name: string, catalogue: Catalogue): string {
  const ota = textsOf(catalogue.ota);
  const inBundle = ota.length === 0 || ota.includes(name);
  return serverUrl((inBundle ? BUNDLE_FOLDER : SITE_FOLDER) + encodeURIComponent(name));
}

/** 0 for an empty file, -1 when nothing is there. */
async function sizeOf(files: Files, path: string): Promise<number> {
  try {
    return wholeNumber((await files.stat({ path })).size);
  } catch {
    return -1;
  }
}

async function uriOf(files: Files, path: string): Promise<string> {
  const found = await files.uri({ path }).catch(() => null);
  return (found?.uri ?? '').slice(-URI_LENGTH);
}

async function findMissing(files: Files, names: string[], fallback: string): Promise<string[]> {
  const missing: string[] = [];
  for (const name of names) {
    if (name.toLowerCase() === fallback.toLowerCase()) continue;
    const isThere =
      (await sizeOf(files, `${OWN_FOLDER}/${name}`)) > 0 ||
      (await sizeOf(files, `${APPLIED_FOLDER}/${name}`)) > 0;
    if (!isThere) missing.push(name);
  }
  return missing;
}

async function describeDisk(files: Files) {
  const [diskUri, otaUri, v1Disk, v1Ota, v5Disk, v5Ota] = await Promise.all([
    uriOf(files, OWN_FOLDER),
    uriOf(files, APPLIED_FOLDER),
    sizeOf(files, `${OWN_FOLDER}/video1.gif`),
    sizeOf(files, `${APPLIED_FOLDER}/video1.gif`),
    sizeOf(files, `${OWN_FOLDER}/video5.gif`),
    sizeOf(files, `${APPLIED_FOLDER}/video5.gif`),
  ]);
  return { diskUri, otaUri, v1Disk, v1Ota, v5Disk, v5Ota };
}

const report = (reason: string, fields = {}) => probe('splash.disk', { reason, key: 'prefetch', ...fields });

export async function downloadMissingAnimation(): Promise<void> {
  const files = nativePlugin('Files', 'download') as Files | null;
  if (!files) return report('no-fs');
  const sinceFailure = Date.now() - readNumber(FAILED_AT_KEY);
  if (sinceFailure >= 0 && sinceFailure < REST_MS) return report('prefetch-skip');
  const catalogue = await loadCatalogue().catch(() => null);
  if (!catalogue) return report('catalog-miss');
  const names = textsOf(catalogue.gifs).filter(name => PLAIN_GIF.test(name));
  if (!names.length) return report('catalog-empty');

  const missing = await findMissing(files, names, textOf(catalogue.apkFallback));
  const haveN = names.length - missing.length;
  const disk = await describeDisk(files);
  const name = missing[Math.floor(Math.random() * missing.length)];
  if (!name) return report('prefetch-skip', { haveN, missN: 0, ...disk });
  try {
    await files.download({ url: animationUrl(name, catalogue), path: `${OWN_FOLDER}/${name}` });
    report('prefetch-ok', { name, haveN: haveN + 1, missN: missing.length - 1, ...disk });
  } catch {
    writeText(FAILED_AT_KEY, String(Date.now()));
    report('prefetch-fail', { name, haveN, missN: missing.length, ...disk });
  }
}

export function scheduleAnimationDownload(): void {
  setTimeout(downloadMissingAnimation, AFTER_SPLASH_MS);
}
