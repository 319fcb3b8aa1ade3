/** The version line of the settings, and the box below it. */
import { isNativeApp } from '../../kernel/native-bridge';
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { flag, probe } from '../../kernel/probe';
import { sentenceOf } from '../../kernel/request/message-of';
import { toast } from '../../kernel/toast';
import type { DownloadProgress } from '../page/download-progress';
import { tellOutcome } from '../page/tell-outcome';
import { isRunningFromOtaDir } from '../places';
import { diskRevision, formatShellOtaLine, runningRevision, serverRevision } from '../revision';
import { catchUp, findOwnRevisions, findServerRevision, type Revisions } from './find-revisions';
import { removeOldSwitches } from './old-switches';
import { createUpdateBox } from './update-box';

export interface BuildInfo {
  /** A manifest that came at `manifestSince` or later is not fetched again. */
  refresh(options?: { manifestSince?: number }): Promise<void>;
  /** What is known without asking; false when that is nothing. */
  paintCachedNow(): boolean;
  /**
   * Null means that no download is running.
   */
  renderOtaDownload(progress: DownloadProgress | null): void;
  ensureBadgeElements(): void;
  formatShellOtaLine: typeof formatShellOtaLine;
  isNative(): boolean;
  /**
   * Answers the revision noted for the disk, which may differ from the one that the page runs.
   */
  getActiveRevision(): number;
}

declare global {
  interface Window {
    LumoraAppBuildInfo?: BuildInfo;
  }
}

const FLASH_MS = 1200;

/**
 * The line is kept up only in the app, and only on a page that has the profile panel.
 */
const isAtHome = () => isNativeApp() && document.getElementById('panel-profile') !== null;
const lineElement = () => document.getElementById('check-update-rev');

function createBuildInfo(): BuildInfo {
  const ota = window.LmrNativeOta!;
  const shell = window.LmrNativeApk!;
  const box = createUpdateBox();
  // The last line that was worked out. flashBadge puts it back after a message.
  let lastDisplayText = '';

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
    // This also clears the remembered line when none can be made; the text on the page then stays,
    // or shows "…" if there was none.
    lastDisplayText = formatShellOtaLine(shell.formatInstalledShellLabel(), revisions.active);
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
    // A bundle that waits for its reload comes before a running download, so the button isn't
    // replaced by a bar.
    if (pending) box.showReload();
    else if (progress) box.showDownload(progress);
    else box.hide();
  }

  // Shows the phone's own revisions first, then asks the server, so a slow or failing server
  // doesn't hold up the line. After that it repaints the dots and starts the update if the phone
  // is behind.
  async function refresh({ manifestSince: since = 0 } = {}): Promise<void> {
    if (!isAtHome()) return;
    removeOldSwitches();
    const own = await findOwnRevisions();
    render(own);
    // Taken just before the server is asked. Passed on to catchUp, it lets the update use the
    // manifest that this very request brought instead of fetching it again.
    const started = Date.now();
    const remote = await findServerRevision(since);
    // The account changed meanwhile, so the answer must neither light dots nor start an update.
    if (remote === null) return;
    window.LmrProfileCenter?.paintUpdateDots?.();
    catchUp(remote, own, since || started);
  }

  function flashBadge(message: string): void {
    const line = lineElement();
    toast(message);
    if (!line) return;
    line.textContent = message;
    // The line is read when the timer fires, not when it is set, so a version painted in the
    // meantime isn't replaced by an older one.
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

  // The listener sits on the box because painting replaces the button inside it. A tap on the
  // button reloads. A tap beside it does nothing while a reload waits or a download runs, and
  // otherwise starts a check.
  box.element?.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-lmr-ota-reload]')) return ota.reloadAppliedOta();
    if (ota.hasPendingOtaReload() || ota.getOtaDownloadProgress()) return;
    checkOnTap();
  });

  return {
    refresh,
    paintCachedNow() {
      const active = diskRevision();
      // Without a usable shell name the bare revision is shown: name "400" with 1796196362 gives
      // "1796196362". A revision of 0 gives an empty text, which counts as a miss.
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
      // No progress may just mean a pause between steps, so the box stays while a check runs, and
      // a reload button stays until it is used.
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
  // A second call changes nothing, so the listeners aren't doubled. createBuildInfo takes both
  // native objects from window just once, so they have to be there before this runs.
  if (window.LumoraAppBuildInfo || !window.LmrNativeOta) return;
  const info = createBuildInfo();
  window.LumoraAppBuildInfo = info;
  window.LmrNativeOta.otaPartRegister('ota.buildInfo', info);
  // The version line and the profile panel have to be in the page before the first refresh, which
  // would otherwise return without doing anything.
  oncePageParsed(() => {
    void info.refresh();
    // Coming back to the app refreshes again, as time has passed and the server may offer
    // something newer.
    document.addEventListener('visibilitychange', () => !document.hidden && void info.refresh());
  });
}
