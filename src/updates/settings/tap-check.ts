/** What a tap on "检查更新" finds out and starts. */
import { isNativeApp } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { NO_NETWORK } from '../../kernel/request/request';
import { writeText } from '../../kernel/storage/storage';
import { toast } from '../../kernel/toast';
import { tellOutcome } from '../page/tell-outcome';
import { diskRevision, runningRevision, serverRevision } from '../revision';
import { DOT_HIDDEN_KEY } from './update-dots';

const TAP = { from: 'settings-tap' };
export const CHECKING = '正在检查更新';

const paintUpdateDots = (fromOpen?: boolean) => window.LmrProfileCenter!.paintUpdateDots(fromOpen);

/**
 * Asks about the shell first, then about the bundle. A shell update, a waiting reload or a newer
 * optional package can each end the tap before the bundle check.
 */
export async function checkForUpdates(): Promise<void> {
  const { LmrNativeApk: shell, LmrNativeOta: ota } = window;
  if (!isNativeApp() || !shell || !ota) return window.LmrProfileCenter!.showLatestBubble();
  const isPending = ota.hasPendingOtaReload();
  // A bundle that waits for its reload needs no network, so nothing is asked and the tap also
  // works offline.
  const isAsking = navigator.onLine && !isPending;
  if (isAsking) toast(CHECKING);
  const required = isAsking && (await shell.resolveApkRequired({ force: true }));
  // Read after the request above, which may have changed what the shell knows.
  const isNewer = shell.hasOptionalUpdate() && !shell.apkGate.unanswered;
  const auto = shell.isAutoApkDownload();
  const [remote, boot, active] = [serverRevision(), runningRevision(), diskRevision()];
  const isBehind = remote > boot || remote > active;
  const pending = flag(isPending);
  // This names the case for the report only; the steps below decide for themselves. With remote 12
  // and boot 10 it is "ota-check". With 10 everywhere it is "latest", and the server is still
  // asked.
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

  // A required shell is only offered when automatic downloads are off. In the other cases the
  // download starts, and the dot is hidden only if that call says yes.
  if (required && !auto) shell.showApkRequiredPrompt({ force: true });
  else if ((required || isNewer) && (await shell.downloadApkIfNewer({ force: false }))) {
    writeText(DOT_HIDDEN_KEY, '1', 'session');
  }
  paintUpdateDots();
  // With a newer package at hand the tap ends here, even if a bundle waits for its reload.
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
  // The check may have changed what the dots depend on since they were painted above.
  paintUpdateDots();
  // The demand for a new shell is the answer.
  if (!required) tellOutcome(outcome);
}
