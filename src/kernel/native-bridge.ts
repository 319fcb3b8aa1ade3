/**
 * The one file that knows how the native shell is reached. To fit a shell of another shape,
 * change this file alone; what the plugins do is written in `native-plugins.ts`.
 * Nothing is kept here: the shell may add plugins while the page runs.
 */

import type { NativeEvents, NativeFlag, NativePlugins } from './native-plugins';
import { messageOf } from './request/message-of';
import { decoded } from './text/decoded';

export type * from './native-plugins';

/** What the shell puts on the page before its first script. */
export interface NativeBridge {
  isNative(): boolean;
  /** The plugins that the shell lists, by name. */
  plugins?: Record<string, object | undefined>;
  /** A handle for a plugin that may not be listed. */
  register?(name: string): object | null | undefined;
  call?(plugin: string, method: string, options: object): Promise<unknown>;
  /** The address under which the page can load a `file:` or `content:` address. */
  toPageUrl?(uri: string): string;
}

declare global {
  interface Window {
    LumoraBridge?: NativeBridge;
    /** Preferences of shells that have no preference plugin. */
    LumoraBridgeNativePrefs?: { set(key: string, value: string): void };
    /** The way out of shells that have no lifecycle plugin. */
    LumoraBridgeExit?: () => void;
  }
}

export interface Removable {
  remove(): void;
}

export type PluginName = keyof NativePlugins;
/** A plugin as it may be: an older shell lacks some of its calls. */
export type Plugin<Name extends PluginName> = Partial<NativePlugins[Name]>;
/** A plugin that has at least the calls asked for. */
export type PluginWith<Name extends PluginName, Call extends keyof NativePlugins[Name]> = Plugin<Name> &
  Pick<NativePlugins[Name], Call>;

export interface PluginLookup<Found> {
  plugin: Found | null;
  via: 'none' | 'plugins' | 'register';
  /** What the shell listed without the call that was asked for. */
  lacking?: object;
  registerError?: string;
}

const USER_AGENT_MARK = 'LumoraApp/';
const PAGE_SCHEME = 'lumora-file:';
const FILE_MARK = '/_lumora_file_/';
const CONTENT_MARK = '/_lumora_content_/';

/** Whether the bridge itself says that the page runs in the shell. */
export function isNativeBridge(): boolean {
  try {
    return window.LumoraBridge?.isNative() === true;
  } catch {
    return false;
  }
}

/** Whether the page runs in the shell, by the bridge or by the user agent. */
export function isNativeApp(): boolean {
  return isNativeBridge() || navigator.userAgent.includes(USER_AGENT_MARK);
}

export function hasBridge(): boolean {
  return Boolean(window.LumoraBridge);
}

export function listedPluginNames(): string[] {
  return Object.keys(window.LumoraBridge?.plugins ?? {});
}

/** The plugin if the shell lists it; nothing is registered. */
export function listedPlugin<Name extends PluginName>(name: Name): Plugin<Name> | null {
  try {
    return (window.LumoraBridge?.plugins?.[name] as Plugin<Name> | undefined) ?? null;
  } catch {
    return null;
  }
}

/** Looks a plugin up and tells how it was found, for those who report it. */
export function lookUpPlugin<Name extends PluginName, Call extends keyof NativePlugins[Name] = never>(
  name: Name,
  call?: Call,
): PluginLookup<PluginWith<Name, Call>> {
  const fits = (found: object | null | undefined): found is PluginWith<Name, Call> =>
    Boolean(found) && (call === undefined || typeof (found as Plugin<Name>)[call] === 'function');

  const listed = listedPlugin(name);
  if (fits(listed)) return { plugin: listed, via: 'plugins' };

  const lacking = listed ?? undefined;
  try {
    const registered = window.LumoraBridge?.register?.(name);
    if (fits(registered)) return { plugin: registered, via: 'register' };
    return { plugin: null, via: 'none', lacking: lacking ?? registered ?? undefined };
  } catch (error) {
    return { plugin: null, via: 'none', lacking, registerError: messageOf(error) };
  }
}

/**
 * The plugin of that name, listed or registered; null when the shell has none,
 * or none with the call asked for.
 */
export function nativePlugin<Name extends PluginName, Call extends keyof NativePlugins[Name] = never>(
  name: Name,
  call?: Call,
): PluginWith<Name, Call> | null {
  return lookUpPlugin(name, call).plugin;
}

/** Shells differ in how they write a flag. */
export function isOn(flag: NativeFlag | undefined): boolean {
  return flag === true || Number(flag) === 1;
}

interface Listening {
  addListener?(event: string, listener: (payload: never) => void): Promise<unknown> | unknown;
}

/**
 * Hears an event of a plugin until the handle is removed, also when that happens before
 * the shell has bound it. Null when the plugin is missing or tells nothing.
 */
export function onNative<Name extends keyof NativeEvents, Event extends keyof NativeEvents[Name] & string>(
  name: Name,
  event: Event,
  listener: (payload: NativeEvents[Name][Event]) => void,
): Removable | null {
  const plugin = nativePlugin(name) as Listening | null;
  if (!plugin?.addListener) return null;
  let removed = false;
  const binding = Promise.resolve()
    .then(() => plugin.addListener?.(event, payload => !removed && listener(payload)))
    .catch(() => null);
  return {
    remove() {
      removed = true;
      binding.then(handle => (handle as Removable | null)?.remove?.()).catch(() => {});
    },
  };
}

/** Keeps a value in the phone's own store, by whichever way this shell offers. */
export async function savePreference(key: string, value: string): Promise<void> {
  if (window.LumoraBridgeNativePrefs) {
    window.LumoraBridgeNativePrefs.set(key, value);
    return;
  }
  const store = nativePlugin('Preferences', 'set');
  if (store) await store.set({ key, value });
  else await window.LumoraBridge?.call?.('Preferences', 'set', { key, value });
}

/** Leaves the app. False when the shell offers no way out. */
export function exitApp(): boolean {
  const lifecycle = nativePlugin('Lifecycle', 'exit');
  if (lifecycle) {
    lifecycle.exit().catch(() => {});
    return true;
  }
  if (!window.LumoraBridgeExit) return false;
  window.LumoraBridgeExit();
  return true;
}

/** The address under which the page can load a `file:` or `content:` address; without a shell, the same. */
export function toPageUrl(uri: string): string {
  try {
    return window.LumoraBridge?.toPageUrl?.(uri) || uri;
  } catch {
    return uri;
  }
}

/** Whether an address has the shell's own scheme for local files. */
export function hasBridgeScheme(url: string): boolean {
  return url.toLowerCase().startsWith(PAGE_SCHEME);
}

/** Whether an address, as the page sees it, is a file of the phone. */
export function isBridgeFileUrl(url: string): boolean {
  return /^file:/i.test(url) || hasBridgeScheme(url) || url.includes(FILE_MARK) || url.includes(CONTENT_MARK);
}

/** Turns an address that `toPageUrl` gave back into `file:` or `content:`; empty for any other. */
export function fromPageUrl(url: string): string {
  const file = afterMark(url, FILE_MARK);
  if (file !== null) return `file:///${file.replace(/^\/+/, '')}`;
  const content = afterMark(url, CONTENT_MARK);
  if (content === null) return '';
  return content.startsWith('content:') ? content : `content://${content.replace(/^\/+/, '')}`;
}

function afterMark(url: string, mark: string): string | null {
  const at = url.indexOf(mark);
  return at < 0 ? null : decoded(url.slice(at + mark.length));
}
