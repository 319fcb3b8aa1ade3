/** What a hosting page has beyond the player: it comes in a script of its own, and makes the manager a page's. */
import { DIVINE_MODE } from '../constants';
import { publishPlugins, registerAllPlugins } from '../plugin-table';
import { applyDivineModeFull, applyMethods } from './apply';
import { createCharColorSettingsGroup } from './char-colour-group';
import { listSwitchMethods, releaseLists } from './list-switch';
import { observerMethods } from './observers';
import { orientationMethods } from './orientation';
import { PAGE_BACKGROUNDS } from './page-backgrounds';
import { all, type PageManager, type PageMethods, unset } from './page-manager';
import { PluginSelectorUI } from './plugin-selector';
import { pluginMethods, SELECTOR_METHODS } from './plugin-start';
import { unlockScreen } from './rotation-lock';
import { ScreenRotationManager } from './screen-rotation';

export interface PageParts {
  extend(manager: PageManager): void;
  tearDown(manager: PageManager): void;
}

declare global {
  interface Window {
    __lmrDivinePage?: PageParts;
  }
}

/** The page's sections of the main sheet. */
export type PageRules = Record<'fullscreen' | 'lines' | 'pinyin' | 'lists', string>;

function extend(manager: PageManager, rules: PageRules): void {
  const selector = new PluginSelectorUI(manager);
  const methods: PageMethods = {
    ...applyMethods,
    ...listSwitchMethods,
    ...observerMethods,
    ...orientationMethods,
    ...pluginMethods,
  };
  Object.assign(manager, methods, {
    PluginSelectorUI: selector,
    ...Object.fromEntries(SELECTOR_METHODS.map(name => [name, selector[name].bind(selector)])),
  });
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

function tearDown(manager: PageManager): void {
  void manager.PluginManager.deactivateAll();
  manager.clearAllTimers();
  manager._isActivating = manager._hasInitialWrapped = false;
  manager.unifiedModeObserver?.disconnect();
  manager.unifiedLyricObserver?.disconnect();
  manager.unifiedModeObserver = manager.unifiedLyricObserver = null;
  manager.removeFloatingLightPoints();
  manager.removeOldDivineStyles();
  const keyframes = document.getElementById(DIVINE_MODE.STYLE_ID.BACKGROUND_ANIMATION);
  for (const element of [manager.divineBackgroundLayer, manager.fontStyle, keyframes]) element?.remove();
  manager.divineBackgroundLayer = manager.fontStyle = null;
  // Without the main sheet all these would stand there undressed.
  manager._screenRotationManager?.destroy();
  manager._screenRotationManager = null;
  manager.createPluginSelectorButton();
  releaseLists(manager);
  for (const text of all('.progress-time, .title-container')) unset(text, 'color -webkit-text-stroke');
}

export function installPageParts(rules: PageRules): void {
  publishPlugins(PAGE_BACKGROUNDS);
  Object.assign(window, {
    PluginSelectorUI,
    ScreenRotationManager,
    LmrDivineApply: { applyDivineModeFull },
    LmrDivineOrientProto: orientationMethods,
    LmrPluginCharColor: { createCharColorSettingsGroup },
    LmrScreenUnlock: { unlockScreen },
  });
  window.__lmrDivinePage = {
    tearDown,
    extend(manager) {
      extend(manager, rules);
      registerAllPlugins(manager.PluginManager);
    },
  };
}
