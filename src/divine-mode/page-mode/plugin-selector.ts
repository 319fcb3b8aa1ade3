/** The palette button and its dialog, where the user picks a background, the lights and a colour. */

import { html, paint, toElement } from '../../kernel/html';
import { isPlainObject } from '../../kernel/is-plain-object';
import { isNativeApp } from '../../kernel/native-bridge';
import { readJson, readText, writeJson } from '../../kernel/storage/storage';
import { takeFocus } from '../../native/layers/take-focus';
import { glyph } from '../glyph';
import { isDivine, isLandscapeNormal } from '../page-marks';
import { makeButton, nameButton, placeButton } from '../plugins/background/button-place';
import { applyScheme, COLOR_BINDING, createCharColorSettingsGroup } from './char-colour-group';
import { all, type PageManager } from './page-manager';
import { SELECTIONS_KEY, type Selections, startContext } from './plugin-start';

interface Tile {
  id: string;
  name: string;
  file: string;
  key: string;
  effect?: boolean;
  audio?: boolean;
}

const BACKGROUNDS: Tile[] = [
  {
    id: 'starfield-background',
    name: '静谧星空',
    file: 'xingkong',
    key: 'starfield',
    effect: true,
    audio: true,
  },
  { id: 'fireplace-background', name: '温暖壁炉', file: 'bilu', key: 'fireplace', audio: true },
  { id: 'pond-background', name: '夏日荷塘', file: 'hetang', key: 'pond', audio: true },
  { id: 'volumetric-cloud-webgl', name: '云雾升腾', file: 'yunwu', key: 'volumetric_cloud' },
  { id: 'cloud-background', name: '纯色渐变', file: 'chunse', key: 'cloud' },
];
const DECORATIONS: Tile[] = [
  { id: 'floating-light-points', name: '梦幻气泡', file: 'qipao', key: 'floating_light' },
];
const TILES = [...BACKGROUNDS, ...DECORATIONS];
const PICTURES = '/js/divineModeEarlyInit/plugins/background/images/';

const tilesOf = (groupType: string) => (groupType === 'background' ? BACKGROUNDS : DECORATIONS);
const byId = <T>(tiles: Tile[], value: (tile: Tile) => T) =>
  Object.fromEntries(tiles.map(tile => [tile.id, value(tile)]));
const part = (name: 'btn' | 'mask' | 'dialog') => document.getElementById(`divine-plugin-selector-${name}`);

export class PluginSelectorUI {
  static getPluginImageMap = () => byId(TILES, ({ file }) => `${file}.png`);
  static getBackgroundPluginImageMap = PluginSelectorUI.getPluginImageMap;
  static getPluginImageKeyMap = () => byId(TILES, ({ key }) => `img_plugin_${key}`);
  static getPluginFeatureMap = () =>
    byId(BACKGROUNDS, ({ effect = false, audio = false }) => ({ effect, audio }));
  static getBackgroundPluginColorBinding = () => ({ ...COLOR_BINDING });

  static getPluginImagePath(id: string): string {
    const tile = TILES.find(known => known.id === id);
    if (!tile) return '';
    const version = !isNativeApp() && window.ImageVersions?.[`img_plugin_${tile.key}`];
    return `${PICTURES}${tile.file}.png${version ? `?v=${version}` : ''}`;
  }

  /** Choices are carried out one after another. */
  private choosing: Promise<unknown> = Promise.resolve();
  private giveFocusBack?: () => void;

  constructor(readonly manager: PageManager) {}

  /** Outside divine mode it takes the button and the dialog away. */
  createPluginSelectorButton(): void {
    if (!isDivine()) {
      for (const element of [part('btn'), part('mask'), part('dialog')]) element?.remove();
      return;
    }
    const button =
      part('btn') ??
      makeButton('divine-plugin-selector-btn', 'translation-btn', () => this.togglePluginSelectorDialog());
    if (!button.isConnected) {
      nameButton(button, '插件选择');
      paint(button, glyph('palette'));
    }
    this.updatePluginSelectorButtonPosition(button);
    this.createPluginSelectorDialog();
  }

  updatePluginSelectorButtonPosition(button = part('btn')): void {
    const inRow = isLandscapeNormal() && document.querySelector('.jiaohu-container');
    if (button) placeButton(button, inRow ? 'landscape' : 'short', ['#background-mode-toggle']);
  }

  createPluginSelectorDialog(): void {
    if (part('mask') && part('dialog')) return;
    for (const left of [part('mask'), part('dialog')]) left?.remove();
    const mask = toElement(html`<div id="divine-plugin-selector-mask" style="display: none"></div>`);
    const dialog =
      toElement(html`<div id="divine-plugin-selector-dialog" role="dialog" aria-modal="true" aria-label="插件选择" style="display: none">
      <h2 class="divine-dialog-title">插件选择</h2>
      <div id="divine-plugin-list"></div>
      <button class="divine-dialog-close" type="button">关闭</button>
    </div>`);
    for (const closer of [mask, dialog.querySelector('button')!]) {
      closer.addEventListener('click', () => this.hidePluginSelectorDialog());
    }
    dialog.addEventListener('click', event => event.stopPropagation());
    dialog.addEventListener('keydown', ({ key }) => key === 'Escape' && this.hidePluginSelectorDialog());
    document.body.append(mask, dialog);
    this.updatePluginList();
  }

  showPluginSelectorDialog(): void {
    const [mask, dialog] = [part('mask'), part('dialog')];
    if (!mask || !dialog) return;
    this.updatePluginList();
    mask.style.display = dialog.style.display = 'block';
    this.giveFocusBack = takeFocus(dialog);
  }

  hidePluginSelectorDialog(): void {
    this.giveFocusBack?.();
    this.giveFocusBack = undefined;
    for (const element of [part('dialog'), part('mask')]) element?.style.setProperty('display', 'none');
  }

  togglePluginSelectorDialog(): void {
    if ((part('dialog')?.style.display || 'none') === 'none') this.showPluginSelectorDialog();
    else this.hidePluginSelectorDialog();
  }

  /** The tiles show what runs; while nothing does, what is stored. */
  updatePluginList(): void {
    const running = this.manager.PluginManager.getActivePlugins();
    const chosen = running.length
      ? byId(TILES, ({ id }) => running.includes(id))
      : this.loadPluginSelections();
    document
      .getElementById('divine-plugin-list')
      ?.replaceChildren(
        this.createPluginGroup('背景类', BACKGROUNDS, 'background', chosen),
        this.createPluginGroup('装饰类', DECORATIONS, 'decoration', chosen),
        this.createCharColorSettingsGroup(),
      );
  }

  createPluginGroup(name: string, tiles: Tile[], groupType: string, selections: Selections): HTMLElement {
    const chosen = readText(SELECTIONS_KEY)
      ? this.getSelectedPluginInGroup(groupType, selections)
      : BACKGROUNDS[0]!.id;
    const markup = tiles.map(({ id, name, effect, audio }) => {
      const picture = JSON.stringify(window.resolveZanferAsset!(PluginSelectorUI.getPluginImagePath(id)));
      return html`<div class="divine-tile">
        <input type="radio" id="plugin-${id}" name="plugin-group-${groupType}" value="${id}" ${id === chosen && 'checked'}>
        <label for="plugin-${id}" style="background-image: url(${picture})">${name}</label>
        <span class="divine-tile-signs">${effect && glyph('star')}${audio && glyph('volume-high')}</span>
      </div>`;
    });
    const group = toElement(html`<div role="radiogroup" aria-label="${name}">
      <div>${name}</div><div class="divine-tiles">${markup}</div>
    </div>`);
    // A click, since the tile that is on may be chosen again. Arrow keys send one too.
    group.addEventListener('click', ({ target }) => {
      if (target instanceof HTMLInputElement)
        this.choosing = this.choosing.then(() => this.choose(groupType, target.value));
    });
    return group;
  }

  createCharColorSettingsGroup(): HTMLElement {
    return createCharColorSettingsGroup(this)!;
  }

  updateCharColorSettingsGroup(): void {
    document.getElementById('divine-char-colours')?.replaceWith(this.createCharColorSettingsGroup());
  }

  getSelectedPluginInGroup(groupType: string, selections: Selections): string | null {
    return tilesOf(groupType).find(({ id }) => selections[id])?.id ?? null;
  }

  async deactivateOtherPluginsInGroup(groupType: string, staying: string): Promise<void> {
    for (const { id } of tilesOf(groupType)) if (id !== staying) await this.togglePlugin(id, false);
  }

  /** A background brings its own colour of the characters. */
  async togglePlugin(id: string, enabled: boolean): Promise<void> {
    const { manager } = this;
    if (!enabled) return void (await manager.PluginManager.deactivate(id));
    // Divine mode may have ended while the choice waited.
    if (!isDivine()) return;
    await manager.PluginManager.activate(id, { ...startContext(manager), isFromColorMode: false });
    const binding = COLOR_BINDING[id];
    if (binding && isDivine()) await applyScheme(manager, binding.defaultColor);
  }

  loadPluginSelections(): Selections {
    return readJson(SELECTIONS_KEY, {}, isPlainObject);
  }

  savePluginSelections(): void {
    if (!document.getElementById('divine-plugin-list')) return;
    const selections = byId(TILES, ({ id }) => all(`#plugin-${id}:checked`).length > 0);
    if (!writeJson(SELECTIONS_KEY, selections))
      console.error('[PluginSelectorUI] 保存插件选择失败:', SELECTIONS_KEY);
  }

  private async choose(groupType: string, id: string): Promise<void> {
    await this.deactivateOtherPluginsInGroup(groupType, id);
    await this.togglePlugin(id, true);
    this.savePluginSelections();
    if (groupType === 'background') this.updateCharColorSettingsGroup();
  }
}
