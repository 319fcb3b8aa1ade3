/** The one way to the phone's own player screen. Until that is attached, every call has a fixed answer. */
import { loadScript } from '../../kernel/load-script';
import { nativePlugin } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { withinOrNull } from '../../kernel/request/within';
import { wholeNumber } from '../../kernel/text/whole-number';
import { whenIdle } from '../../kernel/when-idle';
import { markSourcesReady } from '../lyrics/lyric-sources';
import type { NativePlayerApi } from '../screen/attach';
import { fullPlayerApi, offers, PATIENCE_MS, tell } from '../screen/screen-reads';
import { nativePlayerScriptDiag } from './script-diagnosis';

export interface PlayerBridge extends NativePlayerApi {
  /** Attaches the screen, unless the shell is too old for this bundle. */
  bindAfterShell(): void;
  nativePlayerScriptDiag: typeof nativePlayerScriptDiag;
}

declare global {
  interface Window {
    LmrNativePlayerBridge?: PlayerBridge;
  }
}

const MANIFEST = 'api/native-ota-manifest.php';
const CONTRACT_MS = 3000;
const IDLE_LIMIT_MS = 500;
/** These try to attach first. */
const ATTACHING: (keyof NativePlayerApi)[] = [
  'prepareNativePlayerOpen',
  'closeNativePlayerUi',
  'enterNativeSurface',
  'stopAmbient',
  'leaveNativeSurface',
  'concealWebPlayerPage',
];

const no = () => false;
const nothing = () => {};
const done = async () => {};
const refused = async () => false;
const isWorthLoading = () => offers('open') || nativePlugin('LumoraGlBg', 'setActive') !== null;
const closeAtOnce = async () => void (await tell('close', { sheet: false }));

async function reportNoApi(id = ''): Promise<boolean> {
  const hasNp = flag(window.LumoraNativePlayer);
  const facts = { id, ready: document.readyState, hasNp, hasAttach: hasNp, hasApi: 0 };
  probe('native-ui.handoff', { reason: 'no-api', key: 'no-api', ...facts, ...nativePlayerScriptDiag() });
  return false;
}

/** A contract that can't be read in time counts as met. */
async function isShellNewEnough(): Promise<boolean> {
  const asking = Promise.all([
    window.LmrNativeApk!.getInstalledVersionCode(),
    window.LmrNativeBootstrap!.fetchJson<{ min_shell_code?: unknown }>(MANIFEST),
  ]);
  const [local = 0, manifest] = (await withinOrNull(CONTRACT_MS, asking)) ?? [];
  const min = wholeNumber(manifest?.min_shell_code);
  if (!(local > 0 && local < min)) return true;
  window.LmrNativeApk!.offerOrAutoApk();
  probe('shell-contract.refuse', { reason: 'below-min', key: String(local), local, min });
  return false;
}

export function installPlayerBridge(): void {
  let api: NativePlayerApi | undefined;
  let shellContractRefused = false;
  /** The keys' states are told once, often before the contract is through. */
  const earlyActions = {};

  function bindNativePlayer(): void {
    if (api || shellContractRefused) return;
    try {
      api = window.LumoraNativePlayer?.attach();
      api?.setNativeActionChrome(earlyActions);
    } catch (error) {
      probe('native-ui.handoff', { reason: 'attach-throw', err: messageOf(error), key: 'attach-throw' });
    }
  }

  /** The first screen needs none of it, so it comes when the start is through. A failed script is asked for again. */
  async function loadAndBind(): Promise<void> {
    if (shellContractRefused) return;
    if (!window.LumoraNativePlayer && isWorthLoading()) {
      const script = `${window.LMR_CONTENT_CONFIG!.contentScriptBase}native-player-screen.js`;
      await loadScript(script).catch(() => {});
    }
    bindNativePlayer();
  }

  async function enterOnceLoaded(modeId?: string): Promise<boolean> {
    await withinOrNull(PATIENCE_MS, loadAndBind());
    if (!api) return reportNoApi(modeId);
    // The user may have left the player meanwhile.
    return Boolean(fullPlayerApi()?.isOpen()) && api.enterNativeSurface(modeId);
  }

  const unattached: NativePlayerApi = {
    prepareNativePlayerOpen: () =>
      !shellContractRefused && window.LmrNativePlayerMode!.canOpenNativePlayerUi(),
    setNativeGlBg: refused,
    punchNativeGlPaint: nothing,
    canUseNativeGlBg: no,
    settleWebFullPlayerAccept: () => window.LmrWebPlayerCheck?.settle(),
    openNativePlayerUi: refused,
    // The web player, too, waits to hear that a work's text is whole.
    updateNativePlayerUi: async track => track && markSourcesReady(track, track._lmrLyricsLoaded === true),
    finishNativeLyricsFetch: (track, _phase, _id, fetchOk) => markSourcesReady(track, fetchOk),
    closeNativePlayerUi: closeAtOnce,
    endNativePlayerSheetChrome: nothing,
    syncNativePlayerUiForMode: refused,
    enterNativeSurface: enterOnceLoaded,
    leaveNativeSurface: closeAtOnce,
    stopAmbient: done,
    // Without a screen over it the page is the only player there is.
    concealWebPlayerPage: nothing,
    revealWebPlayerAfterNative: nothing,
    bindNativePlayerUiClosed: nothing,
    reportModeSurface: done,
    syncNativeCloudChrome: nothing,
    isNativePlayerUiOpen: no,
    isNativeOverlayReady: no,
    isNativeModeHandoff: no,
    setNativePlayerUiSuspended: nothing,
    setNativeActionChrome: partial => void Object.assign(earlyActions, partial),
    openNativeWebSheet: open => open(),
    releaseNativePlayerSheet: nothing,
    scheduleReleaseNativePlayerSheet: nothing,
  };

  const forwards = (Object.keys(unattached) as (keyof NativePlayerApi)[]).map(name => [
    name,
    (...args: unknown[]) => {
      if (ATTACHING.includes(name)) bindNativePlayer();
      return Reflect.apply((api ?? unattached)[name], undefined, args);
    },
  ]);

  window.LmrNativePlayerBridge = {
    ...(Object.fromEntries(forwards) as NativePlayerApi),
    nativePlayerScriptDiag,
    bindAfterShell() {
      if (!window.LmrNativeConfig!.isNative()) return;
      shellContractRefused = true;
      void isShellNewEnough().then(async isMet => {
        shellContractRefused = !isMet;
        await whenIdle(IDLE_LIMIT_MS, IDLE_LIMIT_MS);
        await loadAndBind();
      });
    },
  };
}
