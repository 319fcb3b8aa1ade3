/** What the site says of its themes: the catalogue, and each theme's `theme.json`. */
import { buildSettings } from '../../../kernel/build-settings';
import { isPlainObject } from '../../../kernel/is-plain-object';
import { numberOf, rowsOf, textOf } from '../../../kernel/text/ragged';
import { isBuiltIn, type ModeExtras, type NativeModeSpec, NO_EXTRAS } from '../mode-spec';

type Kinds = Partial<Record<'chrome' | 'bg' | 'lyric', unknown>>;

export interface ThemeManifest extends Kinds {
  id: string;
  engine?: unknown;
  nativeUi?: unknown;
  vinyl?: unknown;
  extras?: unknown;
}

export interface SkinCatalogItem {
  id: string;
  name: string;
  desc: string;
  cat: string;
  thumb: string;
  preview: string;
  /** Its background picture on the site. */
  gif: string;
  pack: string;
  sha256: string;
  size: number;
  minEngine: number;
  spec?: Kinds;
  theme?: ThemeManifest;
}

export interface SkinCatalog {
  version: number;
  engine: number;
  banners: unknown[];
  cats: unknown[];
  items: SkinCatalogItem[];
}

/** The files of a pack by their paths in it. */
export type PackFiles = Map<string, Blob>;

export const ENGINE_VERSION = 1;
export const MANIFEST = 'theme.json';
export const FONTS: Record<string, string> = {
  xuandong: 'fonts/XuandongKaishu.otf',
  dakai: 'fonts/dakai.ttf',
};
const KNOWN_KINDS = {
  chrome: ['shell', 'cream', 'immersive'],
  bg: ['none', 'fog', 'gif', 'gl', 'stars', 'pcm', 'color', 'image'],
  lyric: ['immersive', 'classic', 'zhuokai', 'cream'],
};

export const isFont = (id: string) => Object.hasOwn(FONTS, id);
export const isStoreId = (id: string) => /^[a-z][a-z0-9_]*$/.test(id) && !isBuiltIn(id) && !isFont(id);

export const kindsOk = (spec: Kinds) =>
  Object.entries(KNOWN_KINDS).every(([kind, known]) => known.includes(textOf(spec[kind as keyof Kinds])));

export const itemNeedUpdate = (item: SkinCatalogItem | null) =>
  !item || item.minEngine > ENGINE_VERSION || Boolean(item.spec && !kindsOk(item.spec));

export const isManifestOf = (id: string, theme: unknown): theme is ThemeManifest =>
  isPlainObject(theme) && theme['id'] === id;

export const siteBase = () =>
  (window.LMR_APP_CONFIG?.apiBase || window.LMR_CONTENT_CONFIG?.apiBase || buildSettings.apiBase).replace(
    /\/+$/,
    '',
  );

/** Catalogues still name hosts that no longer answer. */
export function sameSiteSkinUrl(given: unknown): string {
  const url = textOf(given).split(/[?#]/, 1)[0]!;
  const [, host = '', rest] = /^https?:\/\/(?:www\.)?([^/]+)(?:\/lumora)?\/skins\/(.*)/i.exec(url) ?? [];
  const isFormer = host !== '' && buildSettings.formerSkinHosts.split(',').includes(host.toLowerCase());
  return isFormer ? `${siteBase()}/skins/${rest}` : url;
}

function parseItem(row: Record<string, unknown>): SkinCatalogItem {
  const id = textOf(row['id']);
  const fields = (names: string[], read: (value: unknown) => unknown) =>
    Object.fromEntries(names.map(name => [name, read(row[name])]));
  return {
    ...fields(['desc', 'sha256'], textOf),
    ...fields(['thumb', 'preview', 'gif', 'pack'], sameSiteSkinUrl),
    id,
    name: textOf(row['name']) || id,
    cat: textOf(row['cat']) || 'immersive',
    size: Math.max(0, numberOf(row['size'])),
    minEngine: numberOf(row['minEngine']) || 1,
    spec: isPlainObject(row['spec']) ? row['spec'] : undefined,
    theme: isManifestOf(id, row['theme']) ? row['theme'] : undefined,
  } as SkinCatalogItem;
}

/** Null for what is no catalogue. */
export function parseCatalog(body: unknown): SkinCatalog | null {
  const { version, engine, banners, cats, items } = (body ?? {}) as Record<string, unknown>;
  if (!Array.isArray(items)) return null;
  const listOf = (value: unknown) => (Array.isArray(value) ? value : []);
  return {
    version: numberOf(version),
    engine: numberOf(engine) || 1,
    banners: listOf(banners),
    cats: listOf(cats),
    items: rowsOf(items)
      .map(parseItem)
      .filter(({ id }) => isStoreId(id)),
  };
}

export function specFromTheme(theme: ThemeManifest): NativeModeSpec {
  const given = (isPlainObject(theme.extras) ? theme.extras : {}) as Record<string, unknown>;
  const extras = Object.entries({ ...NO_EXTRAS, paperInk: false }).map(([name, empty]) => [
    name,
    empty === false ? Boolean(given[name]) : textOf(given[name] || ''),
  ]);
  return {
    nativeUi: theme.nativeUi !== false,
    chrome: textOf(theme.chrome),
    bg: textOf(theme.bg),
    lyric: textOf(theme.lyric),
    vinyl: Boolean(theme.vinyl),
    extras: Object.fromEntries(extras) as ModeExtras,
  } as NativeModeSpec;
}

/** Where a file of the site lies in a pack; empty for one that doesn't. */
export function packRelOf(asset: string): string {
  const path = asset.trim();
  if (/^\/(images|sound)\//.test(path)) return `zanfer-assets${path}`;
  return path.startsWith('zanfer-assets/') ? path : '';
}
