/** A hosting page's way in: there at once, while the script of divine mode still loads. */
import { installAssetBase } from '../../kernel/assets/asset-base';
import { fillGaps } from '../../kernel/older-web-views';
import { installPartRegistries } from '../../kernel/part-registries';
import { createLatest } from '../../kernel/request/latest';
import { DIVINE_MODE } from '../constants';
import { loadStack } from '../load-stack';
import { publishPlugins, type Registration, registerAllPlugins } from '../plugin-table';
import { applyDivineModeFull, applyMethods } from './apply';
import { createCharColorSettingsGroup } from './char-colour-group';
import { undoEarlyLook } from './early-look';
import { listSwitchMethods, releaseLists } from './list-switch';
import { observerMethods } from './observers';
import { orientationMethods } from './orientation';
import { PAGE_BACKGROUNDS } from './page-backgrounds';
import { all, type PageManager, type PageMethods, unset } from './page-manager';
import { PluginSelectorUI } from './plugin-selector';
import { pluginMethods, SELECTOR_METHODS } from './plugin-start';
import { unlockScreen } from './rotation-lock';
import { ScreenRotationManager } from './screen-rotation';

/** The page's sections of the main sheet. */
export type PageRules = Record<'fullscreen' | 'lines' | 'pinyin' | 'lists', string>;

/**
 * Gives the loaded manager the page's own methods, then swaps the style generators on `window` for
 * ones that return the given rules. Meant to run once per manager, since the container rules build
 * on what the generator returned before.
 */
function extend(manager: PageManager, rules: PageRules): void {
  const selector = new PluginSelectorUI(manager);
  const methods: PageMethods = {
    ...applyMethods,
    ...listSwitchMethods,
    ...observerMethods,
    ...orientationMethods,
    ...pluginMethods,
  };
  // The selector's methods are bound, so a call through the manager still runs with the selector
  // as `this`. They are spread in last and win over a method of the same name in `methods`.
  Object.assign(manager, methods, {
    PluginSelectorUI: selector,
    ...Object.fromEntries(SELECTOR_METHODS.map(name => [name, selector[name].bind(selector)])),
  });
  // Read now, as text: the replacement below takes the same name, so a call made from inside it
  // would only reach itself again.
  const buttons = window.DivineModeStyles!.generateContainerAndUIStylesCSS!();
  window.DivineModeStyles = {
    ...window.DivineModeStyles,
    addDivineModeEarlyStyles: window.addDivineModeEarlyStyles,
    generateFullscreenStylesCSS: () => rules.fullscreen,
    generateNormalStylesCSS: () => rules.lines,
    generatePinyinStylesCSS: () => rules.pinyin,
    generateContainerAndUIStylesCSS: () => buttons + rules.lists,
  };
}

/**
 * Undoes what is on show but keeps the manager itself, so a later activate reuses it without
 * loading or extending again.
 */
function tearDown(manager: PageManager): void {
  // Not awaited, so the steps below go on in the same turn even if a plugin takes longer to stop.
  void manager.PluginManager.deactivateAll();
  manager.clearAllTimers();
  manager._isActivating = manager._hasInitialWrapped = false;
  manager.unifiedModeObserver?.disconnect();
  manager.unifiedLyricObserver?.disconnect();
  manager.unifiedModeObserver = manager.unifiedLyricObserver = null;
  manager.removeFloatingLightPoints();
  manager.removeOldDivineStyles();
  const keyframes = document.getElementById(DIVINE_MODE.STYLE_ID.BACKGROUND_ANIMATION);
  // Each of the three may be missing, for instance when the mode was never applied, hence the
  // optional call.
  for (const element of [manager.divineBackgroundLayer, manager.fontStyle, keyframes]) element?.remove();
  manager.divineBackgroundLayer = manager.fontStyle = null;
  // Without the main sheet all these would stand there undressed.
  manager._screenRotationManager?.destroy();
  manager._screenRotationManager = null;
  manager.createPluginSelectorButton();
  releaseLists(manager);
  for (const text of all('.progress-time, .title-container')) unset(text, 'color -webkit-text-stroke');
}

/** What the app's page has anyway. */
export function installPageServices(): void {
  fillGaps();
  // Both guards leave a service alone that the page already has, so calling this again does not
  // replace it.
  if (!window.LmrPlayerWebDoor) installPartRegistries();
  if (!window.LmrZanferAssetBase) installAssetBase();
}

/**
 * Needs `window.LmrPlayerWebDoor` to exist already, because the manager is registered there
 * without a check.
 */
export function installPageMode(rules: PageRules): void {
  let manager: PageManager | undefined;
  const wishes = createLatest();

  async function load(): Promise<PageManager | undefined> {
    // Two callers can wait for the script at the same time. The second one finds `manager` set and
    // returns it, so `extend` runs once; a second run would append `rules.lists` to the container
    // styles twice. After a failed load the result is undefined, and a later call asks again.
    if (!(await loadStack()) || manager) return manager;
    manager = window.DivineModeManagerEarly as PageManager;
    extend(manager, rules);
    return manager;
  }

  /** Unless the page has thought again by the time the script is there. */
  async function onceLoaded(run: (manager: PageManager) => void): Promise<void> {
    // Taken before the wait, so that a newer wish or a `drop` during loading outdates this one.
    // With activate followed by deactivate while the script loads, nothing is applied.
    const current = wishes.begin();
    // Once the manager is there nothing is awaited, and `run` is carried out before the caller
    // gets control back.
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
    // Comes first, so an activation still waiting for the script cannot apply the mode after this.
    // The loading itself goes on.
    wishes.drop();
    undoEarlyLook();
    if (manager) tearDown(manager);
  }

  async function preRegisterDivineModePlugins(): Promise<Registration> {
    // `load` takes no turn in `wishes`, so registering early does not cancel a waiting init or
    // activate. A failed load is reported as a result with zero counts, not as a rejection.
    if (!(await load())) return { success: 0, failed: 0, total: 0, errors: ['模块加载超时'] };
    const result = registerAllPlugins(manager!.PluginManager);
    if (window.isDev) console.log('[divineModeEarlyInit] 插件预注册完成:', result);
    return result;
  }

  publishPlugins(PAGE_BACKGROUNDS);
  window.DivineModeManager = {
    // Undefined until the script has loaded, so callers have to allow for that.
    getInstance: () => manager,
    init: () => manager?.init(),
    activate,
    deactivate,
    cleanup: deactivate,
  };
  window.LmrPlayerWebDoor!.register('web.manager', window.DivineModeManager);
  Object.assign(window, {
    preRegisterDivineModePlugins,
    PluginSelectorUI,
    ScreenRotationManager,
    LmrDivineApply: { applyDivineModeFull },
    LmrDivineOrientProto: orientationMethods,
    LmrPluginCharColor: { createCharColorSettingsGroup },
    LmrScreenUnlock: { unlockScreen },
  });
  // Counts as a wish like the others: an activate made before the script is there takes its place,
  // and this `init` is then skipped.
  void onceLoaded(loaded => loaded.init());
}
