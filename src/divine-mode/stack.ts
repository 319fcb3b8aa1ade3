/** Puts divine mode on the page: its tables and classes, and the one manager with all plugins registered. */
import { throwLater } from '../kernel/throw-later';
import { wrapSingleLine } from './char-wrap';
import { DivineModeUtils } from './colours';
import { DIVINE_MODE } from './constants';
import { DivineModeManager } from './manager';
import { DivineModePlugin } from './plugin';
import { DivineModePluginManager } from './plugin-manager';
import { type PluginClasses, publishPlugins, registerAllPlugins } from './plugin-table';
import { SpecialEffectButtonManager } from './plugins/background/effect-button';
import { AudioToggleButtonManager } from './plugins/background/sound-button';
import { CharAnimationStylePlugin, CharColorStylePlugin } from './plugins/style/style-plugins';

/** The player only asks for the instance. The page mode brings the rest. */
export interface DivineFacade {
  /**
   * May be undefined: the facade made below reads the instance from the window at the time of the
   * call.
   */
  getInstance(): DivineModeManager | undefined;
  init?(): void;
  activate?(): void;
  deactivate?(): void;
  cleanup?(): void;
}

declare global {
  interface Window {
    DivineModeManager?: DivineFacade;
    DivineModeManagerClass?: typeof DivineModeManager;
    /** The one instance. */
    DivineModeManagerEarly?: DivineModeManager;
    __divineModeModulesLoading?: boolean;
    __divineModeModulesLoaded?: boolean;
  }
}

export function installDivineTools(): void {
  // Looked up at each call, so the tools can be installed before the manager. Calling one of the
  // three wrappers that use it before then throws.
  const manager = () => window.DivineModeManagerEarly!;
  Object.assign(window, {
    DIVINE_MODE,
    DivineModeUtils,
    DivineModePlugin,
    AudioToggleButtonManager,
    SpecialEffectButtonManager,
    DivineModeAnimations: {
      wrapSingleLine,
      wrapCharactersForWave: () => manager().wrapCharactersForWave(),
      createFloatingLightPoints: (colour: string) => manager().createFloatingLightPoints(colour),
      generateSingleLight: (colour: string) => manager().generateSingleLight(colour),
    },
  });
  window.LmrPlayerWebDoor!.register('web.audioToggle', AudioToggleButtonManager);
  window.LmrPlayerWebDoor!.register('web.specialEffect', SpecialEffectButtonManager);
}

/**
 * Builds the instance, registers the plugins on it, and only then puts it on the window and the
 * door, so whoever finds it there finds its plugins registered.
 */
export function installDivineManager(backgrounds: PluginClasses): void {
  // The style classes are spread last, so they win over a background class of the same name.
  publishPlugins({ ...backgrounds, CharAnimationStylePlugin, CharColorStylePlugin });
  const manager = new DivineModeManager();
  registerAllPlugins(manager.PluginManager);
  Object.assign(window, { DivineModePluginManager });
  // Lets other code fill a plugin manager of its own with the same set. Being async, it turns a
  // throw into a rejected promise.
  window.__registerAllDivineModePlugins = async plugins => registerAllPlugins(plugins);
  window.DivineModeManagerClass = DivineModeManager;
  window.DivineModeManagerEarly = manager;
  // A facade that is already there is kept, and the door below gets that same one. The fallback
  // has getInstance alone, which is why the other members are optional.
  window.DivineModeManager ??= { getInstance: () => window.DivineModeManagerEarly };
  const door = window.LmrPlayerWebDoor!;
  door.register('web.manager', window.DivineModeManager);
  door.register('web.managerEarly', manager);
  door.register('web.pluginManager', DivineModePluginManager);
  door.register('web.managerClass', DivineModeManager);
}

/** Runs the installs once for the page, and tells it which of them came through. */
export function runStack(installs: Record<string, () => void>): void {
  // The first flag stops a call made from within an install, the second a later one.
  if (window.__divineModeModulesLoading || window.__divineModeModulesLoaded) return;
  window.__divineModeModulesLoading = true;
  const began = performance.now();
  // Installs run one after another in the order of their keys. A failing one gives null and
  // doesn't hold up those after it, though what it had set before the throw stays.
  const results = Object.entries(installs).map(([name, install]) => {
    try {
      install();
      return name;
    } catch (error) {
      throwLater(error);
      return null;
    }
  });
  // Set even when installs failed, so they aren't tried again on this page. Both flags are settled
  // before the event, so its listeners read the final state.
  window.__divineModeModulesLoaded = true;
  window.__divineModeModulesLoading = false;
  // Names count and nulls don't: three installs with the second failing give two successes and one
  // failure.
  const successCount = results.filter(Boolean).length;
  const loadTime = performance.now() - began;
  const detail = {
    successCount,
    failCount: results.length - successCount,
    loadTime,
    results,
    method: 'script',
  };
  document.dispatchEvent(new CustomEvent('divineModeModulesLoaded', { detail }));
}
