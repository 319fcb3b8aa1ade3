/** The plugins that divine mode knows, in the order in which they are registered. */
import { messageOf } from '../kernel/request/message-of';
import type { PluginClass } from './plugin';
import type { DivineModePluginManager } from './plugin-manager';

/**
 * A row holds the class name under which scripts publish the plugin, its id, and the label used in
 * error messages. The `as const` keeps the ids as literals, which is what lets `PluginId` be a
 * union of them.
 */
export const PLUGIN_TABLE = [
  ['CloudBackgroundPlugin', 'cloud-background', '云雾背景插件'],
  ['FloatingLightPointsPlugin', 'floating-light-points', '梦幻气泡插件'],
  ['VolumetricCloudWebGLPlugin', 'volumetric-cloud-webgl', 'WebGL立体云雾插件'],
  ['StarfieldBackgroundPlugin', 'starfield-background', '静谧星空'],
  ['FireplaceBackgroundPlugin', 'fireplace-background', '温暖壁炉'],
  ['PondBackgroundPlugin', 'pond-background', '夏日荷塘'],
  ['WaveformBackgroundPlugin', 'waveform-background', '波形模式'],
  ['CharAnimationStylePlugin', 'char-animation-style', '样式插件'],
  ['CharColorStylePlugin', 'char-color-style', '字符颜色样式插件'],
] as const;

export type PluginId = (typeof PLUGIN_TABLE)[number][1];

/** Plugin classes under the names that they get on `window`. */
export type PluginClasses = Record<string, PluginClass>;

/**
 * A row whose class has not been published counts only in `total`. With eight of the nine classes
 * there and registering well, the result is success 8, failed 0, total 9.
 */
export interface Registration {
  success: number;
  failed: number;
  total: number;
  errors?: string[];
}

declare global {
  interface Window {
    __DivineModePluginRegistry?: {
      registeredClasses: Map<string, PluginClass>;
      registeredIds: Set<string>;
      lastRegisterTime: number;
    };
    __registerAllDivineModePlugins?(plugins: DivineModePluginManager | null): Promise<Registration>;
  }
}

/**
 * Made at first use and kept on `window`, so whichever script asks first creates it and later ones
 * add to the same maps.
 */
const registry = () =>
  (window.__DivineModePluginRegistry ??= {
    registeredClasses: new Map(),
    registeredIds: new Set(),
    lastRegisterTime: 0,
  });

/** Makes the classes known to the page. Those of the table join the next registration. */
export function publishPlugins(classes: PluginClasses): void {
  Object.assign(window, classes);
  for (const [name, plugin] of Object.entries(classes)) registry().registeredClasses.set(name, plugin);
}

/** A class that no script has brought is skipped. */
export function registerAllPlugins(plugins: DivineModePluginManager | null): Registration {
  if (!plugins) return { success: 0, failed: 0, total: 0 };
  const known = registry();
  const errors: string[] = [];
  for (const [className, id, label] of PLUGIN_TABLE) {
    const plugin = known.registeredClasses.get(className);
    // Skipping ids that the manager already holds lets this run again after more classes arrive
    // without registering a plugin twice.
    if (!plugin || plugins.plugins.has(id)) continue;
    // Caught row by row, so one plugin that throws does not keep the later rows out.
    try {
      plugins.register(plugin);
      known.registeredIds.add(id);
      known.lastRegisterTime = Date.now();
    } catch (error) {
      errors.push(`${label}: ${messageOf(error)}`);
    }
  }
  // Counted from the manager and not from this pass, so plugins of earlier calls are included.
  const success = PLUGIN_TABLE.filter(([, id]) => plugins.plugins.has(id)).length;
  return { success, failed: errors.length, total: PLUGIN_TABLE.length, errors };
}
