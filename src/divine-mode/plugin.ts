/** What every background and style of divine mode is made from. */
import type { DivineModeManager } from './manager';
import type { SpecialEffectButtonManager, SpecialEffectConfig } from './plugins/background/effect-button';
import type { AudioToggleButtonManager } from './plugins/background/sound-button';

export type PluginType = 'background' | 'text' | 'style';
export type PluginConfig = Record<string, unknown>;

export interface DivinePluginMeta {
  /** The plugin's id. */
  name: string;
  version: string;
  type: PluginType;
  description?: string;
  author?: string;
  /** Loaded before the plugin, but not activated. */
  dependencies?: readonly string[];
}

export interface DivinePluginContext {
  dominantColor?: string;
  previousMode?: string;
  isFromColorMode?: boolean;
}

export interface PluginClass {
  readonly meta: DivinePluginMeta;
  new (): DivineModePlugin;
}

/** An override of `init`, `activate`, `deactivate` or `destroy` calls this one first. */
export class DivineModePlugin {
  static meta: DivinePluginMeta = { name: 'plugin-name', version: '1.0.0', type: 'background' };

  _initialized = false;
  _activated = false;
  _config: PluginConfig | null = null;
  /** A loop sound that is there when `activate` resolves gets a switch. */
  backgroundAudio: HTMLAudioElement | null = null;
  /** A declared effect gets a button. */
  specialEffectConfig: SpecialEffectConfig | null = null;
  /** Both are made and removed by the plugin manager. */
  specialEffectManager: SpecialEffectButtonManager | null = null;
  audioToggleManager: AudioToggleButtonManager | null = null;

  async init(_manager: DivineModeManager, config: PluginConfig = {}): Promise<void> {
    this._config = config;
    this._initialized = true;
  }

  async activate(_manager: DivineModeManager, _context: DivinePluginContext = {}): Promise<void> {
    if (!this._initialized) throw new Error(`插件 ${(this.constructor as PluginClass).meta.name} 未初始化`);
    this._activated = true;
  }

  async deactivate(_manager: DivineModeManager): Promise<void> {
    this._activated = false;
  }

  async update(manager: DivineModeManager, context: DivinePluginContext = {}): Promise<void> {
    if (!this._activated) await this.activate(manager, context);
  }

  async destroy(manager: DivineModeManager): Promise<void> {
    if (this._activated) await this.deactivate(manager);
    this._initialized = false;
    this._config = null;
  }

  getStatus() {
    return { initialized: this._initialized, activated: this._activated, config: this._config };
  }
}
