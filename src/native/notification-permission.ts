import {
  isNativeApp,
  isOn,
  nativePlugin,
  type PluginWith,
  type StatusBarPlugin,
} from '../kernel/native-bridge';
import { probe } from '../kernel/probe';

export interface NativeNotify {
  /** `noApi`: nobody can tell. */
  notificationPermissionState(): Promise<{ enabled: boolean; noApi: boolean }>;
  /** Shows the phone's own settings; true when they are shown. */
  openNotificationSettings(): Promise<boolean>;
}

declare global {
  interface Window {
    LmrNativeNotify?: NativeNotify;
  }
}

function phone<Call extends keyof StatusBarPlugin>(call: Call): PluginWith<'LumoraStatusBar', Call> | null {
  return isNativeApp() ? nativePlugin('LumoraStatusBar', call) : null;
}

async function notificationPermissionState() {
  const settings = phone('notificationPermissionState');
  const answer = await settings?.notificationPermissionState().then(
    found => ({ enabled: isOn(found?.enabled), noApi: false }),
    () => null,
  );
  return answer ?? { enabled: false, noApi: true };
}

async function openNotificationSettings(): Promise<boolean> {
  const failed = (reason: string) => {
    probe('notify-settings.open', { reason, key: 'open' });
    return false;
  };
  const settings = phone('openNotificationSettings');
  if (!settings) return failed('no-api');
  return settings.openNotificationSettings().then(
    () => true,
    (error?: Error) => failed(error?.message || 'fail'),
  );
}

export function installNativeNotify(): void {
  window.LmrNativeNotify = { notificationPermissionState, openNotificationSettings };
  window.LmrNativeConfig!.nativePartRegister('native.notify', window.LmrNativeNotify);
}
