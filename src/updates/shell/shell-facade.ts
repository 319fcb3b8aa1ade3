/** How the app asks about its shell. A store build has no gate, and gets harmless answers. */
import { createGateState, type GateState } from './gate-state';
import type { ShellGate } from './shell-gate';

/**
 * `state` is left out because the facade offers it as `apkGate`, which exists even without a gate.
 */
type Operations = Omit<ShellGate, 'state'>;
type Call = (...args: unknown[]) => unknown;

export interface NativeApk extends Operations {
  apkApi: ShellGate | null;
  /** Read it when it is needed: attaching replaces it. */
  apkGate: GateState;
  attachApkGate(): GateState;
  apkCall(name: keyof Operations, args?: unknown[]): unknown;
}

declare global {
  interface Window {
    LmrNativeApk?: NativeApk;
  }
}

const no = () => false;
const noText = () => '';
const nothing = () => {};
const settled = async () => {};

/**
 * The facade takes the names it forwards from the keys of this table, so an operation has to stand
 * here to be callable there. The type makes the compiler ask for each one.
 */
const WITHOUT_GATE: Operations = {
  isExternalApkHref: no,
  openApkInSystemBrowser: settled,
  openExternalUrl: settled,
  getInstalledAppInfo: async () => ({ code: 0, name: '' }),
  getInstalledVersionCode: async () => 0,
  getAboutDualVersions: () => ({ betaName: '', betaOta: '', stableName: '', stableOta: '' }),
  formatInstalledShellLabel: noText,
  formatRemoteShellLabel: noText,
  isAutoApkDownload: no,
  setAutoApkDownload: nothing,
  offerOrAutoApk: nothing,
  downloadApkIfNewer: async () => false,
  fetchRemoteAppVersion: async () => null,
  rememberApkFileName: noText,
  toPublicApkUrl: noText,
  withApkCacheBust: noText,
  ftpApkHref: noText,
  apkFtpFromRemote: noText,
  ossApkQueryUrlAllowed: no,
  apkOssFromRemote: noText,
  pickInAppApkUrl: noText,
  applyRemoteApkUrls: nothing,
  resolveApkRequired: async () => false,
  hasOptionalUpdate: no,
  getUpdateState: () => ({
    required: false,
    optional: false,
    local: 0,
    latest: 0,
    minSupported: 0,
    remoteName: '',
  }),
  settleApkGateAccept: nothing,
  settlePlayerUiEnsureAccept: nothing,
  promptApkIfRequired: nothing,
  hideApkRequiredPrompt: nothing,
  showApkRequiredPrompt: nothing,
  installLatestApk: settled,
};

export function installShellFacade(): void {
  const names = Object.keys(WITHOUT_GATE) as (keyof Operations)[];
  // The gate is looked up at the moment of the call, so a function that someone took from the
  // facade before attaching reaches the real gate afterwards.
  const forward =
    (name: keyof Operations): Call =>
    (...args) =>
      ((facade.apkApi ?? WITHOUT_GATE)[name] as Call)(...args);
  const facade: NativeApk = {
    apkApi: null,
    apkGate: createGateState(),
    attachApkGate() {
      // Attaches at most once, since an existing gate is kept. If `LmrApkGate` is not there yet,
      // the result is null and the next call tries again.
      if (!window.LMR_STORE_BUILD) facade.apkApi ??= window.LmrApkGate?.attach() ?? null;
      // Without a gate the state made above stays, so callers get zero codes and never null.
      facade.apkGate = facade.apkApi?.state ?? facade.apkGate;
      return facade.apkGate;
    },
    // Differs from the forwarded methods: without a gate it gives undefined, not the harmless
    // answer.
    apkCall: (name, args = []) => (facade.apkApi?.[name] as Call | undefined)?.(...args),
    ...(Object.fromEntries(names.map(name => [name, forward(name)])) as unknown as Operations),
  };
  window.LmrNativeApk = facade;
}
