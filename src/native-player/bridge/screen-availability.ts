/** Whether this shell has a player screen of its own, and whether the present mode wants it. */
import { hasBridge, nativePlugin } from '../../kernel/native-bridge';
import { withinOrNull } from '../../kernel/request/within';
import { writeText } from '../../kernel/storage/storage';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf } from '../../kernel/work';
import { currentCore } from '../../player-shell/core/current-core';
import { isNativeEngineFlagOn } from '../../player-shell/core/engine-flag';
import { currentFullModeId, nativeModeSpec } from '../screen/screen-reads';

export interface ScreenAvailability {
  isNativePlayerUiFlagOn(): boolean;
  setNativePlayerUiFlag(on: boolean): void;
  /** From what the page knows already. */
  isNativePlayerUiAvailable(): boolean;
  /** Asks the plugin and the server too. A newer published shell makes it false. */
  ensureNativePlayerUiAvailable(): Promise<boolean>;
  /**
   * Leaves the mode out of account; canOpenNativePlayerUi adds it.
   */
  nativeOverlayCapable(): boolean;
  canOpenNativePlayerUi(): boolean;
}

declare global {
  interface Window {
    LmrNativePlayerMode?: ScreenAvailability;
  }
}

const PLAYER_UI_LS = 'lumora_native_player_ui_v1';
const PLAYER_UI_MIN_VERSION_CODE = 24;
const ANSWER_MS = 3000;

const shellGate = () => window.LmrNativeApk!;
const isNative = () => window.LmrNativeConfig!.isNative();
/** The screen shows and steers only the phone's engine, so it is no use while the page plays by itself. */
function isPlayedByPage(): boolean {
  const core = currentCore();
  const id = idOf(core?.track);
  // Without a track the id is empty and the test ends before core is read, which may be missing
  // then.
  return !isNativeEngineFlagOn() || (id !== '' && [core!._htmlTrackId, core!._htmlFallbackFor].includes(id));
}

/**
 * Wants the plugin's open method itself, where isNativePlayerUiAvailable is content with the
 * plugin or a high enough version code.
 */
const nativeOverlayCapable = () =>
  isNative() && nativePlugin('LumoraPlayerUi', 'open') !== null && !isPlayedByPage();

async function probeNativePlayerUi(): Promise<boolean> {
  const answer = await withinOrNull(ANSWER_MS, nativePlugin('LumoraPlayerUi')?.isAvailable?.());
  // Object makes an empty object of a null answer, so a plugin that is silent for three seconds
  // counts as a no instead of throwing here.
  const { ok, ui, value } = Object(answer) as Record<string, unknown>;
  // A bare true and { ok: 1 } both pass, but { ui: 1 } does not.
  return [answer, ok, ui, value].includes(true) || ok === 1;
}

/**
 * Gives a reason and, on the way, brings the shared apkGate up to date.
 */
async function judgeShell(): Promise<string> {
  const updater = shellGate();
  const gate = updater.apkGate;
  // All three are asked at once. If one rejects, the gate stays as it was and the caller turns the
  // failure into 'fail'.
  const [probed, code, remote] = await Promise.all([
    probeNativePlayerUi(),
    updater.getInstalledVersionCode(),
    updater.fetchRemoteAppVersion(),
  ]);
  // Without a remote answer the code learnt earlier still counts. Zero means unknown and so never
  // overwrites a known code below.
  const latest = wholeNumber(remote ? remote.version_code : gate.remoteCode);
  if (code > 0) gate.localCode = code;
  if (latest > 0) gate.remoteCode = latest;
  updater.applyRemoteApkUrls(remote, code, latest);
  // Version 24 passes even when the probe got no yes; 23 needs that yes.
  if (!probed && code < PLAYER_UI_MIN_VERSION_CODE) return 'no-plugin';
  // With 30 installed and 31 published the shell is stale. An unknown installed code of 0 is not
  // held against it.
  return code > 0 && latest > code ? 'stale-shell' : 'ok';
}

export function installScreenAvailability(): void {
  window.LmrNativePlayerMode = {
    isNativePlayerUiFlagOn: isNative,
    nativeOverlayCapable,
    canOpenNativePlayerUi: () => nativeOverlayCapable() && nativeModeSpec(currentFullModeId()).nativeUi,
    setNativePlayerUiFlag(on) {
      writeText(PLAYER_UI_LS, on ? '1' : '0');
      // Clearing checked goes with either change of the flag; only switching off also closes the
      // screen and hides the prompt.
      Object.assign(shellGate().apkGate, { checked: false, uiOn: on });
      if (on) return;
      void window.LmrNativePlayerBridge!.closeNativePlayerUi();
      shellGate().hideApkRequiredPrompt();
    },
    isNativePlayerUiAvailable() {
      if (!isNative() || !hasBridge()) return false;
      const installed = shellGate().apkGate.localCode;
      return nativePlugin('LumoraPlayerUi') !== null || installed >= PLAYER_UI_MIN_VERSION_CODE;
    },
    async ensureNativePlayerUiAvailable() {
      const reason = await judgeShell().catch(() => 'fail');
      // The reason is stored before settlePlayerUiEnsureAccept is told of it.
      Object.assign(shellGate().apkGate, { uiEnsureReason: reason });
      shellGate().settlePlayerUiEnsureAccept(reason);
      return reason === 'ok';
    },
  };
  window.LmrNativeConfig!.nativePartRegister('native.playerMode', window.LmrNativePlayerMode);
}
