/** Runs the moving background of one look in the player's host. The mode controller and random listening call it. */
import type { DivineModePlugin, DivinePluginContext } from '../../divine-mode/plugin';
import type { PluginId } from '../../divine-mode/plugin-table';
import { publishMounting } from '../../divine-mode/stage';
import { NO_COLOUR } from '../../kernel/colour';
import { pause } from '../../kernel/pause';
import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { ensureReady } from './divine-stack-loader';
import { wrapActiveLine } from './immersive-lyrics';
import { backgroundOf } from './mode-spec';

export interface SwitchContext {
  host?: HTMLElement | null;
  /**
   * A condition of the caller, asked on top of the rule that the newest call wins. Left out, it
   * counts as true.
   */
  stillWanted?(): boolean;
}

export interface BackgroundRunner {
  /** False when the background didn't come on, or is no longer wanted. Never rejects. */
  switchBackground(modeId: string, context?: SwitchContext): Promise<boolean>;
  /**
   * A switch that is still under way then answers false.
   */
  leaveBackgrounds(): Promise<void>;
  start: BackgroundRunner['switchBackground'];
  stop: BackgroundRunner['leaveBackgrounds'];
  /** The id of a background whose loop still sounds, or "". */
  getLeftoverBgAudio(): string;
  getActive(): DivineModePlugin | null;
  getMode(): string;
}

declare global {
  interface Window {
    LmrZanferPluginRunner?: BackgroundRunner;
    __lmrActiveBgPlugin?: DivineModePlugin | null;
    /** Where the layers of the moving backgrounds go. */
    __divineMountParent?: HTMLElement | null;
  }
}

const CLOUD_EXTRA_ID: PluginId = 'floating-light-points';
/**
 * The words match anywhere in an id, so "floating-light" also finds "floating-light-points". They
 * apply to direct children of the body only, which spares layers inside a host.
 */
const BODY_LITTER = [
  ...['mask', 'dialog', 'btn'].map(part => `#divine-plugin-selector-${part}:not(#panel-player *)`),
  ...['starfield', 'fireplace', 'pond-background', 'floating-light', 'waveform'].map(
    word => `body > [id*="${word}"]`,
  ),
].join();
const TAG = '[LmrZanferPluginRunner]';
const WANTED_POLL_MS = 50;

/**
 * Looked up at each use, because the manager is undefined until its script has run.
 */
const plugins = () => window.DivineModeManagerEarly?.PluginManager;

/** Also those that are still starting: each plugin ends its start before it stops. */
async function stopBackgrounds(): Promise<void> {
  const known = plugins();
  await Promise.all(known?.getPluginsByType('background').map(id => known.deactivate(id)) ?? []);
}

/**
 * The first usable host wins: the caller's, the one mounted now, then the page's own. The body is
 * passed over even when the caller names it.
 */
function resolveHost(preferred?: HTMLElement | null): HTMLElement | null {
  const hosts = [preferred, window.__divineMountParent, document.getElementById('full-immersive-host')];
  return hosts.find(host => host && host !== document.body) ?? null;
}

/**
 * Keeps the global and the door's entry the same; null unmounts. The door must exist by then.
 */
export function mountIn(host: HTMLElement | null): void {
  window.__divineMountParent = host;
  window.LmrPlayerWebDoor!.register('web.mountParent', host);
}

function bindHost(host: HTMLElement): void {
  host.hidden = false;
  host.classList.remove('is-parked');
  host.style.pointerEvents = 'none';
  mountIn(host);
  publishMounting(resolveHost, true);
}

/** What a theme of the store has painted. */
const clearPicture = (host: HTMLElement | null) => host?.style.removeProperty('background-image');

function stripBodyLitter(): void {
  for (const stray of document.querySelectorAll(BODY_LITTER)) stray.remove();
}

/**
 * An unset custom property reads as an empty string, so each || falls through to the next source.
 */
function pluginContext(): DivinePluginContext {
  const painted = (element: Element) => getComputedStyle(element).getPropertyValue('--dominant-color').trim();
  const dominantColor =
    window.LmrCoverColorExtractor?.lastNaturalHex ||
    painted(document.body) ||
    painted(document.documentElement) ||
    NO_COLOUR;
  return { dominantColor, previousMode: 'divine', isFromColorMode: false };
}

function nativeGlCloudOn(): boolean {
  const app = window.LumoraNativeApp;
  if (!app?.isNative()) return false;
  return (
    document.documentElement.classList.contains('lmr-native-gl-bg') || Boolean(app.isNativePlayerUiOpen())
  );
}

/**
 * Compares with false strictly: a plugin without audio gives undefined and must not count as
 * sounding.
 */
const getLeftoverBgAudio = () =>
  [...(plugins()?.plugins.keys() ?? [])].find(
    id => plugins()!.getPlugin(id)?.backgroundAudio?.paused === false,
  ) ?? '';

/** A slow script must not hold up the look that was chosen after it. */
async function readyWhile(isWanted: () => boolean): Promise<boolean> {
  const loading = ensureReady();
  let ready: unknown;
  // pause yields undefined, so each 50 ms without an answer leads to another look at isWanted.
  // Giving up ends the waiting, not the loading.
  do ready = await Promise.race([loading, pause(WANTED_POLL_MS)]);
  while (ready === undefined && isWanted());
  return ready === true;
}

function refuse(text: string, ...facts: unknown[]): false {
  console.error(`${TAG} ${text}`, ...facts);
  return false;
}

export function createBackgroundRunner(): BackgroundRunner {
  let activeMode = '';
  /** Its two callers don't wait for each other. The newest call stops what an earlier one has started. */
  const calls = createLatest();

  function noteActive(modeId: string, plugin: DivineModePlugin | null): void {
    // The mode and the global plugin change together, so that readers of either see the same
    // state.
    activeMode = modeId;
    window.__lmrActiveBgPlugin = plugin;
  }

  /** Answers whether something of the mode is there now. */
  async function put(modeId: string, host: HTMLElement, isNewest: () => boolean): Promise<boolean> {
    const pluginId = backgroundOf(modeId);
    // Cleared before the first await: getMode answers "" during the change, and still does if it
    // fails.
    noteActive('', null);
    await stopBackgrounds();
    // Stopping can take a while, and a newer call may have begun meanwhile; going on would start a
    // background beside its own.
    if (!isNewest()) return false;
    // A mode without a plugin is a theme of the store. It gets isNewest along, so that a picture
    // arriving late can be dropped.
    if (!pluginId) return window.LmrThemeEngine!.paintWebGif(host, modeId, isNewest);
    clearPicture(host);
    if (modeId === 'cloud') {
      const reason = nativeGlCloudOn() ? 'native-gl' : 'web-plugin';
      probe('cloud.webgl', { reason, key: reason });
      if (reason === 'native-gl') {
        const plugin = getLeftoverBgAudio();
        if (plugin) probe('native-mode.audio', { reason: 'bg-leftover', plugin, mode: modeId, key: plugin });
        // The cloud counts as on though no web plugin was started; finish then finds none active
        // and notes null.
        return true;
      }
    }
    const known = plugins()!;
    if (!known.plugins.has(pluginId)) return refuse('无法注册背景插件', pluginId);
    const context = pluginContext();
    if (!(await known.activate(pluginId, context))) return refuse('无法激活背景插件', pluginId);
    // Asked again because the first activation was awaited. The answer for the extra is ignored:
    // the cloud stands without it.
    if (modeId === 'cloud' && isNewest()) await known.activate(CLOUD_EXTRA_ID, context);
    return true;
  }

  function finish(modeId: string): void {
    const plugin = plugins()?.activePlugins.get(backgroundOf(modeId)) ?? null;
    noteActive(modeId, plugin);
    stripBodyLitter();
    if (modeId !== 'random') window.LmrImmersiveChrome?.start(modeId, plugin);
    wrapActiveLine(document.getElementById('full-lyrics-body'));
  }

  async function switchBackground(modeId: string, context: SwitchContext = {}): Promise<boolean> {
    const host = resolveHost(context.host);
    if (!host) return refuse('没有沉浸宿主');
    bindHost(host);
    const isPlugin = backgroundOf(modeId) !== '';
    // Returns before begin(), so an unknown id doesn't call off a switch that is under way.
    if (!isPlugin && !window.LmrThemeEngine?.isStoreId(modeId)) return false;
    const isNewest = calls.begin();
    const isWanted = () => isNewest() && (context.stillWanted?.() ?? true);
    try {
      if (isPlugin && !(await readyWhile(isWanted))) {
        // The next line asks for the script again, and the background comes with it.
        const again = () => isWanted() && switchBackground(modeId, context);
        // The caller has its false by now; this later try is on its own. A newer switch or leave
        // makes isWanted false and so cancels it.
        document.addEventListener('divineModeModulesLoaded', again, { once: true });
        return false;
      }
      // The last check is needed because put awaits: finish would otherwise note a mode that a
      // newer call has already replaced.
      if (!isWanted() || !(await put(modeId, host, isNewest)) || !isNewest()) return false;
      finish(modeId);
      return true;
    } catch (error) {
      // A failure while loading, starting or finishing ends here and becomes false, which keeps
      // the promise from rejecting.
      probe('mode-sheet.plugin', { reason: 'switch-fail', want: modeId, key: modeId });
      return refuse('switchBackground 失败', modeId, error);
    }
  }

  async function leaveBackgrounds(): Promise<void> {
    // Begun before anything is stopped, so that a pending switch finds itself outdated at its next
    // check.
    const isNewest = calls.begin();
    noteActive('', null);
    window.LmrImmersiveChrome?.stop();
    // Not waited for, and a rejection is swallowed: the web side is cleared whatever the shell
    // answers.
    window.LumoraNativeApp?.setNativeGlBg(false, 'off')?.catch(() => {});
    await stopBackgrounds();
    stripBodyLitter();
    // A newer switch has bound its host already; going on would wipe its picture and unmount it.
    if (!isNewest()) return;
    clearPicture(resolveHost());
    mountIn(null);
  }

  return {
    switchBackground,
    leaveBackgrounds,
    start: switchBackground,
    stop: leaveBackgrounds,
    getLeftoverBgAudio,
    getActive: () => plugins()?.getPlugin(backgroundOf(activeMode)) ?? null,
    getMode: () => activeMode,
  };
}

/**
 * Puts one and the same runner on the window and in the door, so both share its mode and its order
 * of calls. The door must be there first.
 */
export function installBackgroundRunner(): void {
  window.LmrZanferPluginRunner = createBackgroundRunner();
  window.LmrPlayerWebDoor!.register('web.runner', window.LmrZanferPluginRunner);
}
