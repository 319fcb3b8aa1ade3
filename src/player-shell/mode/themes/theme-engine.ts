/** The store of the player's themes: its catalogue, and how each of them stands on this phone. */
import { resolveAsset } from '../../../kernel/assets/asset-base';
import { pause } from '../../../kernel/pause';
import { flag, probe } from '../../../kernel/probe';
import { messageOf } from '../../../kernel/request/message-of';
import { createSharedRuns } from '../../../kernel/request/shared-runs';
import { within } from '../../../kernel/request/within';
import { createDownloads } from './downloads';
import { createThemeFonts } from './theme-fonts';
import {
  isStoreId,
  itemNeedUpdate,
  parseCatalog,
  type SkinCatalog,
  type SkinCatalogItem,
  siteBase,
} from './theme-manifest';
import { createThemePacks } from './theme-packs';
import { hasNativeDisk, keep, readKept, writeNativeFile } from './theme-storage';

export type CardState = 'need-update' | 'downloading' | 'ready' | 'ready-need-shell' | 'need-shell' | 'idle';

/** Their pictures come with the app. */
const BUNDLED = ['fireplace', 'pond'];
/** The first screen has the network to itself. */
const FIRST_REFRESH_MS = 4000;
const PATIENCE_MS = 15_000;

const bundled = (id: string, path: string) => (BUNDLED.includes(id) ? resolveAsset(path) : '');

async function fetchCatalog(): Promise<SkinCatalog> {
  const response = await fetch(`${siteBase()}/skins/catalog.json`, { cache: 'no-store' });
  if (!response.ok) throw new Error(`http-${response.status}`);
  const catalog = parseCatalog(await response.json().catch(() => null));
  if (!catalog) throw new Error('bad-catalog');
  return catalog;
}

function reportCatalog(reason: string, catalog: SkinCatalog | null, facts: object): void {
  const has = BUNDLED.map(id => [id, flag(catalog?.items.some(item => item.id === id))]);
  probe('player-skin.catalog', { reason, ...Object.fromEntries(has), ...facts });
}

export function createThemeEngine() {
  let catalog: SkinCatalog | null = null;
  let isOnDisk = false;
  const hasDisk = () => isOnDisk;
  const started = (): Promise<void> => starting;
  const itemOf = (id: string) => catalog?.items.find(item => item.id === id) ?? null;
  const downloads = createDownloads();
  const packs = createThemePacks({ downloads, itemOf, started, hasDisk });
  const fonts = createThemeFonts(downloads, started, hasDisk);
  const joined = createSharedRuns<boolean>();

  async function start(): Promise<void> {
    isOnDisk = await hasNativeDisk();
    catalog = parseCatalog(await readKept('catalog'));
    await Promise.all([packs.hydrate(catalog?.items ?? []), fonts.probeDisk()]);
    downloads.notify();
  }

  async function persistCatalog(next: SkinCatalog): Promise<void> {
    catalog = next;
    for (const id of packs.ids()) if (!itemOf(id)) await packs.facade.dropPack(id);
    await keep('catalog', next);
    if (isOnDisk) void writeNativeFile('_catalog', 'catalog.json', new Blob([JSON.stringify(next)]));
  }

  async function refresh(): Promise<boolean> {
    try {
      await starting;
      const next = await within(PATIENCE_MS, fetchCatalog());
      const isSame = next.version !== 0 && next.version === catalog?.version;
      const n = next.items.length;
      const facts = { ver: next.version, n, empty: flag(!n), key: 'hearth' };
      reportCatalog(isSame ? 'same-ver' : n ? 'net-ok' : 'empty', next, facts);
      // A shop that has lost its shelves takes back nothing that the phone has.
      if (isSame || (!n && packs.ids().length)) return false;
      await persistCatalog(next);
      downloads.notify();
      return true;
    } catch (error) {
      const key = catalog ? 'keep' : 'empty';
      reportCatalog(`net-${key}`, catalog, { err: messageOf(error), key });
      return false;
    }
  }

  function cardState(id: string): CardState {
    if (itemNeedUpdate(itemOf(id))) return 'need-update';
    if (downloads.isRunning(id)) return 'downloading';
    const isReady = packs.ids().includes(id);
    if (isOnDisk) return isReady ? 'ready' : 'idle';
    if (packs.facade.canWebRemote(id)) return 'ready';
    return isReady ? 'ready-need-shell' : 'need-shell';
  }

  const starting = start();

  return {
    ...packs.facade,
    ...fonts.facade,
    isStoreId,
    itemOf,
    itemNeedUpdate,
    cardState,
    catalog: () => catalog,
    thumbUrl: ({ id, thumb }: SkinCatalogItem) => bundled(id, `/images/skin-thumbs/${id}.png`) || thumb,
    previewUrl: ({ id, preview, thumb }: SkinCatalogItem) =>
      bundled(id, `/images/skin-previews/${id}.jpg`) || preview || thumb,
    /** True when a changed catalogue was stored. Never rejects. */
    refreshCatalog: () => joined('catalog', refresh),
    whenDiskReady: started,
    nativeDisk: hasDisk,
    onChange: downloads.onChange,
  };
}

declare global {
  interface Window {
    LmrThemeEngine?: ReturnType<typeof createThemeEngine>;
  }
}

export function installThemeEngine(): void {
  const engine = createThemeEngine();
  window.LmrThemeEngine = engine;
  void pause(FIRST_REFRESH_MS).then(engine.refreshCatalog);
}
