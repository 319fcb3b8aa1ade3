/** Which plugins start with divine mode, and the manager's ways to them and to their dialog. */
import { DIVINE_MODE } from '../constants';
import type { DivinePluginContext } from '../plugin';
import type { DivineModePluginManager } from '../plugin-manager';
import { registerAllPlugins } from '../plugin-table';
import { dominantColor, later, type PageManager } from './page-manager';
import type { PluginSelectorUI } from './plugin-selector';

/** Plugin id → chosen. */
export type Selections = Record<string, unknown>;

export const SELECTIONS_KEY = 'divineModePluginSelections';
/** In the order in which they start. */
export const FIRST_SELECTION: Selections = {
  'starfield-background': true,
  'cloud-background': false,
  'floating-light-points': true,
  'volumetric-cloud-webgl': true,
  'fireplace-background': false,
  'pond-background': false,
};
/**
 * The first look comes at once and ten more follow 100 ms apart, so a plugin gets eleven looks
 * within about a second before it is given up.
 */
const RETRIES = 10;
const RETRY_MS = 100;

/** What the manager passes on to its dialog. */
export const SELECTOR_METHODS = [
  'createPluginSelectorButton',
  'updatePluginSelectorButtonPosition',
  'createPluginSelectorDialog',
  'updatePluginList',
  'getSelectedPluginInGroup',
  'deactivateOtherPluginsInGroup',
  'togglePlugin',
  'showPluginSelectorDialog',
  'hidePluginSelectorDialog',
  'togglePluginSelectorDialog',
  'loadPluginSelections',
  'savePluginSelections',
] as const;

export type SelectorMethods = Pick<PluginSelectorUI, (typeof SELECTOR_METHODS)[number]>;

/**
 * The attribute on the body wins. Without it an inline background image means 'image' and anything
 * else 'color'; a background that comes from a style sheet does not count.
 */
export const presentMode = () =>
  document.body.getAttribute(DIVINE_MODE.ATTRIBUTE) ||
  (document.body.style.backgroundImage ? 'image' : 'color');

export function startContext(manager: PageManager): DivinePluginContext {
  // A mode noted earlier goes before the one the page shows now, since the attribute may have
  // changed by the time plugins start.
  const previousMode = manager._previousMode || presentMode();
  return { dominantColor: dominantColor(manager), previousMode, isFromColorMode: previousMode === 'color' };
}

/**
 * These run with the page manager as `this`, so they must be called on it and not as loose
 * functions.
 */
export const pluginMethods = {
  /** A page may bring a plugin of its own a moment later. */
  activatePluginWithRetry(
    this: PageManager,
    plugins: DivineModePluginManager,
    id: string,
    context: DivinePluginContext = {},
    onFailure?: () => void,
  ): void {
    const attempt = (retries: number) => {
      // Registration is repeated before each look, so that a plugin the page has brought since the
      // last try can be found.
      registerAllPlugins(plugins);
      // No catch is needed as long as `activate` resolves to `false` on failure instead of
      // rejecting; that `false` is what leads to `onFailure`.
      if (plugins.plugins.has(id)) void plugins.activate(id, context).then(isOn => isOn || onFailure?.());
      else if (retries) later(this, `start:${id}`, RETRY_MS, () => attempt(retries - 1));
      else {
        console.warn(`[DivineModeManager] 插件 ${id} 在 ${RETRIES * RETRY_MS}ms 内未注册，跳过激活`);
        onFailure?.();
      }
    };
    attempt(RETRIES);
  },

  /** The styles first, and the stars under whatever follows. */
  activatePluginsWithRetry(
    this: PageManager,
    plugins: DivineModePluginManager,
    context: DivinePluginContext,
    selections: Selections,
    hasUserSelection: boolean,
  ): void {
    const start = (id: string) => this.activatePluginWithRetry(plugins, id, context);
    // Without a choice by the user, `selections` is ignored altogether. With one, an id missing
    // from it counts as not chosen, so `{}` starts no background.
    const chosen = hasUserSelection ? selections : FIRST_SELECTION;
    start('char-animation-style');
    start('char-color-style');
    // The ids come from FIRST_SELECTION and not from the choice: that fixes the order, and an id
    // stored under another name is not started. By default this gives starfield, light points and
    // volumetric cloud.
    for (const id of Object.keys(FIRST_SELECTION).filter(id => chosen[id])) {
      if (id === 'starfield-background') start(id);
      else later(this, `start:${id}`, DIVINE_MODE.DELAY.BACKGROUND, () => start(id));
    }
  },

  switchBackgroundPlugin(this: PageManager, id: string, context?: DivinePluginContext): Promise<boolean> {
    return this.PluginManager.switchPluginByType('background', id, context ?? startContext(this));
  },

  switchTextPlugin(this: PageManager, id: string, context: DivinePluginContext = {}): Promise<boolean> {
    return this.PluginManager.switchPluginByType('text', id, context);
  },
};
