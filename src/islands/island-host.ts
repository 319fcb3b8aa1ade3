import { ownEdition } from '../kernel/load-script';
import { messageOf } from '../kernel/request/message-of';
import { isIslandWanted } from './island-switches';
import type { ViewApp } from './view-runtime';

/** The classic side of an island: what it shows and the actions it may ask for. */
export interface IslandBridge {
  snapshot?(): object;
}

interface IslandView {
  /** Answers nothing when it drew nothing. */
  mount(el: Element, arg: { bridge: IslandBridge | null; snapshot(): object }): Partial<ViewApp> | null;
  unmount?(): void;
}

interface IslandMountOptions {
  id: string;
  /** Otherwise the element `<id>-view-host`. */
  el?: HTMLElement | null;
  /** False leaves showing and hiding to the classic page. */
  manageVisibility?: boolean;
  factory(): IslandView | null | undefined;
  bridge?(): IslandBridge | null;
  onMounted?(app: Partial<ViewApp>): void;
}

interface IslandRunOptions {
  id?: string;
  /** The switch in the local storage. */
  key: string;
  defaultOn?: boolean;
  /** Global names and where the scripts that publish them lie, in the order of loading. */
  scripts: readonly { name: string; src: string }[];
  /** False says that the classic screen stays. */
  mount?(): unknown;
}

export interface IslandHost {
  mount(options: IslandMountOptions): Partial<ViewApp> | null;
  unmount(id: string): boolean;
  mounted: Map<string, Partial<ViewApp>>;
  run(options: IslandRunOptions): Promise<unknown>;
}

declare global {
  interface Window {
    LmrIslandHost?: IslandHost;
  }
}

const SCRIPT_LIMIT_MS = 8000;
const BLANK_CHECK_MS = 120;
/** Between the finger's leaving and the click. */
const CLICK_MS = 100;
/** Its page shows it with or without the island. */
const KEPT_VISIBLE = 'discover-rank-track';

/** Islands replace pieces of classic screens inside the native app. Whatever fails leaves the classic piece. */
export function createIslandHost(): IslandHost {
  const mounted: IslandHost['mounted'] = new Map();
  const elements = new Map<string, HTMLElement>();
  const loads = new Map<string, Promise<boolean>>();
  const fingerLifted = watchFinger();

  function mount({ manageVisibility = true, ...options }: IslandMountOptions): Partial<ViewApp> | null {
    if (!isNative()) return null;
    const id = String(options.id ?? '');
    if (!id) return warn('mount 缺 id，拒绝');
    const known = mounted.get(id);
    if (known) return known;

    const hostId = `${id}-view-host`;
    const el = options.el ?? document.getElementById(hostId);
    if (!el) return warn(`宿主不存在：${hostId}，保持旧实现`);
    const show = (on: boolean) => manageVisibility && setShown(el, on);
    show(false);

    const view = attempt(options.factory);
    if (!view?.mount) return warn(`岛脚本未就绪：${id}，保持旧实现`);
    let app: Partial<ViewApp> | null = null;
    try {
      const bridge = options.bridge?.() ?? null;
      app = view.mount(el, { bridge, snapshot: () => bridge?.snapshot?.() ?? {} });
      if (!app) throw new Error('mount 返回空');
    } catch (error) {
      attempt(() => app?.unmount?.());
      show(false);
      return warn(`mount 失败：${id} → ${messageOf(error)}，保持旧实现`);
    }
    show(true);
    mounted.set(id, app);
    elements.set(id, el);
    try {
      options.onMounted?.(app);
    } catch (error) {
      warn(`onMounted 抛错（已吞）：${id} ${messageOf(error)}`);
    }
    return app;
  }

  function unmount(id: string): boolean {
    const app = mounted.get(id);
    if (!app) return false;
    attempt(() => app.unmount?.());
    mounted.delete(id);
    const el = elements.get(id);
    elements.delete(id);
    if (el && el.id !== KEPT_VISIBLE) setShown(el, false);
    return true;
  }

  async function run({ id, key, defaultOn = false, scripts, mount }: IslandRunOptions): Promise<unknown> {
    if (!isNative() || !key || !isIslandWanted(key, defaultOn)) return false;
    for (const { name, src } of scripts) {
      if (!(name in window) && !(await load(src))) return false;
    }
    await fingerLifted();
    try {
      const result = mount ? mount() : false;
      return result instanceof Promise ? result : result !== false;
    } catch (error) {
      warn(`run 失败：${id || key} ${messageOf(error)}`);
      return false;
    }
  }

  /** A script that failed or took too long is asked for anew by the next opening. */
  function load(src: string): Promise<boolean> {
    if (!src) return Promise.resolve(false);
    const known = loads.get(src);
    if (known) return known;
    const loading = new Promise<boolean>(resolve => {
      const script = Object.assign(document.createElement('script'), { src: ownEdition(src), async: true });
      script.onload = () => resolve(true);
      script.onerror = () => resolve(false);
      setTimeout(() => resolve(false), SCRIPT_LIMIT_MS);
      document.head.append(script);
    });
    loads.set(src, loading);
    void loading.then(loaded => loaded || loads.delete(src));
    return loading;
  }

  return { mount, unmount, mounted, run };
}

/** Gives a function that settles when nothing is being pressed: a tap on what is swapped meanwhile would be lost. */
function watchFinger(): () => Promise<void> {
  let lifted: Promise<void> | undefined;
  let lift = () => {};
  const listen = (type: string, run: () => void) =>
    addEventListener(type, run, { capture: true, passive: true });
  listen('pointerdown', () => {
    lifted ??= new Promise(resolve => (lift = resolve));
  });
  for (const type of ['pointerup', 'pointercancel']) {
    listen(type, () => {
      lifted = undefined;
      setTimeout(lift, CLICK_MS);
    });
  }
  return async () => lifted;
}

/** A mount that doesn't throw can still draw nothing: `restore` then brings the classic piece back. */
export function watchBlank(el: HTMLElement, restore: () => void): void {
  setTimeout(() => {
    if (el.hidden) return;
    const drawn = [...(el.shadowRoot ?? el).children].some(child => !child.matches('style, link'));
    if (!drawn) attempt(restore);
  }, BLANK_CHECK_MS);
}

function isNative(): boolean {
  return attempt(() => window.LmrNativeConfig?.isNative()) === true;
}

function setShown(el: HTMLElement, on: boolean): void {
  el.hidden = !on;
  if (on) el.removeAttribute('aria-hidden');
  else el.setAttribute('aria-hidden', 'true');
}

function attempt<T>(step: () => T): T | null {
  try {
    return step();
  } catch {
    return null;
  }
}

function warn(text: string): null {
  console.warn('[island]', text);
  return null;
}
