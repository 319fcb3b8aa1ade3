/** Keeps the plugins: one instance of each, its settings, and its two buttons while it is active. */
import { writeJson } from '../kernel/storage/storage';
import type { DivineModeManager } from './manager';
import type {
  DivineModePlugin,
  DivinePluginContext,
  DivinePluginMeta,
  PluginClass,
  PluginConfig,
  PluginType,
} from './plugin';
import { addressSettings, CONFIGS_KEY, storedSettings } from './plugin-settings';
import { SpecialEffectButtonManager } from './plugins/background/effect-button';
import { AudioToggleButtonManager } from './plugins/background/sound-button';

/**
 * `instance` is null until the plugin has loaded. `config` is the same object as the one kept in
 * `pluginConfigs`, replaced whenever settings are merged.
 */
export interface DivinePluginEntry {
  class: PluginClass;
  meta: DivinePluginMeta;
  instance: DivineModePlugin | null;
  config: PluginConfig;
}

const TAG = '[插件管理器]';
/** The sound button goes by the effect button, which is there by then. */
const SOUND_BUTTON_MS = 50;

/**
 * Returns `false`, so that a caller can report and give up in one statement.
 */
function fail(text: string, ...error: unknown[]): false {
  console.error(`${TAG} ${text}`, ...error);
  return false;
}

/**
 * Awaiting inside the try catches a plain throw as well as a rejection. What `run` returns is
 * dropped: to have finished is what counts as success.
 */
async function attempt(what: string, run: () => unknown): Promise<boolean> {
  try {
    await run();
    return true;
  } catch (error) {
    return fail(`${what}失败:`, error);
  }
}

/** Stays with its plugin: what was chosen holds when the background is put up anew. */
function soundSwitch(id: string, plugin: DivineModePlugin): AudioToggleButtonManager {
  const buttonId = `divine-${id}-audio-toggle-btn`;
  const toggle = (plugin.audioToggleManager ??= new AudioToggleButtonManager({ buttonId }));
  toggle.setAudioElement(plugin.backgroundAudio);
  return toggle;
}

/** No operation rejects: a failure is `false` and a line in the console. */
export class DivineModePluginManager {
  readonly plugins = new Map<string, DivinePluginEntry>();
  readonly activePlugins = new Map<string, DivineModePlugin>();
  /**
   * May hold settings for ids that are not registered yet; they reach the plugin when `register`
   * merges.
   */
  readonly pluginConfigs = new Map<string, PluginConfig>();
  _initialized = false;
  /** The last operation on each plugin. Callers overlap, so the next one waits for it. */
  private readonly turns = new Map<string, Promise<unknown>>();

  constructor(readonly manager: DivineModeManager) {}

  async init(): Promise<void> {
    if (this._initialized) return;
    this._initialized = true;
    // The address comes second, so its values go over the stored ones.
    this.loadConfigs();
    this.loadConfigsFromURL();
  }

  register(plugin: PluginClass, config: PluginConfig = {}): boolean {
    if (typeof plugin !== 'function') return fail('插件类无效');
    const { meta } = plugin;
    if (!meta?.name) return fail('插件缺少元信息或名称');
    this.plugins.set(meta.name, { class: plugin, meta, instance: null, config });
    // Values given here go over what is already kept for the id, and the merge puts the joined
    // settings into the new entry.
    this.merge(meta.name, config);
    return true;
  }

  load(id: string): Promise<boolean> {
    return this.inTurn(id, () => this.loadNow(id));
  }

  /** A plugin that is active already is updated. */
  activate(id: string, context: DivinePluginContext = {}): Promise<boolean> {
    return this.inTurn(id, async () => {
      // Must be `loadNow` and not `load`: that one would queue behind this very turn, and each
      // would wait for the other.
      if (!(await this.loadNow(id))) return false;
      const plugin = this.getPlugin(id)!;
      if (this.isActive(id)) {
        return attempt(`更新插件 ${id} `, async () => {
          await plugin.update(this.manager, context);
          plugin.specialEffectManager?.updateButtonPosition();
          plugin.audioToggleManager?.updateButtonPosition();
        });
      }
      // The plugin counts as active only once its own start has finished. After a failure it stays
      // loaded, so another try goes straight to `activate` without a second `init`.
      if (!(await attempt(`激活插件 ${id} `, () => plugin.activate(this.manager, context)))) return false;
      this.activePlugins.set(id, plugin);
      this.autoSetupSpecialEffectButton(id, plugin);
      // Whoever wants silence finds the switch before its button.
      if (plugin.backgroundAudio) soundSwitch(id, plugin);
      // Asks again when the time is up, since the plugin may have been stopped in between.
      setTimeout(() => this.isActive(id) && this.autoSetupAudioToggleButton(id, plugin), SOUND_BUTTON_MS);
      this.saveConfigs();
      return true;
    });
  }

  deactivate(id: string): Promise<boolean> {
    return this.inTurn(id, () => this.deactivateNow(id));
  }

  unload(id: string): Promise<boolean> {
    return this.inTurn(id, async () => {
      // Called directly because this turn already belongs to the id. A plugin that is loaded but
      // not active passes through unchanged.
      await this.deactivateNow(id);
      const entry = this.plugins.get(id);
      if (!entry?.instance) return false;
      return attempt(`卸载插件 ${id} `, async () => {
        await entry.instance!.destroy(this.manager);
        // Reached only when `destroy` has not thrown; otherwise the instance is kept. Once it is
        // null, the next load makes a new one.
        entry.instance = null;
      });
    });
  }

  /**
   * The type parameter is the caller's word; nothing checks that the instance is of that class.
   */
  getPlugin<Plugin extends DivineModePlugin = DivineModePlugin>(id: string): Plugin | null {
    return (this.plugins.get(id)?.instance ?? null) as Plugin | null;
  }

  getPluginMeta(id: string): DivinePluginMeta | null {
    return this.plugins.get(id)?.meta ?? null;
  }

  getRegisteredPlugins(): string[] {
    return [...this.plugins.keys()];
  }

  getActivePlugins(): string[] {
    return [...this.activePlugins.keys()];
  }

  isActive(id: string): boolean {
    return this.activePlugins.has(id);
  }

  getPluginsByType(type: PluginType): string[] {
    return this.getRegisteredPlugins().filter(id => this.getPluginMeta(id)!.type === type);
  }

  async switchPlugin(oldId: string | null, newId?: string | null, context: DivinePluginContext = {}) {
    // Switching to the same plugin does nothing, not even an update. Without a new id the switch
    // succeeds as soon as the old one has had its turn, whatever came of stopping it.
    if (oldId === newId) return true;
    if (oldId) await this.deactivate(oldId);
    return !newId || (await this.activate(newId, context)) || fail(`切换插件失败: 无法激活 ${newId}`);
  }

  /** Also the new plugin is stopped first when it is active. Without one, all of the type just stop. */
  async switchPluginByType(type: PluginType, newId?: string | null, context: DivinePluginContext = {}) {
    // Goes over a copy of the ids, so entries can leave the map during the loop. They stop one
    // after another, before the new one starts.
    for (const id of this.getActivePlugins()) {
      if (this.getPluginMeta(id)?.type === type) await this.deactivate(id);
    }
    if (!newId || (await this.activate(newId, context))) return true;
    return fail(`切换 ${type} 类型插件失败: 无法激活 ${newId}`);
  }

  /** Those that are still starting too. */
  async deactivateAll(): Promise<void> {
    // Goes by the registered ids and not the active ones: a plugin in the middle of its start is
    // not on the active list yet, and its stop queues behind that start. Ids that were never
    // loaded just yield `false`.
    await Promise.all(this.getRegisteredPlugins().map(id => this.deactivate(id)));
  }

  async unloadAll(): Promise<void> {
    await Promise.all(this.getRegisteredPlugins().map(id => this.unload(id)));
  }

  setPluginConfig(id: string, config: PluginConfig): void {
    const entry = this.plugins.get(id);
    if (!entry) return void fail(`插件 ${id} 未注册`);
    this.merge(id, config);
    // Merging makes a new object, so the instance has to be handed it or it would go on with the
    // old one. The plugin is not told of the change.
    if (entry.instance) entry.instance._config = entry.config;
    this.saveConfigs();
  }

  getPluginConfig(id: string): PluginConfig | null {
    return this.pluginConfigs.get(id) ?? null;
  }

  loadConfigs(): void {
    for (const [id, config] of storedSettings()) this.merge(id, config);
  }

  loadConfigsFromURL(): void {
    for (const [id, config] of addressSettings()) this.merge(id, config);
  }

  /**
   * Writes all that is kept, also for ids that are not registered. Values that came in by the
   * address are part of it and so are stored with the next save.
   */
  saveConfigs(): void {
    if (!writeJson(CONFIGS_KEY, Object.fromEntries(this.pluginConfigs))) fail('保存配置失败:', CONFIGS_KEY);
  }

  autoSetupSpecialEffectButton(id: string, plugin: DivineModePlugin): void {
    const config = plugin.specialEffectConfig;
    // The manager left by an earlier call keeps a second button from being made; `deactivateNow`
    // clears it, so the next start makes a new one.
    if (!config || plugin.specialEffectManager) return;
    void attempt(`为插件 ${id} 创建特效按钮`, () => {
      // The plugin's own settings are spread first and then completed: an empty id gets the
      // default too, and a missing handler becomes one that does nothing.
      plugin.specialEffectManager = new SpecialEffectButtonManager({
        ...config,
        buttonId: config.buttonId || `divine-${id}-special-effect-btn`,
        onClick: config.onClick ?? (() => {}),
      });
      plugin.specialEffectManager.createButton();
      console.log(`${TAG} 已为插件 ${id} 自动创建特效按钮`);
    });
  }

  autoSetupAudioToggleButton(id: string, plugin: DivineModePlugin): void {
    const sound = plugin.backgroundAudio;
    if (!sound) return;
    void attempt(`为插件 ${id} 创建音效按钮`, () => {
      soundSwitch(id, plugin).createButton();
      // A sound that was switched off while it loaded must not start when it has come.
      const handOver = () => plugin.audioToggleManager?.setAudioElement(plugin.backgroundAudio);
      // With too little data to play, the sound is handed over once more when it can. The handler
      // looks up the plugin's sound at that moment, so one exchanged in the meantime is the one
      // passed on.
      if (sound.readyState < sound.HAVE_CURRENT_DATA)
        sound.addEventListener('canplay', handOver, { once: true });
      console.log(`${TAG} 已为插件 ${id} 自动创建音效按钮`);
    });
  }

  /**
   * Chains each operation to the last one of the same id, while different ids run side by side.
   * Activate, activate, deactivate thus become start, update, stop. `run` must not reject: the
   * chain has no catch, and later operations on that id would be skipped.
   */
  private inTurn(id: string, run: () => Promise<boolean>): Promise<boolean> {
    const turn = (this.turns.get(id) ?? Promise.resolve()).then(run);
    this.turns.set(id, turn);
    return turn;
  }

  /**
   * Joins one level deep: {depth: 2, opacity: 1} with {opacity: 0.8} gives {depth: 2, opacity:
   * 0.8}, while a nested object is replaced whole.
   */
  private merge(id: string, config: PluginConfig): void {
    const merged = { ...this.pluginConfigs.get(id), ...config };
    this.pluginConfigs.set(id, merged);
    const entry = this.plugins.get(id);
    if (entry) entry.config = merged;
  }

  /** `askers` wait for this plugin: one of them among its dependencies would wait for itself. */
  private async loadNow(id: string, askers: string[] = []): Promise<boolean> {
    const entry = this.plugins.get(id);
    if (!entry) return fail(`插件 ${id} 未注册`);
    if (entry.instance) return true;
    const waiting = [...askers, id];
    for (const needed of entry.meta.dependencies ?? []) {
      if (!this.plugins.has(needed)) return fail(`插件 ${id} 的依赖 ${needed} 未注册`);
      // The dependency is loaded, not activated, and takes its own turn, as someone else may be
      // loading it already. If A and B need each other, loading A queues B with A among its
      // askers; B skips A and is initialised first, then A.
      if (!waiting.includes(needed)) await this.inTurn(needed, () => this.loadNow(needed, waiting));
    }
    return attempt(`加载插件 ${id} `, async () => {
      const plugin = new entry.class();
      await plugin.init(this.manager, entry.config);
      // Set only after `init` has finished, so a failed load leaves null and the next try begins
      // with a new instance.
      entry.instance = plugin;
    });
  }

  /**
   * Without an instance the answer is `false`; loaded but not active counts as stopped already.
   */
  private async deactivateNow(id: string): Promise<boolean> {
    const plugin = this.getPlugin(id);
    if (!plugin) return false;
    if (!this.isActive(id)) return true;
    return attempt(`停用插件 ${id} `, async () => {
      // Buttons go before the plugin stops, so no tap reaches one that is half down. The effect
      // manager is thrown away, while the sound manager just lets go of its sound and keeps the
      // user's choice for the next start.
      plugin.audioToggleManager?.removeButton();
      plugin.audioToggleManager?.setAudioElement(null);
      plugin.specialEffectManager?.removeButton();
      plugin.specialEffectManager = null;
      await plugin.deactivate(this.manager);
      // Comes after the plugin's own stop: if that throws, the id stays on the active list and a
      // later call tries again.
      this.activePlugins.delete(id);
      this.saveConfigs();
    });
  }
}
