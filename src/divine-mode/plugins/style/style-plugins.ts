/** The main sheet as a plugin, and the colour of the characters. */
import { DIVINE_MODE } from '../../constants';
import type { DivineModeManager } from '../../manager';
import { DivineModePlugin, type DivinePluginMeta, type PluginConfig } from '../../plugin';
import { putStyle } from '../../style-element';

/**
 * The keys are what the config stores and what setColorScheme accepts, so renaming one makes a
 * stored choice unknown. Dark outlines go with light characters and white ones with the rest.
 */
export const COLOR_SCHEMES = {
  white: { name: '纯白', color: '#ffffff', outline: '#000' },
  yellow: { name: '暖黄', color: '#ffe8a0', outline: '#000' },
  green: { name: '草绿', color: '#a5d177', outline: '#fff' },
  black: { name: '醇黑', color: '#000000', outline: '#fff' },
};

export type ColorScheme = keyof typeof COLOR_SCHEMES;

/**
 * Four hard shadows, one per diagonal, make up an outline one pixel wide.
 */
const OUTLINE = ['-1px -1px', '1px -1px', '-1px 1px', '1px 1px'];

/**
 * Looks at own keys only: a plain `in` test would let inherited names such as "toString" through,
 * and applyColorStyle would then find no colour.
 */
const isScheme = (key: unknown): key is ColorScheme =>
  typeof key === 'string' && Object.hasOwn(COLOR_SCHEMES, key);

export class CharAnimationStylePlugin extends DivineModePlugin {
  static override meta: DivinePluginMeta = {
    name: 'char-animation-style',
    version: '1.0.0',
    type: 'style',
    description: '字符动画样式插件，负责注入神光模式的所有样式',
  };

  override async activate(manager: DivineModeManager): Promise<void> {
    await super.activate(manager);
    this.injectStyles(manager);
  }

  override async deactivate(manager: DivineModeManager): Promise<void> {
    await super.deactivate(manager);
    this.cleanup(manager);
  }

  /**
   * Injects again without going through activate, unlike the colour plugin below.
   */
  override async update(manager: DivineModeManager): Promise<void> {
    this.injectStyles(manager);
  }

  injectStyles(manager: DivineModeManager): void {
    manager.injectStylesFallback();
  }

  cleanup(manager: DivineModeManager): void {
    manager.removeOldDivineStyles();
  }
}

export class CharColorStylePlugin extends DivineModePlugin {
  static override meta: DivinePluginMeta = {
    name: 'char-color-style',
    version: '1.0.0',
    type: 'style',
    description: '字符颜色样式插件，提供字符颜色切换功能',
  };

  /**
   * Hands out the shared table itself, so a change made by a caller would reach the plugin as
   * well.
   */
  static getColorSchemes() {
    return COLOR_SCHEMES;
  }

  currentColorScheme: ColorScheme = 'white';
  styleElement: HTMLStyleElement | null = null;

  override async init(manager: DivineModeManager, config: PluginConfig = {}): Promise<void> {
    await super.init(manager, config);
    // An absent or unknown value leaves the present scheme, which is white on a new instance.
    if (isScheme(config['colorScheme'])) this.currentColorScheme = config['colorScheme'];
  }

  override async activate(manager: DivineModeManager): Promise<void> {
    await super.activate(manager);
    this.applyColorStyle();
  }

  override async deactivate(manager: DivineModeManager): Promise<void> {
    await super.deactivate(manager);
    this.cleanup();
  }

  override update(manager: DivineModeManager): Promise<void> {
    // Running activate again leaves no second style element, since putStyle removes the one with
    // the same id first.
    return this.activate(manager);
  }

  override async destroy(manager: DivineModeManager): Promise<void> {
    await super.destroy(manager);
    this.cleanup();
  }

  /**
   * Turns the current scheme into one rule and keeps the element, so that cleanup can take it
   * away.
   */
  applyColorStyle(): void {
    const { color, outline } = COLOR_SCHEMES[this.currentColorScheme];
    // For yellow the list begins "-1px -1px 0 #000,1px -1px 0 #000". The 0 is the blur, which
    // keeps the edge sharp.
    const shadows = OUTLINE.map(offset => `${offset} 0 ${outline}`).join();
    const look = `color: ${color} !important; text-shadow: ${shadows} !important`;
    this.styleElement = putStyle(
      'divine-char-color-style',
      `${DIVINE_MODE.SELECTOR.BASE} .divine-char { ${look} }`,
    );
  }

  /** Shows at once. Storing the choice is the caller's business. */
  setColorScheme(key: string): void {
    // An unknown key warns and leaves the scheme, the config and the page as they were.
    if (!isScheme(key)) return console.warn('[CharColorStylePlugin] 未知的颜色方案:', key);
    this.currentColorScheme = key;
    // A new object instead of a write into the old one, so whoever still holds the old config sees
    // no change. With the key stored here, the config and the current scheme agree.
    this._config = { ...this._config, colorScheme: key };
    this.applyColorStyle();
  }

  getColorScheme(): ColorScheme {
    return this.currentColorScheme;
  }

  /**
   * Can run twice, as on deactivate and then destroy: the second time there is no element left.
   */
  cleanup(): void {
    this.styleElement?.remove();
    this.styleElement = null;
  }
}
