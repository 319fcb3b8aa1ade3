/** The version line of the settings. Finding out what it should say also tells the page whether it is behind. */
import { isNativeApp } from '../../kernel/native-bridge';
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { flag, probe } from '../../kernel/probe';
import { sentenceOf } from '../../kernel/request/message-of';
import { createSharedRuns } from '../../kernel/request/shared-runs';
import { readText, removeStored } from '../../kernel/storage/storage';
import { ENTRY_META_KEY, SESSION_KEY } from '../../kernel/storage/stored-keys';
import { toast } from '../../kernel/toast';
import { INDEX_FILE, toIndex } from '../bundle-files';
import { localVersionCode } from '../installed-shell';
import {
  fetchNewestManifest,
  fetchRemoteManifest,
  isOnOffer,
  manifestSince,
  OTA_HOT_UPDATE_TIMEOUT_MS,
} from '../manifest';
import type { OtaEntry } from '../outcome';
import type { DownloadProgress } from '../page/download-progress';
import { tellOutcome } from '../page/tell-outcome';
import { isRunningFromOtaDir } from '../places';
import { appliedRevision, LAST_RUN_KEY, type LastRun, readRecord } from '../records';
import {
  diskRevision,
  formatShellOtaLine,
  revNum,
  runningRevision,
  serverRevision,
  setDiskRevision,
} from '../revision';
import { timedJson } from '../timed-fetch';
import { removeOldSwitches } from './old-switches';
import { createUpdateBox } from './update-box';

export interface BuildInfo {
  /** A manifest that came at `manifestSince` or later is not fetched again. */
  refresh(options?: { manifestSince?: number }): Promise<void>;
  /** What is known without asking; false when that is nothing. */
  paintCachedNow(): boolean;
  renderOtaDownload(progress: DownloadProgress | null): void;
  ensureBadgeElements(): void;
  formatShellOtaLine: typeof formatShellOtaLine;
  isNative(): boolean;
  getActiveRevision(): number;
}

declare global {
  interface Window {
    LumoraAppBuildInfo?: BuildInfo;
  }
}

interface Revisions {
  /** Of the files beside the page. */
  bundled: number;
  applied: number;
  active: number;
}

const FLASH_MS = 1200;
const FAILURE_KEPT_MS = 15 * 60_000;

const isAtHome = () => isNativeApp() && document.getElementById('panel-profile') !== null;
const lineElement = () => document.getElementById('check-update-rev');

async function readPageFilesRevision(): Promise<number> {
  const url = new URL(`${INDEX_FILE}?t=${Date.now()}`, location.href).href;
  return revNum(
    toIndex(await timedJson(url, OTA_HOT_UPDATE_TIMEOUT_MS, INDEX_FILE).catch(() => null)).revision,
  );
}

async function readRevisions(bundled: number): Promise<Revisions> {
  const noted = revNum(readRecord<OtaEntry>(ENTRY_META_KEY)?.revision);
  const applied = await appliedRevision();
  return {
    bundled,
    applied,
    active: isRunningFromOtaDir() ? Math.max(bundled, applied, noted) : bundled || applied,
  };
}

/** A recent failure to fetch what the server still offers. It holds the next unasked try back. */
function standingFailure(remote: number, { bundled, applied, active }: Revisions): Partial<LastRun> | null {
  const run = readRecord<LastRun>(LAST_RUN_KEY);
  if (run?.ok !== false) return null;
  const isBehind = remote > Math.max(bundled, applied, active);
  const isRecent = Date.now() - (run.ts ?? 0) <= FAILURE_KEPT_MS;
  if (!isRecent || (remote && !isBehind)) removeStored(LAST_RUN_KEY, 'session');
  return isRecent && isBehind ? run : null;
}

function catchUp(active: number, manifestSince: number): void {
  const [remote, boot] = [serverRevision(), runningRevision()];
  const running = boot || active;
  if (!running || remote <= running || window.LmrNativeOta!.isOtaHotChecking()) return;
  probe('ota.auto-behind', {
    reason: 'check',
    key: `check-${remote}`,
    remote: String(remote),
    boot: String(boot),
  });
  void window.LmrNativeOta!.checkOtaHotUpdate({ from: 'auto-behind', manifestSince });
}

function createBuildInfo(): BuildInfo {
  const ota = window.LmrNativeOta!;
  const shell = window.LmrNativeApk!;
  const box = createUpdateBox();
  const shared = createSharedRuns<number>();
  let pageFiles = 0;
  let lastDisplayText = '';

  /** The newest revision that this phone can have; 0 when the server doesn't say. */
  async function askServer(since: number): Promise<number> {
    let manifest = manifestSince(since);
    if (!manifest) {
      manifest = await fetchNewestManifest(OTA_HOT_UPDATE_TIMEOUT_MS).catch(() => null);
      // What is new may not be meant for this account, which would then wait for it in vain.
      if (manifest && revNum(manifest.revision) > diskRevision())
        manifest = await fetchRemoteManifest(OTA_HOT_UPDATE_TIMEOUT_MS).catch(() => null);
    }
    if (!manifest) return 0;
    return isOnOffer(manifest, await localVersionCode()) ? revNum(manifest.revision) : diskRevision();
  }

  function paintLine(line: string, facts: object): void {
    const element = lineElement();
    if (!element) return;
    element.textContent = line;
    const pending = flag(ota.hasPendingOtaReload());
    probe('settings.ver-line', {
      reason: 'paint',
      key: `vl-${line}-p${pending}`,
      line,
      pending,
      boot: runningRevision(),
      ...facts,
    });
  }

  function render(revisions: Revisions): void {
    const { active } = revisions;
    if (active) setDiskRevision(active);
    ota.adoptPageBootRevision(active);
    lastDisplayText = formatShellOtaLine(shell.formatInstalledShellLabel(), active);
    paintLine(lastDisplayText || lineElement()?.textContent || '…', {
      src: isRunningFromOtaDir() ? 'ota' : 'apk',
      ...revisions,
    });

    const pending = flag(ota.hasPendingOtaReload());
    const progress = ota.getOtaDownloadProgress();
    const [boot, disk, remote] = [runningRevision(), diskRevision(), serverRevision()];
    probe('settings.ota-reload', {
      reason: pending ? 'show' : 'hide',
      key: `rl-${pending}-${boot}-${disk}`,
      pending,
      boot,
      disk,
      remote,
      boxN: flag(box.element),
      boxHid: flag(box.element?.hidden),
    });
    if (pending) box.showReload();
    else if (progress) box.showDownload(progress);
    else box.hide();
  }

  async function refresh({ manifestSince: since = 0 } = {}): Promise<void> {
    if (!isAtHome()) return;
    removeOldSwitches();
    // The phone's own facts don't wait for a slow server.
    pageFiles ||= await shared('page', readPageFilesRevision);
    await shell.getInstalledAppInfo();
    const revisions = await readRevisions(pageFiles);
    render(revisions);

    const session = readText(SESSION_KEY);
    const started = Date.now();
    const asking = shared(`server ${session}`, () => askServer(since));
    const [remote] = await Promise.all([asking, shell.resolveApkRequired({ force: true })]);
    if (session !== readText(SESSION_KEY)) return;
    if (remote) window.__LMR_OTA_REMOTE_REV__ = String(remote);
    window.LmrProfileCenter?.paintUpdateDots?.();

    const failure = standingFailure(remote, revisions);
    if (!failure) return catchUp(revisions.active, since || started);
    const { phase = 'fail', error = '' } = failure;
    probe('profile.ota-badge', {
      reason: 'fail-label',
      key: phase,
      phase,
      err: String(error).slice(0, 160),
      remote,
      ...revisions,
    });
  }

  function flashBadge(message: string): void {
    const line = lineElement();
    toast(message);
    if (!line) return;
    line.textContent = message;
    setTimeout(() => line.replaceChildren(lastDisplayText), FLASH_MS);
  }

  /** A runtime that can't check for bundles may still fetch a newer shell. */
  function checkOnTap(): void {
    const app = window.LumoraNativeApp;
    if (app?.checkOtaHotUpdate) {
      flashBadge('正在检查更新');
      void app.checkOtaHotUpdate({ force: true, from: 'profile-tap' }).then(tellOutcome);
    } else if (app?.downloadApkIfNewer) {
      app.downloadApkIfNewer().then(
        started => flashBadge(started ? '正在下载新壳' : '已是最新壳'),
        error => flashBadge(sentenceOf(error, '下载未开始')),
      );
    } else {
      probe('profile.apk-tap', { reason: 'no-api', key: 'no-api' });
      toast('当前安装包还不能下载新壳');
    }
  }

  box.element?.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-lmr-ota-reload]')) return ota.reloadAppliedOta();
    if (ota.hasPendingOtaReload() || ota.getOtaDownloadProgress()) return;
    checkOnTap();
  });

  return {
    refresh,
    paintCachedNow() {
      const active = diskRevision();
      const line = formatShellOtaLine(shell.formatInstalledShellLabel(), active) || String(active || '');
      if (line) {
        lastDisplayText = line;
        paintLine(line, { src: 'cache', active });
      }
      const cacheHit = flag(line);
      probe('settings.ver-cache', {
        reason: line ? 'cacheHit' : 'miss',
        key: `cache-${cacheHit}`,
        cacheHit,
        active,
        line,
      });
      return line !== '';
    },
    renderOtaDownload(progress) {
      if (progress) box.showDownload(progress);
      else if (!ota.isOtaHotChecking() && !ota.hasPendingOtaReload()) box.hide();
    },
    ensureBadgeElements: removeOldSwitches,
    formatShellOtaLine,
    isNative: isNativeApp,
    getActiveRevision: diskRevision,
  };
}

export function installBuildInfo(): void {
  if (window.LumoraAppBuildInfo || !window.LmrNativeOta) return;
  const info = createBuildInfo();
  window.LumoraAppBuildInfo = info;
  window.LmrNativeOta.otaPartRegister('ota.buildInfo', info);
  oncePageParsed(() => {
    void info.refresh();
    document.addEventListener('visibilitychange', () => !document.hidden && void info.refresh());
  });
}
