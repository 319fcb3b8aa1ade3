/*
 * Works out the API, media and script addresses of the page and puts them on `window`. The page's
 * own location gives a starting API base, which the app's config may override; the build settings
 * step in where neither has one. The two globals that feed the config are read once, at
 * installation, so they must be assigned before that.
 */
import type { AppConfig } from './app-config';
import { type BuildSettings, buildSettings } from './build-settings';
import { withoutEndSlashes } from './request/address';

export interface ContentConfig {
  apiBase: string;
  /** The address of a server endpoint. "work.php" and "/api/work.php" mean the same. */
  apiUrl(name?: string, query?: unknown): string;
  contentApiBase: string;
  mediaBase: string;
  avatarBase: string;
  /** Rows of a page of a list. */
  perPage: number;
  /** Named pictures of the page. */
  images: Record<string, string>;
  /** Where scripts lie that are loaded on demand. */
  contentScriptBase: string;
}

declare global {
  interface Window {
    LMR_CFG_BOOT?: { apiBase: string };
    LMR_CONTENT_CONFIG?: ContentConfig;
  }
}

type Place = Pick<Location, 'origin' | 'pathname'>;

const ROWS_PER_PAGE = 30;

function hostOf(origin: string): string {
  try {
    return new URL(origin).hostname;
  } catch {
    // An opaque origin reads "null" and doesn't parse. The empty host then counts as not
    // standalone.
    return '';
  }
}

/** Whether the page comes from the site that carries nothing but this app. */
export function isStandalone(origin: string, { standaloneHost }: BuildSettings): boolean {
  const host = hostOf(origin);
  // Without the first check an unreadable origin would match an empty `standaloneHost`.
  return host !== '' && (host === standaloneHost || host === `www.${standaloneHost}`);
}

/** The API base as the page's own address tells it. */
export function startingApiBase({ origin, pathname }: Place, settings: BuildSettings): string {
  if (isStandalone(origin, settings)) return withoutEndSlashes(origin);
  const folder = /^\/[^/]+/.exec(pathname)?.[0];
  const onMainHost = origin.toLowerCase().includes(settings.mainHost.toLowerCase());
  // On the main host, "/shop/list" gives the origin plus "/shop". The root path has no folder, so
  // it takes the base of the build, as "/content" does.
  return withoutEndSlashes(
    onMainHost && folder && folder !== '/content' ? origin + folder : settings.apiBase,
  );
}

export function scriptBase({ origin, pathname }: Place, settings: BuildSettings): string {
  if (isStandalone(origin, settings)) return '/content/js/';
  // Cuts behind the first mark: "/x/content/a/b" becomes "/x/content/". Callers test for the mark
  // first, as an `indexOf` of -1 would cut at a meaningless place.
  const upTo = (mark: string) => pathname.slice(0, pathname.indexOf(mark) + mark.length);
  if (pathname.includes('/content/')) return `${upTo('/content/')}js/`;
  if (pathname.endsWith('/content')) return `${pathname}/js/`;
  if (pathname.includes('/app/lumora')) return `${upTo('/app/lumora')}/js/`;
  return 'js/';
}

export function endpointUrl(base: string, name: string | undefined, query?: unknown): string {
  const rest = String(name ?? '').replace(/^(\.\/|\/)/, '');
  const path = rest.startsWith('api/') ? rest : `api/${rest}`;
  // A full address goes out as it is, without base or "api/".
  const address = /^https?:\/\//i.test(rest) ? rest : `${base}/${path}`;
  if (query === undefined || query === null || query === '') return address;
  // "?a=1" joined to "list.php?b=2" ends in "list.php?b=2&a=1".
  return `${address}${address.includes('?') ? '&' : '?'}${String(query).replace(/^[?&]+/, '')}`;
}

export function createContentConfig(
  place: Place,
  startBase: string,
  app: Partial<AppConfig> | undefined,
  images: Record<string, string> | undefined,
  settings: BuildSettings,
): ContentConfig {
  // The app's `apiBase` counts only if it names a `contentApiBase` too; otherwise the starting
  // base holds.
  const appBase = app?.contentApiBase ? withoutEndSlashes(app.apiBase ?? '') : '';
  const apiBase = appBase || withoutEndSlashes(startBase || settings.apiBase);
  const mediaBase = withoutEndSlashes(app?.mediaBase || settings.mediaBase);
  return {
    apiBase,
    // Bound to the base computed here: writing to the `apiBase` field later doesn't change these
    // addresses.
    apiUrl: (name, query) => endpointUrl(apiBase, name, query),
    contentApiBase: withoutEndSlashes(app?.contentApiBase || `${apiBase}/api/content`),
    mediaBase,
    avatarBase: `${mediaBase}/avatar/`,
    perPage: ROWS_PER_PAGE,
    images: images ?? {},
    contentScriptBase: scriptBase(place, settings),
  };
}

export function installPageConfig(): void {
  const apiBase = startingApiBase(location, buildSettings);
  window.LMR_CFG_BOOT = { apiBase };
  window.LMR_CONTENT_CONFIG = createContentConfig(
    location,
    apiBase,
    window.LMR_APP_CONFIG,
    window.LMR_CONTENT_IMAGES,
    buildSettings,
  );
}
