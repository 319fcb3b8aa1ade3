/** One check for a new bundle: the shell first, then the engine, then the offer. */
import { installAppConfig } from '../../kernel/app-config';
import { isNativeApp } from '../../kernel/native-bridge';
import { createPartRegistry } from '../../kernel/part-registry';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { NO_NETWORK } from '../../kernel/request/request';
import { toast } from '../../kernel/toast';
import type { UpdateEngine } from '../engine/update-engine';
import { leaveBrokenCopy } from '../failed-start';
import type { ProgressEvent } from '../outcome';
import { persistOtaDebug } from '../records';
import { liveRevision } from '../revision';
import type { BuildInfo } from '../settings/version-line';
import { advance, type DownloadProgress } from './download-progress';
import { createPageRevision } from './page-revision';
import { createReload } from './reload';

export type UpdateChecks = ReturnType<typeof createUpdateChecks>;

export interface CheckOptions {
  from?: string;
  /** Also within a minute of the last check. */
  force?: boolean;
  reloadAfter?: boolean;
}

/** The version line has just seen the manifest that makes it ask for a check. */
const JUST_NOW_MS = 5000;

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
async function offerShell(from: string): Promise<boolean> {
  const shell = window.LmrNativeApk!;
  if (!(await shell.resolveApkRequired({ force: true })) && !shell.apkGate.optional) return false;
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
    minIntervalMs: 60_000,
    appActive: true,
    download: null as DownloadProgress | null,
  };
  const parts = createPartRegistry();
  const page = createPageRevision();
  const reload = createReload(page, refreshBuildInfoUi);
  let isFrameDue = false;
  let manifestSince = 0;
  let hasShownFailure = false;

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

  /** Answers the run's last event. */
  async function update(from: string): Promise<ProgressEvent | undefined> {
    let last: ProgressEvent | undefined;
    const onProgress = (event: ProgressEvent) => {
      last = event;
      updateOtaDownloadProgress(event);
    };
    try {
      if ((await offerShell(from)) && from !== 'settings-tap') return;
      const engine = await loadOtaEngine();
      reload.stageOtaHotReload(
        await engine.ensureUpdated({ hotUpdate: true, onProgress, manifestSince }),
        from,
      );
      return last;
    } catch (error) {
      const message = messageOf(error) || '热更失败';
      console.warn(`[lumora] OTA hot update failed: ${message}`);
      persistOtaDebug({ ok: false, phase: 'check-failed', error: message });
      return { phase: 'error', message };
    }
  }

  /** Who didn't ask hears of a failure once, not every two minutes. */
  function tellFailure({ phase, message }: ProgressEvent, isAsked: boolean): void {
    if (phase === 'skip-network' && isAsked) toast(NO_NETWORK);
    if (phase !== 'error' || (hasShownFailure && !isAsked)) return;
    hasShownFailure = true;
    reload.showOtaErrorBanner(message);
  }

  async function checkOtaHotUpdate({ from = 'check', force, reloadAfter }: CheckOptions = {}): Promise<void> {
    const now = Date.now();
    if (!isNativeApp() || otaHotState.checking || navigator.onLine === false) return;
    if (!force && now - otaHotState.lastCheckAt < otaHotState.minIntervalMs) return;
    Object.assign(otaHotState, { checking: true, lastCheckAt: now, download: null });
    manifestSince = from === 'auto-behind' ? now - JUST_NOW_MS : now;
    const gate = window.LmrNativeApk!.apkGate;
    probe('ota.check.start', {
      reason: 'start',
      key: from,
      from,
      rev: String(liveRevision()),
      channel: gate.releaseChannel,
    });

    const last = await update(from);
    otaHotState.checking = false;
    if (last) tellFailure(last, from.endsWith('-tap'));
    page.rememberPageBootRevision();
    refreshBuildInfoUi();
    manifestSince = 0;

    const isTap = from === 'settings-tap';
    if (!reloadAfter || (gate.required && !isTap)) return;
    if (page.hasPendingOtaReload()) return reload.reloadAppliedOta({ from });
    if (!isTap) return;
    window.LmrProfileCenter?.paintUpdateDots();
    if (!last || last.phase === 'done') window.LmrProfileCenter?.showLatestBubble();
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
