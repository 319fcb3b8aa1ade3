/** The themes that are at hand: downloaded, found on the phone's disk, or run from the site. */
import { isNativeApp } from '../../../kernel/native-bridge';
import { probe } from '../../../kernel/probe';
import { rowsOf, textOf } from '../../../kernel/text/ragged';
import { cssUrl } from '../../cover-address';
import { type DownloadOptions, type Downloads, packFetch } from './downloads';
import {
  ENGINE_VERSION,
  isManifestOf,
  isStoreId,
  itemNeedUpdate,
  kindsOk,
  type PackFiles,
  packRelOf,
  type SkinCatalogItem,
  siteBase,
  specFromTheme,
  type ThemeManifest,
} from './theme-manifest';
import { keep, nativeFileUrl, readKept, readNativeTheme, writePackFiles } from './theme-storage';

/** Only what is whole becomes one. */
interface SkinPack {
  theme: ThemeManifest;
  /** Only in the run in which it was downloaded. */
  files?: PackFiles;
  rels?: string[];
  onDisk?: boolean;
  remote?: boolean;
  /** The address of its background in the page. */
  picture?: string;
}

interface Store {
  downloads: Downloads;
  itemOf(id: string): SkinCatalogItem | null;
  started(): Promise<void>;
  hasDisk(): boolean;
}

const FIRST_SHARE = 0.03;
const SHADE = 'linear-gradient(rgb(16 20 18 / 0.6), rgb(16 20 18 / 0.6))';
const PICTURE_KINDS = ['gif', 'image'];

const report = (name: string, reason: string, id: string, facts = {}) =>
  probe(name, { reason, id, ...facts, key: id });

const backgroundOf = (theme: ThemeManifest) => specFromTheme(theme).extras.bgAsset;

export function createThemePacks({ downloads, itemOf, started, hasDisk }: Store) {
  const packs = new Map<string, SkinPack>();

  async function persistPacks(): Promise<void> {
    const rows = [...packs].map(([id, { theme, onDisk = false, rels = [] }]) => [
      id,
      { id, theme, onDisk, rels },
    ]);
    if (await keep('packs', Object.fromEntries(rows))) return;
    probe('player-skin.pack', { reason: 'persist-fail', key: 'persist-fail' });
  }

  function webAssetUrl(id: string, asset: string): string {
    if (!isStoreId(id)) return '';
    const gif = itemOf(id)?.gif;
    if (gif && /\/images\/|\.(gif|jpe?g|png|webp)$/i.test(asset)) return gif;
    const rel = packRelOf(asset);
    return rel && `${siteBase()}/skins/work/${id}/${rel}`;
  }

  function accepts(id: string, pack: SkinPack | undefined): boolean {
    const refuse = (reason: string, facts = {}) => {
      report('player-skin.apply', reason, id, facts);
      return false;
    };
    if (!pack) return refuse('no-theme');
    const { theme, files, onDisk, remote } = pack;
    if (theme.id !== id || !isStoreId(id)) return refuse('reject-builtin');
    const engine = Number(theme.engine) || 1;
    if (engine > ENGINE_VERSION) return refuse('reject-engine', { engine });
    const { chrome, bg, lyric } = specFromTheme(theme);
    if (!kindsOk(theme)) return refuse('reject-kind', { chrome, bg, lyric });
    const rel = packRelOf(backgroundOf(theme));
    const isThere = !rel || remote || (files ? files.has(rel) : onDisk && hasDisk());
    return isThere ? true : refuse('missing-asset', { rel });
  }

  const apply = (id: string) => accepts(id, packs.get(id));
  const isUsable = (id: string) => packs.has(id) && apply(id);

  async function takeFromDisk(id: string): Promise<boolean> {
    const theme = hasDisk() ? await readNativeTheme(id) : null;
    if (!theme || !accepts(id, { theme, onDisk: true })) return false;
    packs.set(id, { theme, onDisk: true });
    return true;
  }

  async function download(item: SkinCatalogItem, emit: (share: number) => void): Promise<boolean> {
    const { id } = item;
    emit(FIRST_SHARE);
    return (await packFetch()).timedEnsure(item, {
      emit,
      applyTheme: (theme, files) => accepts(id, { theme, files }),
      writePackFiles: async files => (hasDisk() ? writePackFiles(id, files) : undefined),
      onWritten(theme, files) {
        packs.set(id, { theme, files, rels: [...files.keys()], onDisk: hasDisk() });
        return persistPacks();
      },
    });
  }

  async function ensurePack(id: string, options: DownloadOptions = {}): Promise<boolean> {
    if (!isStoreId(id)) return false;
    await started();
    if (!isUsable(id)) {
      if (downloads.isRunning(id) || !(await takeFromDisk(id))) {
        const item = itemOf(id);
        if (item && !itemNeedUpdate(item)) return downloads.join(id, options, emit => download(item, emit));
        report('player-skin.pack', item ? 'reject-engine' : 'no-item', id);
        return false;
      }
      report('player-skin.pack', 'hydrate-disk', id);
      downloads.notify();
      await persistPacks();
    }
    options.onProgress?.(1);
    return true;
  }

  function canWebRemote(id: string): boolean {
    const item = itemOf(id);
    if (!item || isNativeApp()) return false;
    const theme = packs.get(id)?.theme ?? item.theme;
    return PICTURE_KINDS.includes(textOf((theme ?? item.spec)?.bg)) && (!theme || backgroundOf(theme) !== '');
  }

  async function ensureWebTheme(id: string): Promise<boolean> {
    if (!isStoreId(id)) return false;
    if (packs.get(id)?.remote || packs.get(id)?.files) return apply(id);
    const item = itemOf(id);
    if (!item) {
      report('player-skin.pack', 'no-item', id);
      return false;
    }
    const theme: unknown =
      item.theme ??
      (await fetch(`${siteBase()}/skins/work/${id}/theme.json`, { credentials: 'omit', cache: 'force-cache' })
        .then(response => (response.ok ? response.json() : null))
        .catch(() => null));
    const pack = isManifestOf(id, theme) ? { theme, remote: true } : undefined;
    if (!accepts(id, pack)) return false;
    packs.set(id, pack!);
    report('player-skin.pack', 'web-remote', id);
    downloads.notify();
    void persistPacks();
    return true;
  }

  /** The pack's own picture, else the site's, which is kept: the theme shows without a network too. */
  async function pictureOf(id: string, pack: SkinPack): Promise<string> {
    const asset = backgroundOf(pack.theme);
    const rel = packRelOf(asset);
    const file = pack.files?.get(rel);
    if (file) pack.picture ||= URL.createObjectURL(file);
    else if (rel && pack.onDisk) pack.picture ||= await nativeFileUrl(id, rel);
    const url = pack.picture || webAssetUrl(id, asset);
    const cache = window.LmrDurableCache;
    if (pack.picture || !url || !cache) return url;
    const isKept = await cache.has(url).catch(() => false);
    const keeping = cache.getObjectUrl(url).catch(() => url);
    return isKept ? keeping : url;
  }

  async function paintWebGif(host: HTMLElement, id: string, stillWanted = () => true): Promise<boolean> {
    if (!apply(id)) return false;
    const pack = packs.get(id)!;
    const url = await pictureOf(id, pack);
    report('player-skin.web-gif', !url ? 'gif-fail' : pack.picture ? 'blob' : 'remote', id);
    if (!url || !stillWanted()) return false;
    const fit = { backgroundSize: 'cover', backgroundPosition: 'center', backgroundRepeat: 'no-repeat' };
    // The page writes in white on every theme, also on those that the phone's own player inks in black.
    const shade = specFromTheme(pack.theme).extras.paperInk ? `${SHADE}, ` : '';
    Object.assign(host.style, { backgroundImage: shade + cssUrl(url), ...fit });
    return true;
  }

  async function dropPack(id: string): Promise<boolean> {
    if (!isStoreId(id)) return false;
    URL.revokeObjectURL(packs.get(id)?.picture ?? '');
    packs.delete(id);
    await persistPacks();
    return true;
  }

  /** At the start: what the database knows, then what else of the catalogue lies on the disk. */
  async function hydrate(items: SkinCatalogItem[]): Promise<void> {
    const rows = Object.values((await readKept('packs')) ?? {}) as (SkinPack & { id: string })[];
    for (const { id, theme, onDisk, rels } of rowsOf(rows)) {
      if (isManifestOf(id, theme) && !packs.has(id)) packs.set(id, { theme, onDisk, rels });
    }
    const found = await Promise.all(items.map(({ id }) => !packs.has(id) && takeFromDisk(id)));
    const n = found.filter(Boolean).length;
    if (!n) return;
    probe('player-skin.pack', { reason: 'hydrate-disk', n, key: 'hydrate-disk' });
    await persistPacks();
  }

  function specOf(id: string) {
    const theme = packs.get(id)?.theme;
    return theme ? specFromTheme(theme) : null;
  }

  return {
    hydrate,
    ids: () => [...packs.keys()],
    facade: { specOf, ensurePack, ensureWebTheme, apply, dropPack, paintWebGif, canWebRemote, webAssetUrl },
  };
}
