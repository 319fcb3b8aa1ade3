/** The settings of plugins, by plugin id, as storage and the page's address give them. */
import { isPlainObject } from '../kernel/is-plain-object';
import { readText } from '../kernel/storage/storage';
import type { PluginConfig } from './plugin';
import { PLUGIN_TABLE } from './plugin-table';

export const CONFIGS_KEY = 'divineModePluginConfigs';
const PREFIX = 'plugin-';

type Settings = [id: string, config: PluginConfig][];

export function storedSettings(): Settings {
  try {
    const entries = Object.entries(JSON.parse(readText(CONFIGS_KEY) || '{}'));
    return entries.filter((entry): entry is Settings[number] => isPlainObject(entry[1]));
  } catch (error) {
    console.error('[插件管理器] 加载配置失败:', error);
    return [];
  }
}

function parsed(text: string): unknown {
  if (/^[+-]?(\d+\.?\d*|\.\d+)$/.test(text)) return Number(text);
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** "plugin-<id>-<key>". Ids hold hyphens: after an unknown one the key is the last word. */
export function addressSettings(): Settings {
  return [...new URLSearchParams(location.search)].flatMap(([name, value]): Settings => {
    if (!name.startsWith(PREFIX)) return [];
    const rest = name.slice(PREFIX.length);
    const known = PLUGIN_TABLE.find(([, id]) => rest.startsWith(`${id}-`))?.[1];
    const id = known ?? rest.slice(0, Math.max(0, rest.lastIndexOf('-')));
    const key = rest.slice(id.length + 1);
    return id && key ? [[id, { [key]: parsed(value) }]] : [];
  });
}
