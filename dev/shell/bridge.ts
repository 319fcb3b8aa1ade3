/*
 * Connects the page with the plugins as a native bridge would. Calls go from a plugin's handle
 * through the table of plugins, where a fault set for the method can stop them; events go the
 * other way, from tell to whoever has registered for that plugin and event. Arguments, results and
 * payloads are copied through JSON on the way, so neither side can change the other's objects.
 */
import type { NativeBridge } from '../../src/kernel/native-bridge';
import { toPageAddress } from './data-folder';
import type { Faults } from './faults';
import type { Natives } from './natives';

type Call = (...args: unknown[]) => Promise<unknown>;
type Hear = (payload: unknown) => void;
export type PluginTable = Record<string, object>;

/** Who hears what, by plugin and event. */
export class Hearers {
  private readonly hearers = new Map<string, Set<Hear>>();

  constructor(private readonly natives: Natives) {}

  add(plugin: string, event: string, hear: Hear): { remove(): void } {
    const key = `${plugin}.${event}`;
    const heard = this.hearers.get(key) ?? new Set();
    this.hearers.set(key, heard.add(hear));
    // Works on the set itself. removeAll therefore empties sets and leaves them in the map, so
    // that old handles and new hearers still share one set.
    return { remove: () => heard.delete(hear) };
  }

  removeAll(plugin: string): void {
    // The dot keeps a plugin from matching another whose name merely begins the same way.
    for (const [key, heard] of this.hearers) if (key.startsWith(`${plugin}.`)) heard.clear();
  }

  has(plugin: string, event: string): boolean {
    return Boolean(this.hearers.get(`${plugin}.${event}`)?.size);
  }

  /** Events come in a task of their own, in order. */
  tell(plugin: string, event: string, payload: unknown): void {
    // Copied at once, so later changes to the payload don't reach the hearers, which share this
    // one copy.
    const copied = copy(payload);
    for (const hear of this.hearers.get(`${plugin}.${event}`) ?? []) {
      this.natives.setTimeout(() => hear(copied));
    }
  }
}

/** Only plain data crosses a bridge, and never the object itself. */
function copy<Data>(data: Data): Data {
  // Undefined has no JSON form, and parsing it would throw.
  return data === undefined ? data : JSON.parse(JSON.stringify(data));
}

export function createBridge(plugins: PluginTable, hearers: Hearers, faults: Faults): NativeBridge {
  const call = async (plugin: string, method: string, args: unknown[]) => {
    const fault = faults.of(`${plugin}.${method}`);
    // Never settles: the caller sees a call that gets no answer.
    if (fault === 'silent') return new Promise(() => {});
    if (fault && fault !== 'missing') throw new Error(fault.error);
    const run = (plugins[plugin] as Record<string, Call> | undefined)?.[method];
    // A method declared missing fails just like one that the plugin doesn't have.
    if (!run || fault) throw new Error(`UNIMPLEMENTED: ${plugin}.${method}`);
    return copy(await run(...args.map(copy)));
  };

  const handle = (name: string): object => {
    const methods = Object.keys(plugins[name]!).filter(
      method => faults.of(`${name}.${method}`) !== 'missing',
    );
    const calls = methods.map(method => [method, (...args: unknown[]) => call(name, method, args)]);
    return {
      ...Object.fromEntries(calls),
      addListener: async (event: string, hear: Hear) => hearers.add(name, event, hear),
      removeAllListeners: async () => hearers.removeAll(name),
    };
  };

  const present = () => Object.keys(plugins).filter(name => faults.of(name) !== 'missing');

  return {
    isNative: () => true,
    // A getter, so that a fault set later shows at the next look.
    get plugins() {
      return Object.fromEntries(present().map(name => [name, handle(name)]));
    },
    register: name => (present().includes(name) ? handle(name) : null),
    call: (plugin, method, options) => call(plugin, method, [options]),
    // Addresses that the data folder can't translate pass unchanged.
    toPageUrl: uri => toPageAddress(uri) || uri,
  };
}
