/** Whether this build may install packages: only if `installInstallPlug` has run. */
import { probe } from '../../kernel/probe';

declare global {
  interface Window {
    LmrInstallSocket?: { register(id?: string): void; installSocket(): 0 | 1 };
  }
}

/**
 * The plug starts empty, so a repeated call replaces the socket and drops an earlier registration.
 */
export function installInstallSocket(): void {
  let plug = '';
  window.LmrInstallSocket = {
    register(id = '') {
      plug = id;
    },
    installSocket() {
      if (plug === 'apk') return 1;
      probe('apk-gate.href', { reason: 'no-plug', key: 'href' });
      return 0;
    },
  };
}

/**
 * Must run after `installInstallSocket`: without a socket there is nothing to register with, and
 * the call ends in a `no-socket` report.
 */
export function installInstallPlug(): void {
  if (window.LmrInstallSocket) window.LmrInstallSocket.register('apk');
  else probe('apk-gate.href', { reason: 'no-socket', key: 'href' });
}

export const mayInstall = (): boolean => window.LmrInstallSocket?.installSocket() === 1;
