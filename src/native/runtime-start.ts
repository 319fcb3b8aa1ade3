/** Starts the native runtime: what the page needs while its scripts still run, and the rest once it is parsed. */
import { oncePageParsed } from '../kernel/once-page-parsed';
import { probe } from '../kernel/probe';
import { runList } from '../kernel/run-list';
import { takePageUser } from './account/user-record';

const isNative = () => window.LmrNativeConfig?.isNative() === true;

function rememberRevision(): void {
  window.LmrNativeOta?.hydrateOtaRevisionFromMeta();
  window.LmrNativeOta?.rememberPageBootRevision();
}

function reportPlayerScript(): void {
  const facts = window.LmrNativePlayerBridge?.nativePlayerScriptDiag();
  if (!facts) return;
  probe('native-player.script', {
    ...facts,
    reason: facts.npTag > 0 ? 'tag' : 'no-tag',
    hasNp: window.LumoraNativePlayer ? 1 : 0,
    key: 'script',
  });
}

/** An update that the page before left pending waits until the shell's version is known. */
async function applyPendingUpdate(): Promise<void> {
  try {
    await window.LmrNativeApk?.resolveApkRequired({ force: true });
  } finally {
    window.LmrNativeOta?.consumePendingBackgroundHot();
  }
}

function startParsedPage(): void {
  const ota = window.LmrNativeOta;
  runList([
    () => ota?.beginPageContext(),
    () => window.LmrNativeSplash?.scheduleHideSplashWhenHomeReady(),
    () => void window.LmrNativeSession?.syncNativeSessionCookie(),
    () => window.LmrNativeNav?.bindNativeLinkNavigation(),
    () => ota?.bindOtaBackgroundReady(),
    () => ota?.bindOtaLifecycleCheck(),
    rememberRevision,
    () => ota?.bootstrapBuildInfoUi(),
    () => window.LmrNativeEngine?.syncEnginePrefFromFlag(),
    () => ota?.scheduleBootOtaBehindCheck(),
    () => void applyPendingUpdate(),
  ]);
}

export function startNativeRuntime(): void {
  const nativeOnly = isNative()
    ? [rememberRevision, takePageUser, () => oncePageParsed(startParsedPage)]
    : [];
  runList([
    () => window.LmrNativeApk?.attachApkGate(),
    ...nativeOnly,
    () => window.LmrNativePlayerBridge?.bindAfterShell(),
    reportPlayerScript,
  ]);
}
