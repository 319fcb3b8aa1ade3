/** One check for a new bundle: the shell first, then the engine, then the offer. */
import { installAppConfig } from '../../kernel/app-config';
import { isNativeApp } from '../../kernel/native-bridge';
import { onAccountChange } from '../../kernel/page-events';
import { createPartRegistry } from '../../kernel/part-registry';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import type { UpdateEngine } from '../engine/update-engine';
import { leaveBrokenCopy } from '../failed-start';
import { forgetManifest } from '../manifest';
import { type CheckOutcome, outcomeOf, type ProgressEvent, RESTING } from '../outcome';
import { forgetOffers, persistOtaDebug } from '../records';
import { diskRevision } from '../revision';
import type { BuildInfo } from '../settings/version-line';
import { advance, type DownloadProgress } from './download-progress';
import { createPageRevision } from './page-revision';
import type { createReload } from './reload';

export type UpdateChecks = ReturnType<typeof createUpdateChecks>;

export interface CheckOptions {
  from?: string;
  /** Also soon after the last check, and after one that failed. */
  force?: boolean;
  /** The caller has just asked for the newest shell. */
  hasAskedShell?: boolean;
  /** Reloads by itself who still has the settings before them; others get the offer. */
  reloadAfter?: boolean;
  /** When the caller began to ask what the account is offered. That answer is not fetched again. */
  manifestSince?: number;
}

const PAUSE_MS = 60_000;
const LONGEST_PAUSE_MS = 60 * 60_000;

const nothing = () => {};

/** A browser has no copies of the app to choose from. */
const WITHOUT_RELOAD: ReturnType<typeof createReload> = {
  stageOtaHotReload: nothing,
  applyOtaDiskStay: nothing,
  reloadAppliedOta: nothing,
  showOtaErrorBanner: nothing,
  hideOtaRefreshBanner: nothing,
};

function ensureAppConfigForOta(): void {
  if (window.LMR_APP_CONFIG?.otaManifestUrl) return;
  installAppConfig();
  window.LumoraCrashLog?.register('native.appConfig', window.LMR_APP_CONFIG);
}

async function loadOtaEngine(): Promise<UpdateEngine> {
  ensureAppConfigForOta();
  if (!window.LumoraNativeOta)
    await window.LmrNativeScriptLoader!.loadScriptFromCandidates('lumoraNativeOta.js');
  if (window.LumoraNativeOta) return window.LumoraNativeOta;
  // A copy without an engine could never be replaced.
  leaveBrokenCopy();
  throw new Error('The update engine did not start');
}

/** Offers a newer shell if there is one. */
async function offerShell(from: string, force: boolean): Promise<boolean> {
  const shell = window.LmrNativeApk!;
  if (!(await shell.resolveApkRequired({ force })) && !shell.apkGate.optional) return false;
  shell.offerOrAutoApk();
  const settings = flag(from === 'settings-tap');
  const reason = settings ? 'apk-and-ota' : 'skip-ota';
  const { localCode: local, remoteCode: latest } = shell.apkGate;
  probe('apk-gate.ota', { reason, key: reason, local, latest, need: 1, settings });
  return true;
}

export function createUpdateChecks() {
  const otaHotState = {
    checking: false,
    lastCheckAt: 0,
    minIntervalMs: PAUSE_MS,
    appActive: true,
    download: null as DownloadProgress | null,
  };
  const parts = createPartRegistry();
  const page = createPageRevision();
  const reload = window.LmrInShell?.createReload(page, refreshBuildInfoUi) ?? WITHOUT_RELOAD;
  let isFrameDue = false;
  let manifestSince = 0;
  let hasShownFailure = false;
  /** The user waits for the outcome of the check that runs. */
  let isAsked = false;
  let running: Promise<CheckOutcome> = Promise.resolve('none');

  onAccountChange(forgetManifest);

  const buildInfo = () => parts.part<BuildInfo>('ota.buildInfo');

  function refreshBuildInfoUi(): void {
    void buildInfo()?.refresh({ manifestSince });
    window.LmrNativeApk!.promptApkIfRequired();
  }

  /** An archive has no steps to count. */
  const getOtaDownloadProgress = () => (otaHotState.download?.phase === 'zip' ? null : otaHotState.download);

  function refreshOtaDownloadUi(): void {
    if (isFrameDue) return;
    isFrameDue = true;
    requestAnimationFrame(() => {
      isFrameDue = false;
      buildInfo()?.renderOtaDownload(getOtaDownloadProgress());
    });
  }

  function updateOtaDownloadProgress(event: ProgressEvent): void {
    otaHotState.download = advance(otaHotState.download, event);
    if (event.phase !== 'done') refreshOtaDownloadUi();
  }

  /** A weak network may cut every download short, so what fails is left alone a little longer each time. */
  function pauseAfter(outcome: CheckOutcome): number {
    if (outcome !== 'offline' && outcome !== 'failed') return PAUSE_MS;
    return Math.min(LONGEST_PAUSE_MS, 2 * otaHotState.minIntervalMs);
  }

  /** Who didn't ask hears of a failure once. */
  function fail(message: string): CheckOutcome {
    if (isAsked || !hasShownFailure) reload.showOtaErrorBanner(message);
    hasShownFailure = true;
    return 'failed';
  }

  async function update({
    from = 'check',
    force,
    hasAskedShell,
    reloadAfter,
  }: CheckOptions): Promise<CheckOutcome> {
    try {
      if ((await offerShell(from, !hasAskedShell)) && from !== 'settings-tap') return 'shell';
      const engine = await loadOtaEngine();
      const onProgress = updateOtaDownloadProgress;
      const run = () =>
        engine.ensureUpdated({ hotUpdate: true, onProgress, manifestSince, force: force || isAsked });
      let end = await run();
      // The user may have asked while it ran.
      if (end.phase === RESTING && isAsked) end = await run();
      reload.stageOtaHotReload(end, from, reloadAfter);
      const outcome = outcomeOf(end);
      return outcome === 'failed' ? fail(end.error ?? '') : outcome;
    } catch (error) {
      const message = messageOf(error) || '热更失败';
      console.warn(`[lumora] OTA hot update failed: ${message}`);
      persistOtaDebug({ ok: false, phase: 'check-failed', error: message });
      return fail(message);
    }
  }

  async function check(options: CheckOptions): Promise<CheckOutcome> {
    const now = Date.now();
    const { from = 'check' } = options;
    manifestSince = options.manifestSince ?? now;
    Object.assign(otaHotState, { checking: true, lastCheckAt: now, download: null });
    probe('ota.check.start', {
      reason: 'start',
      key: from,
      from,
      rev: String(diskRevision()),
      channel: window.LmrNativeApk!.apkGate.releaseChannel,
    });

    const outcome = await update(options);
    otaHotState.checking = false;
    isAsked = false;
    otaHotState.minIntervalMs = pauseAfter(outcome);
    page.rememberPageBootRevision();
    refreshBuildInfoUi();
    manifestSince = 0;
    return page.hasPendingOtaReload() ? 'waiting' : outcome;
  }

  /** Who asks during a check gets its outcome. */
  async function checkOtaHotUpdate(options: CheckOptions = {}): Promise<CheckOutcome> {
    if (!isNativeApp()) return 'none';
    const isTap = options.from?.endsWith('-tap') === true;
    if (isTap) forgetOffers();
    if (!otaHotState.checking) {
      if (navigator.onLine === false) return 'offline';
      const isEarly = Date.now() - otaHotState.lastCheckAt < otaHotState.minIntervalMs;
      if (isEarly && !options.force) return 'none';
      running = check(options);
    }
    isAsked ||= isTap;
    return running;
  }

  return {
    ...page,
    ...reload,
    otaHotState,
    otaPartRegister: parts.register,
    ensureAppConfigForOta,
    loadOtaEngine,
    checkOtaHotUpdate,
    kickOtaEscape(from: string): void {
      if (['', 'poll', 'resume', 'settings-tap'].includes(from)) return;
      void checkOtaHotUpdate({ from, force: true, reloadAfter: true });
    },
    isOtaHotChecking: () => otaHotState.checking,
    getOtaDownloadProgress,
    updateOtaDownloadProgress,
    refreshOtaDownloadUi,
    refreshBuildInfoUi,
  };
}
