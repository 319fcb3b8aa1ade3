/** When the page checks for updates, and what it takes over from the page before. */
import { onNative } from '../../kernel/native-bridge';
import { readText, removeStored } from '../../kernel/storage/storage';
import { SESSION_KEY } from '../../kernel/storage/stored-keys';
import { BACKGROUND_READY, type OtaEntry } from '../outcome';
import { toAbsoluteAppEntryUrl } from '../places';
import { badRevisions, FAILED_START_KEY, OTA_PENDING_HOT_KEY, readRecord } from '../records';
import { revNum } from '../revision';
import { createUpdateChecks, type UpdateChecks } from './update-checks';

export type NativeOta = UpdateChecks & ReturnType<typeof createTriggers>;

declare global {
  interface Window {
    LmrNativeOta?: NativeOta;
    __LMR_ON_OTA_BACKGROUND_READY__?: (result: OtaEntry, revBefore: unknown) => void;
  }
}

const FIRST_PROMPT_MS = 2500;
const BEHIND_CHECK_MS = 4500;

const promptForShell = () => window.LmrNativeApk!.promptApkIfRequired();

/** The native runtime calls each of these once, and only inside the shell. */
function createTriggers(checks: UpdateChecks) {
  const state = checks.otaHotState;
  let sessionSeen = readText(SESSION_KEY);

  /** The server chooses the release line by the account, so a new session doesn't wait its minute. */
  function onResume(): void {
    state.appActive = true;
    promptForShell();
    const session = readText(SESSION_KEY);
    const isNewSession = session !== '' && session !== sessionSeen && !state.checking;
    if (isNewSession) sessionSeen = session;
    void checks.checkOtaHotUpdate(isNewSession ? { from: 'login', force: true } : { from: 'resume' });
  }

  function onPause(): void {
    state.appActive = false;
  }

  function handleOtaBackgroundReady(result: OtaEntry | undefined, revBefore: unknown): void {
    if (!result?.entryUrl || !(result.didDownload || revNum(result.revision) > revNum(revBefore))) return;
    checks.stageOtaHotReload({ ...result, didDownload: true }, 'background-ready');
  }

  async function returnToPreviousCopy(): Promise<void> {
    const { source, entryUrl, revision } = await (await checks.loadOtaEngine()).recoverEntry();
    if (source === 'ota' && !badRevisions().includes(revNum(revision)))
      location.replace(toAbsoluteAppEntryUrl(entryUrl));
  }

  return {
    handleOtaBackgroundReady,
    beginPageContext(): void {
      if (!readText(FAILED_START_KEY, '', 'session')) return;
      // Without the engine this page stays, and is a whole app too.
      returnToPreviousCopy().catch(() => {});
    },
    bindOtaBackgroundReady(): void {
      window.__LMR_ON_OTA_BACKGROUND_READY__ = handleOtaBackgroundReady;
      window.addEventListener(BACKGROUND_READY, event => {
        const { detail } = event as CustomEvent;
        handleOtaBackgroundReady(detail?.result, detail?.revBefore);
      });
    },
    consumePendingBackgroundHot(): void {
      const pack = readRecord<OtaEntry & { revBefore: string }>(OTA_PENDING_HOT_KEY);
      if (!pack?.entryUrl) return;
      removeStored(OTA_PENDING_HOT_KEY, 'session');
      const { entryUrl, revision = '0', revBefore } = pack;
      if (checks.pageContentRevision() >= revNum(revision) || badRevisions().includes(revNum(revision)))
        return;
      handleOtaBackgroundReady({ entryUrl, revision, source: 'ota', didDownload: true }, revBefore);
    },
    bindOtaLifecycleCheck(): void {
      onNative('Lifecycle', 'appStateChange', ({ isActive }) => {
        state.appActive = isActive;
        if (isActive) promptForShell();
      });
      onNative('Lifecycle', 'pause', onPause);
      onNative('Lifecycle', 'resume', onResume);
      document.addEventListener('visibilitychange', () => (document.hidden ? onPause() : onResume()));
      setTimeout(promptForShell, FIRST_PROMPT_MS);
      window.LmrCycleTable!.every('ota.apkPrompt', () => state.appActive && promptForShell());
      window.LmrCycleTable!.every(
        'ota.poll',
        () => state.appActive && void checks.checkOtaHotUpdate({ from: 'poll' }),
      );
    },
    bootstrapBuildInfoUi(): void {
      // The version line starts by itself.
      window.LmrNativeScriptLoader!.loadScriptFromCandidates('lumoraAppBuildInfo.js').catch(() => {});
    },
    scheduleBootOtaBehindCheck(): void {
      setTimeout(() => {
        if (!state.checking && navigator.onLine !== false) checks.refreshBuildInfoUi();
      }, BEHIND_CHECK_MS);
    },
  };
}

export function installNativeOta(): void {
  const checks = createUpdateChecks();
  window.LmrNativeOta = { ...checks, ...createTriggers(checks) };
}
