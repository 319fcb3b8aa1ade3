/** The one object through which the screens reach native matters. It owns nothing itself. */
import { overlayToast } from './overlay-toast';
import { startNativeRuntime } from './runtime-start';

export type NativeApp = ReturnType<typeof assemble>;

declare global {
  interface Window {
    LumoraNativeApp?: NativeApp;
  }
}

/** The owner's members of those names. An owner that failed to install costs only its own. */
function members<Owner extends object, Name extends keyof Owner>(
  owner: Owner | undefined,
  ...names: Name[]
): Pick<Owner, Name> {
  const present = names.filter(name => owner?.[name] !== undefined);
  return Object.fromEntries(present.map(name => [name, owner![name]])) as Pick<Owner, Name>;
}

/** The members by owner. Every owner is installed before this, in the same list. */
function assemble() {
  return {
    ...members(window.LmrNativeConfig, 'apiBase', 'syncApiBase', 'isNative'),
    overlayToast,
    ...members(window.LmrNativeBootstrap, 'fetchJson', 'bootstrap'),
    ...members(
      window.LmrNativeAuth,
      'login',
      'logout',
      'handleLoginResult',
      'currentUser',
      'canExportDoc',
      'canDownloadAudio',
      'canCacheAudio',
    ),
    ...members(
      window.LmrNativeSession,
      'readNativeSession',
      'nativeRequestHeaders',
      'syncNativeSessionCookie',
    ),
    ...members(
      window.LmrNativeAccounts,
      'rememberDeviceAccount',
      'readDeviceAccounts',
      'switchDeviceAccount',
      'beginAddDeviceAccount',
    ),
    ...members(window.LmrNativeNav, 'serverPageUrl'),
    ...members(window.LmrNativeNotify, 'notificationPermissionState', 'openNotificationSettings'),
    ...members(
      window.LmrNativeOta,
      'checkOtaHotUpdate',
      'kickOtaEscape',
      'isOtaHotChecking',
      'getOtaDownloadProgress',
      'hasPendingOtaReload',
      'adoptPageBootRevision',
      'reloadAppliedOta',
    ),
    ...members(
      window.LmrNativeApk,
      'openExternalUrl',
      'installLatestApk',
      'downloadApkIfNewer',
      'showApkRequiredPrompt',
      'isAutoApkDownload',
      'setAutoApkDownload',
      'formatRemoteShellLabel',
      'getAboutDualVersions',
      'resolveApkRequired',
      'hasOptionalUpdate',
      'getUpdateState',
      'promptApkIfRequired',
      'getInstalledVersionCode',
      'getInstalledAppInfo',
      'formatInstalledShellLabel',
    ),
    ...members(
      window.LmrNativeSplash,
      'revealHomeAfterPaint',
      'pingHomeReady',
      'scheduleProfileRefreshEnter',
    ),
    ...members(window.LmrNativeEngine, 'isNativeEngineFlagOn', 'setNativeEngineFlag'),
    ...members(
      window.LmrNativePlayerMode,
      'isNativePlayerUiFlagOn',
      'setNativePlayerUiFlag',
      'isNativePlayerUiAvailable',
      'ensureNativePlayerUiAvailable',
      'canOpenNativePlayerUi',
      'nativeOverlayCapable',
    ),
    ...members(
      window.LmrNativePlayerBridge,
      'setNativeGlBg',
      'punchNativeGlPaint',
      'canUseNativeGlBg',
      'settleWebFullPlayerAccept',
      'prepareNativePlayerOpen',
      'openNativePlayerUi',
      'updateNativePlayerUi',
      'closeNativePlayerUi',
      'endNativePlayerSheetChrome',
      'syncNativePlayerUiForMode',
      'enterNativeSurface',
      'leaveNativeSurface',
      'stopAmbient',
      'concealWebPlayerPage',
      'reportModeSurface',
      'syncNativeCloudChrome',
      'isNativePlayerUiOpen',
      'isNativeOverlayReady',
      'isNativeModeHandoff',
      'setNativePlayerUiSuspended',
      'setNativeActionChrome',
      'openNativeWebSheet',
      'releaseNativePlayerSheet',
      'scheduleReleaseNativePlayerSheet',
    ),
    ...members(
      window.LmrNativeShare,
      'shareWorkUrl',
      'shareLandingUrl',
      'copyText',
      'shareToWeChat',
      'savePdf',
      'sharePdfToWeChat',
      'exportAudio',
    ),
    followReadRec: window.LmrNativeFollowRead?.followReadRecBundle(),
  };
}

/** Comes after all owners, and before whoever calls them through the facade. */
export function installNativeApp(): void {
  startNativeRuntime();
  window.LumoraNativeApp = assemble();
  window.LumoraCrashLog?.register('native.app', window.LumoraNativeApp);
}
