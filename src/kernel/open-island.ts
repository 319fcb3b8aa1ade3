import { loadScript } from './load-script';
import { isNativeApp } from './native-bridge';
import { within } from './request/within';
import { readText } from './storage/storage';

/** Names of the island host scripts that the build has made. */
declare const __ISLAND_HOSTS__: readonly string[] | undefined;

/** A later script would swap the screen under a finger that is already at work; it serves the next opening. */
const SCRIPT_LIMIT_MS = 8000;

export interface Island {
  /** Its switch in the local storage. */
  key: string;
  /** Its host script below `islands/`. */
  script: string;
  /** The global object that the script publishes. */
  host: string;
}

interface Host {
  open?(): unknown;
  active?(): boolean;
}

export interface IslandEntry {
  key: string;
  /** What the developer panel calls it. */
  label: string;
  file: string;
  defaultOn: boolean;
}

declare global {
  interface Window {
    LMR_VIEW_ISLANDS?: IslandEntry[];
    /** What an island is to show once it stands; the marks are shared by all script lists. */
    __lmrIslandFeeds?: Map<string, () => void>;
  }
}

/** The first to declare an island names it. */
export function declareIsland(entry: IslandEntry): void {
  window.LMR_VIEW_ISLANDS ??= [];
  if (!window.LMR_VIEW_ISLANDS.some(({ key }) => key === entry.key)) window.LMR_VIEW_ISLANDS.push(entry);
}

/** True when the island is wanted and its host there, whose script loads on first use. */
export async function loadIslandHost({ key, script, host }: Island): Promise<boolean> {
  if (!isNativeApp() || ['off', 'legacy'].includes(readText(key))) return false;
  if (!hostOf(host)) {
    if (typeof __ISLAND_HOSTS__ === 'undefined' || !__ISLAND_HOSTS__.includes(script)) return false;
    const base = window.LMR_CONTENT_CONFIG?.contentScriptBase ?? 'js/';
    const load = (name: string) => loadScript(`${base}${name}.js`);
    const loading = load('islands').then(() => load(`islands/${script}`));
    await within(SCRIPT_LIMIT_MS, loading);
  }
  return hostOf(host) !== undefined;
}

/** True when the island stands in place of the classic piece of the page. */
export async function openIsland(island: Island): Promise<boolean> {
  try {
    return (await loadIslandHost(island)) && (await hostOf(island.host)?.open?.()) === true;
  } catch (error) {
    console.warn('[island]', error);
    return false;
  }
}

/** Opens the island and then hands over the newest state; what was pushed meanwhile is out of date. */
export async function feedIsland(island: Island, feed = () => {}): Promise<void> {
  const feeds = (window.__lmrIslandFeeds ??= new Map());
  const opening = feeds.has(island.key);
  feeds.set(island.key, feed);
  if (opening) return;
  const open = await openIsland(island);
  const newest = feeds.get(island.key);
  feeds.delete(island.key);
  // One that was switched off stands until the page is loaded again, and must not go stale.
  if (open || hostOf(island.host)?.active?.()) newest?.();
}

function hostOf(name: string): Host | undefined {
  return (window as unknown as Record<string, Host | undefined>)[name];
}
