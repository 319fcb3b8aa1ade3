/*
 * Checks that a package is downloaded unasked only once, and that after a failure the next move is
 * the user's. The same steps run for an optional update, which then stays silent, and for a
 * required one, which brings up the demand. Forgetting the offers permits another automatic try.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installHistorySteps } from '../../kernel/history/history-steps';
import { installLayers } from '../../native/layers/overlay-stack';
import { forgetOffers } from '../records';
import { createGateState } from './gate-state';
import { installInstallPlug, installInstallSocket } from './install-socket';
import { createShellPrompts } from './shell-prompts';

const dialogs = () =>
  [...document.querySelectorAll('[role="dialog"]:not([hidden]) h2')].map(title => title.textContent);

beforeEach(() => {
  sessionStorage.clear();
  window.LumoraBridge = { isNative: () => true, plugins: {} };
  // The order counts: the plug registers with the socket, and without both `mayInstall` is false
  // and `offerOrAutoApk` returns early.
  for (const install of [installHistorySteps, installLayers, installInstallSocket, installInstallPlug])
    install();
});

test.each([
  ['optional', []],
  ['required', ['当前版本已停止服务']],
] as const)('an %s package that failed to download by itself waits for the user', (kind, asked) => {
  const state = { ...createGateState(), remoteCode: 400, [kind]: true };
  const installLatestApk = vi.fn(async () => {});
  const prompts = createShellPrompts(state, { installLatestApk, resolveApkRequired: async () => true });
  prompts.setAutoApkDownload(true);
  const offerAgain = () => {
    // As a failed download leaves it.
    state.dlStartedCode = 0;
    prompts.offerOrAutoApk();
  };
  prompts.offerOrAutoApk();
  offerAgain();
  expect([installLatestApk.mock.calls.length, dialogs()]).toEqual([1, asked]);
  forgetOffers();
  offerAgain();
  expect(installLatestApk).toHaveBeenCalledTimes(2);
});
