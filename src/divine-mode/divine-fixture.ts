import { installPartRegistries } from '../kernel/part-registries';
import { DivineModePlugin, type PluginClass } from './plugin';
import type { PluginClasses } from './plugin-table';
import { installDivineManager } from './stack';
import { installStage } from './stage';

/** A background that writes down its life. It starts only once `ready` has resolved. */
export function notingPlugin(name: string, log: string[], ready?: () => Promise<unknown>): PluginClass {
  return class extends DivineModePlugin {
    static override meta = { name, version: '1.0.0', type: 'background' as const };
    override async activate(...given: Parameters<DivineModePlugin['activate']>) {
      await super.activate(...given);
      log.push(`start ${name}`);
      await ready?.();
    }
    override async deactivate(...given: Parameters<DivineModePlugin['deactivate']>) {
      await super.deactivate(...given);
      log.push(`stop ${name}`);
    }
  };
}

/** A fresh manager on a page that carries the mode's mark. */
export function mountDivine(backgrounds: PluginClasses = {}) {
  delete window.__DivineModePluginRegistry;
  document.body.dataset['backgroundMode'] = 'divine';
  installPartRegistries();
  installStage();
  installDivineManager(backgrounds);
  return window.DivineModeManagerEarly!;
}
