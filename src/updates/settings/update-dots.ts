/** The red dots that tell of an update: on the way to the settings, and on the row there. */
import { isNativeApp } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { readText } from '../../kernel/storage/storage';
import { storedRevision } from '../records';
import { runningRevision, serverRevision } from '../revision';

/** "1": the user has started the package's download, and needs no reminder. */
export const DOT_HIDDEN_KEY = 'lmr_apk_dot_hide';

const isReloadPending = () => window.LmrNativeOta!.hasPendingOtaReload() === true;

function show(id: string, shown: boolean): void {
  const target = document.getElementById(id);
  if (target) target.hidden = !shown;
}

function paintDots(required: boolean, fromOpen: boolean): void {
  const reload = isReloadPending();
  const isShellOld = required || window.LmrNativeApk?.hasOptionalUpdate() === true;
  const apk = isShellOld && readText(DOT_HIDDEN_KEY, '', 'session') !== '1';
  const running = runningRevision() || storedRevision();
  const ota = reload || (running > 0 && serverRevision() > running);
  show('update-dot-apk', apk);
  show('update-dot-ota', ota && !apk);
  show('update-dot-settings', apk || ota);
  if (!fromOpen) return;
  const reason = apk ? 'apk' : reload ? 'reload' : ota ? 'ota' : 'none';
  const lit = { apk: flag(apk), ota: flag(ota), reload: flag(reload) };
  probe('settings.update-dot', {
    reason,
    key: `open-${Date.now()}`,
    ...lit,
    boot: String(runningRevision()),
    see: '没拉到版号前不亮红点',
  });
}

/** All but the opening of the settings follow a check of the shell, and need no second one. A browser has no dots. */
export function paintUpdateDots(fromOpen = false): void {
  if (!isNativeApp()) return;
  void window.LmrNativeApk?.resolveApkRequired({ force: fromOpen }).then(required =>
    paintDots(required, fromOpen),
  );
}
