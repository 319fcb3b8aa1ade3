/** Compares the installed shell with the server's version list. */
import { isNativeApp } from '../../kernel/native-bridge';
import { pause } from '../../kernel/pause';
import { flag, probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import { askInstalledShell, type InstalledShell, shellQuery } from '../installed-shell';
import { shellLabel } from '../revision';
import { timedJson } from '../timed-fetch';
import { createGateState, type GateState } from './gate-state';
import {
  apkFtpFromRemote,
  apkOssFromRemote,
  ftpApkHref,
  hostOf,
  isExternalApkHref,
  isStorageUrl,
  ossApkQueryUrlAllowed,
  type RemoteVersion,
  toPublicApkUrl,
  trimmed,
  withApkCacheBust,
} from './package-links';
import { createShellPackage, openApkInSystemBrowser } from './shell-package';
import { createShellPrompts } from './shell-prompts';

export type ShellGate = ReturnType<typeof attach>;

declare global {
  interface Window {
    LmrApkGate?: { attach(): ShellGate };
  }
}

/** For the whole question: the bundle's update waits for the answer. */
const ANSWER_MS = 10_000;
const RETRY_MS = 800;

function reportCheck(state: GateState): void {
  if (!isNativeApp()) return;
  const { localCode: local, remoteCode: latest, releaseChannel: channel, required, apkUrl } = state;
  // An unknown build on either side comes before `required`. So local 0 gives `no-version`, and
  // local 370 with a minimum of 380 and a latest of 400 gives `force-ui`.
  const reason = local <= 0 || latest <= 0 ? 'no-version' : required ? 'force-ui' : 'ok-ui';
  const oss = flag(isStorageUrl(apkUrl));
  const via = oss ? 'ok' : 'ftp';
  const host = hostOf(apkUrl);
  const facts = { uiOn: flag(state.uiOn), need: flag(required), oss, apkHost: host };
  probe('apk-gate.resolve', { reason, key: reason, local, latest, channel, ...facts });
  probe('release.channel.apk', { reason: channel || 'none', key: channel || 'none', channel, latest, local });
  probe('apk.oss', { reason: via, key: String(latest), host, local, blocked: flag(!oss) });
  probe('apk.dual', { reason: via, key: String(local), local, latest, oss });
}

/**
 * Every call makes a new state, which the check, the package code and the prompts then share by
 * reference. They change its fields in place, so the object itself must not be replaced.
 */
function attach() {
  const state = createGateState();

  // A missing answer, or one with an empty name or code 0, does not wipe what the state knew
  // before.
  async function getInstalledAppInfo(): Promise<InstalledShell> {
    const found = await askInstalledShell();
    state.localCode = found?.code || state.localCode;
    state.localName = found?.name || state.localName;
    return found ?? { code: state.localCode, name: state.localName };
  }

  async function fetchRemoteAppVersion(): Promise<RemoteVersion | null> {
    // One deadline for asking the shell and for both requests. If the shell takes 1 second and the
    // first request fails after 2, the pause of 0.8 leaves 6.2 seconds for the second.
    const until = Date.now() + ANSWER_MS;
    // Has to finish first, because the address below is built from `state.localCode`.
    await getInstalledAppInfo();
    const url = `${window.LmrNativeConfig!.apiBase()}/version_lumora.php${shellQuery(state.localCode)}`;
    const ask = async () => {
      const headers = window.LmrNativeSession?.nativeRequestHeaders();
      const answer = await timedJson(url, until - Date.now(), 'version list', headers);
      // `Object` turns a null answer into an empty object, so it fails the test below and not the
      // destructuring.
      const { success, version_code } = Object(answer) as RemoteVersion;
      // An answer that says no success or names no positive version counts as a failure, and is
      // retried like a broken connection.
      if (success !== true || wholeNumber(version_code) <= 0) throw new Error('No version list');
      return answer as RemoteVersion;
    };
    // There is one retry at most, and only if the pause still fits before the deadline. A second
    // failure gives null, so callers test for null and need not catch a failed request.
    return ask()
      .catch(() => (Date.now() + RETRY_MS < until ? pause(RETRY_MS).then(ask) : null))
      .catch(() => null);
  }

  async function check(): Promise<boolean> {
    const remote = await fetchRemoteAppVersion();
    // A check without an answer counts as done too, so callers without `force` do not ask again.
    // They can tell the cases apart by `unanswered`.
    Object.assign(state, { checked: true, unanswered: !remote } satisfies Partial<GateState>);
    if (!remote) return state.required;
    const local = state.localCode;
    const latest = wholeNumber(remote.version_code);
    const minimum = wholeNumber(remote.min_supported_code);
    // An installed code of 0 means unknown, and then an update is neither required nor optional.
    // With a minimum of 380 and a latest of 400, local 370 is required, 390 is optional and 400 is
    // neither.
    const required = local > 0 && local < minimum;
    Object.assign(state, {
      required,
      optional: local > 0 && latest > local && !required,
      remoteCode: latest,
      minSupportedCode: minimum,
      remoteName: trimmed(remote.version_name),
      releaseChannel: trimmed(remote.release_channel),
      betaName: trimmed(remote.beta_version_name),
      betaOta: trimmed(remote.beta_ota_revision),
      stableName: trimmed(remote.stable_version_name),
      stableOta: trimmed(remote.stable_ota_revision),
      uiOn: window.LmrNativePlayerMode?.isNativePlayerUiFlagOn() === true,
    } satisfies Partial<GateState>);
    // Sets the file name and both addresses in the state. The installed code matters here, because
    // it decides whether the object storage may be used.
    packages.applyRemoteApkUrls(remote, local, latest);
    return required;
  }

  /** Whether a new shell is required. All who ask during a check share it. */
  function resolveApkRequired({ force = false } = {}): Promise<boolean> {
    // `force` does not start a second check beside a running one: it clears the flag, and the
    // caller then gets the promise that is already waiting.
    if (force) state.checked = false;
    if (state.checked) return Promise.resolve(state.required);
    // If the check throws, the verdict held before is the answer.
    state.waiting ??= check()
      .catch(() => state.required)
      .finally(() => {
        // Cleared once the check has settled, so that the next forced call starts a new one.
        state.waiting = null;
        reportCheck(state);
      });
    return state.waiting;
  }

  const packages = createShellPackage(state, {
    fetchRemoteAppVersion,
    resolveApkRequired,
    // Wrapped in a function because `prompts` is created only below, and itself needs
    // `installLatestApk` from `packages`. The name is read when the prompt is called, and by then
    // it is set.
    showApkRequiredPrompt: (options): void => prompts.showApkRequiredPrompt(options),
  });
  const prompts = createShellPrompts(state, {
    resolveApkRequired,
    installLatestApk: packages.installLatestApk,
  });

  return {
    state,
    ...packages,
    ...prompts,
    isExternalApkHref,
    openApkInSystemBrowser,
    toPublicApkUrl,
    withApkCacheBust,
    ftpApkHref,
    apkFtpFromRemote,
    ossApkQueryUrlAllowed,
    apkOssFromRemote,
    getInstalledAppInfo,
    // Asks the shell each time and does not just read the state.
    getInstalledVersionCode: async () => (await getInstalledAppInfo()).code,
    fetchRemoteAppVersion,
    resolveApkRequired,
    hasOptionalUpdate: () => state.optional,
    // Without a name in `info`, the last name that the shell gave is used.
    formatInstalledShellLabel: (info?: { name?: string }) => shellLabel(info?.name || state.localName),
    formatRemoteShellLabel: () => shellLabel(state.remoteName),
    getAboutDualVersions() {
      const { betaName, betaOta, stableName, stableOta } = state;
      return { betaName, betaOta, stableName, stableOta };
    },
    // A snapshot under shorter names: later checks do not change an object already returned.
    getUpdateState() {
      const { required, optional, localCode, remoteCode, minSupportedCode, remoteName } = state;
      return {
        required,
        optional,
        local: localCode,
        latest: remoteCode,
        minSupported: minSupportedCode,
        remoteName,
      };
    },
    settleApkGateAccept: () => reportCheck(state),
    // A missing or empty outcome is reported as `fail`.
    settlePlayerUiEnsureAccept(outcome?: string): void {
      const reason = outcome || 'fail';
      if (!isNativeApp()) return;
      probe('apk-gate.player-ui', { reason, key: reason, local: state.localCode, latest: state.remoteCode });
    },
  };
}

export function installShellGate(): void {
  window.LmrApkGate = { attach };
}
