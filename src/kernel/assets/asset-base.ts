import { buildSettings } from '../build-settings';
import { hasBridgeScheme, isBridgeFileUrl, isNativeBridge, toPageUrl } from '../native-bridge';
import { withoutEndSlashes } from '../request/address';

/**
 * The immersive stack and the visual modes name their files by paths of the web site ("/images/…").
 * They lie in the app's own bundle; this finds them there, also for code that never heard of it.
 */
export interface AssetBase {
  /** The bundle address of a site path; any other value unchanged. */
  resolve(path: unknown): string;
  /** The folder above the page's scripts, with a final slash. */
  root(): string;
  install(): void;
  /** The shell serves its local files only without query and fragment. */
  nativeSafeUrl(url: unknown): string;
  isNativeFileUrl(url: unknown): boolean;
}

declare global {
  interface Window {
    LmrZanferAssetBase?: AssetBase;
    resolveZanferAsset?: AssetBase['resolve'];
    LMR_ZANFER_BUNDLE_ROOT?: string;
    __LMR_ZANFER_AUDIO_PATCHED__?: boolean;
    __LMR_ZANFER_FETCH_PATCHED__?: boolean;
  }
}

const APP_FOLDER = '/app/lumora/';
const SITE_FOLDER = '/lumora/content/';
const PACKAGED_FONT = 'file:///android_asset/public/app/lumora/fonts/zhuokai.ttf';
const SITE_FONT = '/lumora/skins/fonts/dakai.ttf';

/** Site folder → folder of the bundle. */
const FOLDERS = [
  ['/sound/', '/zanfer-assets/sound/'],
  ['/images/', '/zanfer-assets/images/'],
  ['/js/divineModeEarlyInit/', '/js/divineModeEarlyInit/'],
  ['/js/engine3d/', '/js/engine3d/'],
] as const;

const beforeFirst = (sign: string, text: string) => text.split(sign, 1)[0]!;
const bare = (url: string) => beforeFirst('?', beforeFirst('#', url));
const isAbsolute = (url: string) => /^(https?|file):/i.test(url) || hasBridgeScheme(url);

export function isNativeFileUrl(url: unknown): boolean {
  return isNativeBridge() && isBridgeFileUrl(String(url ?? ''));
}

export function nativeSafeUrl(url: unknown): string {
  const text = String(url ?? '');
  return isNativeFileUrl(text) ? bare(text) : text;
}

/** The lyric font of the app package, as the page can load it. */
export function packagedFontUrl(): string {
  return bare(toPageUrl(PACKAGED_FONT));
}

function pageFolder(): string {
  const page = bare(location.href);
  return page.slice(0, page.lastIndexOf('/') + 1);
}

function bundleRoot(): string {
  const { origin } = location;
  try {
    const scripts = window.LMR_CONTENT_CONFIG?.contentScriptBase || 'js/';
    let base = scripts;
    if (scripts.startsWith('/')) {
      const named = origin === 'null' ? buildSettings.nativeOrigin : origin;
      base = withoutEndSlashes(named || buildSettings.publicOrigin) + scripts;
    } else if (!isAbsolute(scripts)) {
      base = new URL(scripts, pageFolder()).href;
    }
    return `${withoutEndSlashes(base.replace(/\/js\/?$/i, '/'))}/`;
  } catch {
    if (!isNativeBridge()) return SITE_FOLDER;
    return (origin && origin !== 'null' ? withoutEndSlashes(origin) : '') + APP_FOLDER;
  }
}

function fontOfTable(name: 'zhuokai' | 'dakai', root: string, fallback: string): string {
  const entry = window.LMR_CONTENT_FONTS?.[name];
  if (!entry) return fallback;
  return entry.startsWith('/') ? entry : `${root}/${entry}`;
}

function background(rest: string): string {
  const name = beforeFirst('?', rest);
  return name === '996.png' ? '996.jpg' : name;
}

export function resolveAsset(value: unknown): string {
  const path = String(value ?? '');
  if (!path.startsWith('/')) return path;
  const root = bundleRoot().slice(0, -1);
  if (path.startsWith('/background/')) {
    return `${root}/zanfer-assets/images/${background(path.slice('/background/'.length))}`;
  }
  if (path.startsWith('/fonts/dakai')) {
    return fontOfTable('dakai', root, withoutEndSlashes(buildSettings.publicOrigin) + SITE_FONT);
  }
  if (path.startsWith('/fonts/zhuokai')) {
    return isNativeBridge() ? packagedFontUrl() : fontOfTable('zhuokai', root, path);
  }
  const folder = FOLDERS.find(([site]) => path.startsWith(site));
  return folder ? root + folder[1] + path.slice(folder[0].length) : path;
}

/** Resolves the path and puts the query back, except for local files of the phone. */
function resolveWithQuery(url: string): string {
  const path = beforeFirst('?', url);
  const found = resolveAsset(path);
  return isNativeFileUrl(found) ? nativeSafeUrl(found) : found + url.slice(path.length);
}

const mapped = (value: unknown): unknown =>
  typeof value === 'string' && value.startsWith('/') ? resolveWithQuery(value) : value;

function patchAudio(): void {
  if (window.__LMR_ZANFER_AUDIO_PATCHED__) return;
  window.__LMR_ZANFER_AUDIO_PATCHED__ = true;
  if (!window.Audio) return;
  window.Audio = new Proxy(window.Audio, {
    construct: (Original, args) => Reflect.construct(Original, args.map(mapped)),
  });
}

function patchFetch(): void {
  if (window.__LMR_ZANFER_FETCH_PATCHED__ || !window.fetch) return;
  window.__LMR_ZANFER_FETCH_PATCHED__ = true;
  const original = window.fetch.bind(window);
  window.fetch = (request, options) => original(mapped(request) as RequestInfo, options);
}

function install(): void {
  window.resolveZanferAsset = resolveAsset;
  window.LMR_ZANFER_BUNDLE_ROOT = bundleRoot();
  patchAudio();
  patchFetch();
}

export function installAssetBase(): void {
  window.LmrZanferAssetBase = {
    resolve: resolveAsset,
    root: bundleRoot,
    install,
    nativeSafeUrl,
    isNativeFileUrl,
  };
  install();
}
