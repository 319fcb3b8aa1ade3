/** The row "检查更新", the switch for packages, and the versions on the About page. */
import { accountId, isInternal, viewer, viewerLevel } from '../../kernel/account';
import { element } from '../../kernel/element';
import { isNativeApp } from '../../kernel/native-bridge';
import { declareIsland, feedIsland } from '../../kernel/open-island';
import { flag, probe } from '../../kernel/probe';
import { NO_NETWORK } from '../../kernel/request/request';
import { writeText } from '../../kernel/storage/storage';
import { toast } from '../../kernel/toast';
import { bindOverlay } from '../../native/layers/profile-pages';
import { tellOutcome } from '../page/tell-outcome';
import { anyVersionLine, diskRevision, runningRevision, serverRevision } from '../revision';
import { DOT_HIDDEN_KEY } from './update-dots';

const TAP = { from: 'settings-tap' };
const CHECKING = '正在检查更新';

const paintUpdateDots = (fromOpen?: boolean) => window.LmrProfileCenter!.paintUpdateDots(fromOpen);

async function checkForUpdates(): Promise<void> {
  const { LmrNativeApk: shell, LmrNativeOta: ota } = window;
  if (!isNativeApp() || !shell || !ota) return window.LmrProfileCenter!.showLatestBubble();
  const isPending = ota.hasPendingOtaReload();
  const isAsking = navigator.onLine && !isPending;
  if (isAsking) toast(CHECKING);
  const required = isAsking && (await shell.resolveApkRequired({ force: true }));
  const isNewer = shell.hasOptionalUpdate() && !shell.apkGate.unanswered;
  const auto = shell.isAutoApkDownload();
  const [remote, boot, active] = [serverRevision(), runningRevision(), diskRevision()];
  const isBehind = remote > boot || remote > active;
  const pending = flag(isPending);
  const branch = required
    ? auto
      ? 'auto'
      : 'prompt'
    : pending
      ? 'pending-ota'
      : isBehind
        ? 'ota-check'
        : 'latest';
  const facts = { need: flag(required), auto: flag(auto), pending, branch, remote, boot, active };
  probe('profile.ota-refresh', { reason: 'check-tap', key: 'check-tap', ...facts });
  if (!navigator.onLine && !isPending) return toast(NO_NETWORK);

  if (required && !auto) shell.showApkRequiredPrompt({ force: true });
  else if ((required || isNewer) && (await shell.downloadApkIfNewer({ force: false }))) {
    writeText(DOT_HIDDEN_KEY, '1', 'session');
  }
  paintUpdateDots();
  if (isNewer) return;
  if (isPending) return ota.reloadAppliedOta(TAP);
  // "已是最新" is the server's word: what the page knows may be old, or nothing.
  if (required && !isBehind) return;
  const outcome = await ota.checkOtaHotUpdate({
    ...TAP,
    force: true,
    hasAskedShell: true,
    reloadAfter: true,
  });
  paintUpdateDots();
  // The demand for a new shell is the answer.
  if (!required) tellOutcome(outcome);
}

function paintAboutVersions(): void {
  const shell = window.LmrNativeApk;
  if (!shell) return;
  const tester = isInternal();
  for (const line of ['latest', 'beta', 'stable']) {
    element(`about-row-${line}`)!.hidden = tester === (line === 'latest');
  }
  const { betaName, betaOta, stableName, stableOta } = shell.getAboutDualVersions();
  const [current, remote] = [diskRevision(), serverRevision() || diskRevision()];
  const latest = anyVersionLine(shell.formatRemoteShellLabel(), remote);
  const lines = {
    current: anyVersionLine(shell.formatInstalledShellLabel(), current) || latest,
    latest,
    beta: anyVersionLine(betaName, betaOta),
    stable: anyVersionLine(stableName, stableOta),
  };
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
  const paintAutoApkState = () => button?.setAttribute('aria-checked', String(isOn()));
  paintAutoApkState();
  button?.addEventListener('click', () => {
    if (!isNativeApp()) return toast('请在 App 中设置');
    window.LmrNativeApk?.setAutoApkDownload(!isOn());
    paintAutoApkState();
    toast(isOn() ? '已开启自动下载安装包' : '已关闭，仅提示下载新壳');
  });
}

const ISLAND = {
  key: 'lmr-view-settings-main',
  script: 'settings-main-host',
  host: 'LmrViewSettingsMainHost',
};

export function bindUpdateRows(): void {
  declareIsland({ key: ISLAND.key, label: '设置页主界面', file: 'settings-main-island', defaultOn: true });
  let isChecking = false;
  element('btn-check-update')?.addEventListener('click', () => {
    if (isChecking) return toast(CHECKING);
    isChecking = true;
    void checkForUpdates().finally(() => {
      isChecking = false;
    });
  });
  bindAutoApk();
  bindOverlay('btn-profile-settings', 'profile-settings', () => {
    paintUpdateDots(true);
    if (!isNativeApp()) return;
    void feedIsland(ISLAND);
    window.LumoraAppBuildInfo?.paintCachedNow();
    void window.LumoraAppBuildInfo?.refresh();
  });
}
