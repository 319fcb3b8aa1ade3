/** A hosting page's way in: there at once, while the script with the page's own parts still loads. */
import { installAssetBase } from '../../kernel/assets/asset-base';
import { loadScript } from '../../kernel/load-script';
import { fillGaps } from '../../kernel/older-web-views';
import { installPartRegistries } from '../../kernel/part-registries';
import { createLatest } from '../../kernel/request/latest';
import { within } from '../../kernel/request/within';
import { type Registration, registerAllPlugins } from '../plugin-table';
import { undoEarlyLook } from './early-look';
import { type PageManager, unset } from './page-manager';

const PATIENCE_MS = 5000;

/** What the app's page has anyway. */
export function installPageServices(): void {
  fillGaps();
  if (!window.LmrPlayerWebDoor) installPartRegistries();
  if (!window.LmrZanferAssetBase) installAssetBase();
}

export function installPageMode(partsUrl: string): void {
  let manager: PageManager | undefined;
  const wishes = createLatest();

  async function load(): Promise<PageManager | undefined> {
    await loadScript(partsUrl).catch(() => {});
    const own = window.DivineModeManagerEarly as PageManager | undefined;
    if (manager || !own || !window.__lmrDivinePage) return manager;
    manager = own;
    window.__lmrDivinePage.extend(manager);
    return manager;
  }

  /** Unless the page has thought again by the time the script is there. */
  async function onceLoaded(run: (manager: PageManager) => void): Promise<void> {
    const current = wishes.begin();
    const loaded = manager ?? (await load());
    if (!current()) return;
    if (loaded) return run(loaded);
    // The early look hides words that nobody would wrap now.
    undoEarlyLook();
    unset(document.body, 'background-color');
  }

  function activate(): void {
    void onceLoaded(loaded => {
      window.addDivineModeEarlyStyles!();
      loaded.applyDivineMode();
    });
  }

  function deactivate(): void {
    wishes.drop();
    undoEarlyLook();
    if (manager) window.__lmrDivinePage!.tearDown(manager);
  }

  async function preRegisterDivineModePlugins(): Promise<Registration> {
    const loaded = await within(PATIENCE_MS, load()).catch(() => undefined);
    if (!loaded) return { success: 0, failed: 0, total: 0, errors: ['模块加载超时'] };
    const result = registerAllPlugins(loaded.PluginManager);
    if (window.isDev) console.log('[divineModeEarlyInit] 插件预注册完成:', result);
    return result;
  }

  window.DivineModeManager = {
    getInstance: () => manager,
    init: () => manager?.init(),
    activate,
    deactivate,
    cleanup: deactivate,
  };
  Object.assign(window, { preRegisterDivineModePlugins });
  void onceLoaded(loaded => loaded.init());
}
