import { NO_COLOUR } from '../../../../kernel/colour';
import type { DivineModeManager } from '../../../manager';
import { DivineModePlugin, type DivinePluginContext, type DivinePluginMeta } from '../../../plugin';

export function backgroundMeta(name: string, description: string, version = '1.0.0'): DivinePluginMeta {
  return { name, version, type: 'background', description, dependencies: [] };
}

export function baseColourOf(manager: DivineModeManager, { dominantColor }: DivinePluginContext): string {
  return manager.getEnhancedDominantColor(
    dominantColor ||
      manager.getCachedComputedStyle(document.documentElement, '--dominant-color').trim() ||
      NO_COLOUR,
  );
}

/** A hosting page may number its pictures, in a table or one by one. */
export function imageVersion(entry: string, global: string): number {
  return Reflect.get(window, 'ImageVersions')?.[entry] || Reflect.get(window, global) || Date.now();
}

/** A background that is built at once and taken down whole. No build waits, so none can outlive its end. */
export abstract class LayerPlugin extends DivineModePlugin {
  protected abstract build(manager: DivineModeManager, context: DivinePluginContext): void;
  /** May run any number of times. */
  abstract cleanup(manager?: DivineModeManager): void;

  override async activate(manager: DivineModeManager, context: DivinePluginContext = {}): Promise<void> {
    await super.activate(manager, context);
    if (!this._activated) return;
    this.cleanup(manager);
    this.build(manager, context);
  }

  override async deactivate(manager: DivineModeManager): Promise<void> {
    await super.deactivate(manager);
    this.cleanup(manager);
  }

  override update(manager: DivineModeManager, context: DivinePluginContext = {}): Promise<void> {
    return this.activate(manager, context);
  }
}
