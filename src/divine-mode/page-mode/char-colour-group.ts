/** The dialog's tiles for the colour of the characters. A background forbids those that don't read on it. */

import { html, toElement } from '../../kernel/html';
import { probe } from '../../kernel/probe';
import type { DivineModeManager } from '../manager';
import { type CharColorStylePlugin, COLOR_SCHEMES, type ColorScheme } from '../plugins/style/style-plugins';

const PLUGIN = 'char-color-style';

/**
 * The default has to be a colour that isn't in the forbidden list, because it replaces a forbidden
 * one without another check.
 */
interface ColorBinding {
  defaultColor: ColorScheme;
  disallowColors: ColorScheme[];
}

const ON_DARK: ColorBinding = { defaultColor: 'white', disallowColors: ['black', 'green'] };

/**
 * Keyed by the background's plugin id. A background that isn't listed forbids nothing.
 */
export const COLOR_BINDING: Record<string, ColorBinding> = {
  'starfield-background': ON_DARK,
  'cloud-background': ON_DARK,
  'volumetric-cloud-webgl': ON_DARK,
  'fireplace-background': { defaultColor: 'yellow', disallowColors: ['black'] },
  'pond-background': { defaultColor: 'white', disallowColors: ['black'] },
};

/**
 * The scheme goes into the config before activation, so a plugin that starts now can read it, and
 * is set again afterwards for one that was already running. If activation fails, the config keeps
 * the new scheme and only an error is logged.
 */
export async function applyScheme(
  { PluginManager: plugins }: DivineModeManager,
  scheme: string,
): Promise<void> {
  plugins.setPluginConfig(PLUGIN, { colorScheme: scheme });
  if (!(await plugins.activate(PLUGIN))) return console.error('[PluginSelectorUI] 加载字符颜色插件失败');
  plugins.getPlugin<CharColorStylePlugin>(PLUGIN)!.setColorScheme(scheme);
}

/**
 * Builds the tiles from the plugins that are active at this moment. They don't follow a later
 * change of background, so the group has to be built again then.
 */
export function createCharColorSettingsGroup(selector?: { manager: DivineModeManager }): HTMLElement | null {
  if (!selector) {
    probe('divine.char-color', { reason: 'no-ctx' });
    return null;
  }
  const { manager } = selector;
  const plugins = manager.PluginManager;
  // The first active plugin with an entry decides; further ones aren't looked at.
  const binding = plugins
    .getActivePlugins()
    .map(id => COLOR_BINDING[id])
    .find(Boolean);
  const isForbidden = (scheme: unknown) => binding?.disallowColors.some(other => other === scheme);
  let current = plugins.getPluginConfig(PLUGIN)?.['colorScheme'] ?? 'white';
  // With the starfield active and black chosen, white is applied at once and its tile comes up
  // checked. With the fireplace, black turns to yellow. Nobody waits for the plugin, so the group
  // is returned before the colour has changed.
  if (isForbidden(current)) void applyScheme(manager, (current = binding!.defaultColor));

  const tiles = Object.entries(COLOR_SCHEMES).map(
    ([id, { name, color }]) => html`<div class="divine-tile">
      <input type="radio" name="char-color-scheme" id="char-color-${id}" value="${id}"
        ${id === current && 'checked'} ${isForbidden(id) && 'disabled'}>
      <label for="char-color-${id}" style="background-color: ${color}">${name}</label>
    </div>`,
  );
  const group = toElement(html`<div id="divine-char-colours" role="radiogroup" aria-label="字幕配色">
    <div>字幕配色</div><div class="divine-tiles divine-tiles--colours">${tiles}</div>
  </div>`);
  // Change events bubble up from the radio buttons, so one listener serves all tiles; the value is
  // the scheme's id.
  group.addEventListener(
    'change',
    ({ target }) => void applyScheme(manager, (target as HTMLInputElement).value),
  );
  return group;
}
