/** The one way to the phone's own player screen. Until that is attached, every call has a fixed answer. */
import { messageOf } from '../../kernel/message-of';
import { flag, probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/whole-number';
import { withinOrNull } from '../../kernel/within';
import type { NativePlayerApi } from '../screen/attach';
import { tell } from '../screen/screen-reads';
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

  const unattached: NativePlayerApi = {
    prepareNativePlayerOpen: no,
    setNativeGlBg: refused,
    punchNativeGlPaint: nothing,
    canUseNativeGlBg: no,
    settleWebFullPlayerAccept: nothing,
    openNativePlayerUi: refused,
    updateNativePlayerUi: done,
    closeNativePlayerUi: closeAtOnce,
    endNativePlayerSheetChrome: nothing,
    syncNativePlayerUiForMode: refused,
    enterNativeSurface: reportNoApi,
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
    openNativeWebSheet: nothing,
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
      if (!window.LmrNativeConfig!.isNative()) return bindNativePlayer();
      shellContractRefused = true;
      void isShellNewEnough().then(isMet => {
        shellContractRefused = !isMet;
        bindNativePlayer();
      });
    },
  };
}
