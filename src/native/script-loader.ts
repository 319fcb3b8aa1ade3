/** Loads a script of the app by its file name, wherever this copy of the app lies. */
import { loadScript } from '../kernel/load-script';
import { isNativeApp } from '../kernel/native-bridge';

export interface NativeScriptLoader {
  /** Settles once the script has run; at once when the page has it already. */
  loadScriptFromCandidates(name: string): Promise<void>;
}

declare global {
  interface Window {
    LmrNativeScriptLoader?: NativeScriptLoader;
  }
}

const withoutQuery = (address: string) => address.replace(/[?#].*$/, '');

/** Scripts of the page itself. What this module loads leaves no element when it fails. */
function isOnPage(name: string): boolean {
  return [...document.querySelectorAll('script[src]')].some(script => {
    const address = withoutQuery(script.getAttribute('src')!);
    return address === name || address.endsWith(`/${name}`);
  });
}

/** Packaged files have no query; a browser is to fetch the newest copy. */
function requestAddress(address: string): string {
  return isNativeApp() ? address : `${address}?v=${Date.now()}`;
}

function candidates(name: string): string[] {
  const { origin } = location;
  return [`js/${name}`, `../${name}`, `../../${name}`, ...(origin === 'null' ? [] : [`${origin}/${name}`])];
}

async function loadFirst(addresses: string[]): Promise<void> {
  const [address, ...others] = addresses;
  try {
    await loadScript(requestAddress(address!));
  } catch (error) {
    if (!others.length) throw error;
    await loadFirst(others);
  }
}

export function createScriptLoader(): NativeScriptLoader {
  const loading = new Map<string, Promise<void>>();
  return {
    loadScriptFromCandidates(file) {
      const name = withoutQuery(file);
      const known = loading.get(name);
      if (known) return known;
      if (isOnPage(name)) return Promise.resolve();
      const load = loadFirst(candidates(name));
      loading.set(name, load);
      load.catch(() => loading.delete(name));
      return load;
    },
  };
}

export function installScriptLoader(): void {
  window.LmrNativeScriptLoader = createScriptLoader();
  window.LmrNativeConfig!.nativePartRegister('native.scriptLoader', window.LmrNativeScriptLoader);
}
