/*
 * Hands the crash log an `[active]` row shortly after start, and again when the page shows or a
 * poll finds another bundle revision. The triggers share `told`, the revision last reported, so
 * one change gives one row.
 */
import { isNativeApp } from '../native-bridge';
import { readText } from '../storage/storage';
import { REVISION_KEY } from '../storage/stored-keys';

type Trigger = 'boot' | 'resume' | 'pageshow' | 'ota';

const BOOT_MS = 1500;

const revisionNow = () => String(window.__LMR_OTA_REVISION__ || readText(REVISION_KEY));

/** Tells the server, inside the shell, that the app is in use and which bundle it runs. */
export function installAppPresence(): void {
  if (!isNativeApp()) return;
  let told = '';

  function tell(via: Trigger): void {
    const revision = revisionNow();
    // Boot passes even with an empty revision, which equals the initial `told`.
    if (via !== 'boot' && revision === told) return;
    told = revision;
    window.LumoraCrashLog?.persist({ source: 'console', level: 'warn', message: '[active]', extra: { via } });
  }

  setTimeout(() => tell('boot'), BOOT_MS);
  window.addEventListener('pageshow', () => tell('pageshow'));
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) tell('resume');
  });
  window.LmrCycleTable!.every('presence.poll', () => {
    if (revisionNow()) tell('ota');
  });
}
