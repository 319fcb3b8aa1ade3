import { expect, test } from 'vitest';
import { installNativeConfig } from './native-config';
import { installNativeNotify } from './notification-permission';

test.each([
  [true, true],
  [1, true],
  [0, false],
  [undefined, false],
])('a shell that answers %s has notifications on: %s', async (given, enabled) => {
  window.LumoraBridge = {
    isNative: () => true,
    plugins: { LumoraStatusBar: { notificationPermissionState: async () => ({ enabled: given }) } },
  };
  installNativeConfig();
  installNativeNotify();
  expect(await window.LmrNativeNotify!.notificationPermissionState()).toEqual({ enabled, noApi: false });
});
