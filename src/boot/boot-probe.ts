import { nativePlugin } from '../kernel/native-bridge';

type Probe = 'privacy-gate.show' | 'privacy-gate.skip' | 'privacy-gate.accept' | 'privacy-gate.decline';

/** The boot page has no crash log. It tells the shell's and the server's, and waits for neither. */
export function reportBoot(name: Probe, fields: { reason: string } & Record<string, unknown>): void {
  const row = { source: 'accept', level: 'error', message: `[accept] ${name} ${fields.reason}` };
  nativePlugin('LumoraCrashLog', 'writePending')
    ?.writePending({ ...row, extra: JSON.stringify(fields) })
    .catch(() => {});
  fetch(`${window.LMR_APP_CONFIG!.apiBase}/api/crash-log.php`, {
    method: 'POST',
    // The page is left in the next moment.
    keepalive: true,
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ items: [{ ...row, extra: fields }] }),
  }).catch(() => {});
}
