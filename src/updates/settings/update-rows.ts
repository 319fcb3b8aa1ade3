/** The row "检查更新", the switch for packages, and the versions on the About page. */
import { accountId, isInternal, viewer, viewerLevel } from '../../kernel/account';
import { element } from '../../kernel/element';
import { isNativeApp } from '../../kernel/native-bridge';
import { declareIsland, feedIsland } from '../../kernel/open-island';
import { flag, probe } from '../../kernel/probe';
import { toast } from '../../kernel/toast';
import { bindOverlay } from '../../native/layers/profile-pages';
import { anyVersionLine, diskRevision, serverRevision } from '../revision';
import { CHECKING, checkForUpdates } from './tap-check';

const paintUpdateDots = (fromOpen?: boolean) => window.LmrProfileCenter!.paintUpdateDots(fromOpen);

function paintAboutVersions(): void {
  const shell = window.LmrNativeApk;
  if (!shell) return;
  const tester = isInternal();
  for (const line of ['latest', 'beta', 'stable']) {
    // For a tester "latest" is hidden and the other two show; for anybody else it is the other way
    // round. The three rows must exist, or this throws.
    element(`about-row-${line}`)!.hidden = tester === (line === 'latest');
  }
  const { betaName, betaOta, stableName, stableOta } = shell.getAboutDualVersions();
  // Until the server has named a revision, the phone's own stands in, so the latest line isn't
  // left without one.
  const [current, remote] = [diskRevision(), serverRevision() || diskRevision()];
  const latest = anyVersionLine(shell.formatRemoteShellLabel(), remote);
  const lines = {
    current: anyVersionLine(shell.formatInstalledShellLabel(), current) || latest,
    latest,
    beta: anyVersionLine(betaName, betaOta),
    stable: anyVersionLine(stableName, stableOta),
  };
  // A line that can't be made shows as a dash, and a page without the element is passed over.
  for (const [name, line] of Object.entries(lines))
    element(`about-ver-${name}`)?.replaceChildren(line || '—');
  const level = viewerLevel();
  const reason = !level ? 'level-empty' : tester ? 'tester' : 'public';
  const versions = {
    remote,
    current,
    shell: shell.formatRemoteShellLabel(),
    beta: betaOta,
    stable: stableOta,
  };
  const who = { level, uid: accountId(), stats: flag(viewer().can_view_site_stats) };
  const shown = { tester: flag(tester), stableVis: flag(tester), betaVis: flag(tester) };
  probe('release.about.latest', { reason, key: reason, ...who, ...shown, ...versions });
}

/**
 * Paints twice: at once from what is known, then again when the build info and the shell check
 * have both come back, as these can change the names and revisions read by the painting.
 */
export async function openAboutVersions(): Promise<void> {
  window.LumoraAppBuildInfo?.paintCachedNow();
  paintAboutVersions();
  await Promise.all([
    window.LumoraAppBuildInfo?.refresh(),
    window.LmrNativeApk?.resolveApkRequired({ force: true }),
  ]);
  paintAboutVersions();
}

function bindAutoApk(): void {
  const button = element('btn-auto-apk');
  const isOn = () => window.LmrNativeApk?.isAutoApkDownload() === true;
  // A browser has no shell object, so the switch reads as off there.
  const paintAutoApkState = () => button?.setAttribute('aria-checked', String(isOn()));
  paintAutoApkState();
  button?.addEventListener('click', () => {
    if (!isNativeApp()) return toast('请在 App 中设置');
    window.LmrNativeApk?.setAutoApkDownload(!isOn());
    // The state is read back from the shell instead of assumed, so the switch and the toast show
    // what was really kept.
    paintAutoApkState();
    toast(isOn() ? '已开启自动下载安装包' : '已关闭，仅提示下载新壳');
  });
}

const ISLAND = {
  key: 'lmr-view-settings-main',
  script: 'settings-main-host',
  host: 'LmrViewSettingsMainHost',
};

/**
 * Binds the check, the package switch and the opening of the settings. It is meant to run once, as
 * each call would add its listeners again.
 */
export function bindUpdateRows(): void {
  declareIsland({ key: ISLAND.key, label: '设置页主界面', file: 'settings-main-island', defaultOn: true });
  let isChecking = false;
  element('btn-check-update')?.addEventListener('click', () => {
    // Without this lock a second tap would start a second check, and perhaps a second download,
    // beside the first.
    if (isChecking) return toast(CHECKING);
    isChecking = true;
    void checkForUpdates().finally(() => {
      // Runs after a failure too; otherwise the row would stay locked until the page is loaded
      // again.
      isChecking = false;
    });
  });
  bindAutoApk();
  bindOverlay('btn-profile-settings', 'profile-settings', () => {
    // The value true marks the opening of the settings, as opposed to a repaint after a check.
    paintUpdateDots(true);
    if (!isNativeApp()) return;
    void feedIsland(ISLAND);
    // The cached line fills the gap until the refresh, which first has to read the phone's
    // revisions.
    window.LumoraAppBuildInfo?.paintCachedNow();
    void window.LumoraAppBuildInfo?.refresh();
  });
}
