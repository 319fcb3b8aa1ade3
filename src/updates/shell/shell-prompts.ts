/** Offers a new shell, demands it, or downloads it unasked if the user has chosen that. */

import { html } from '../../kernel/html';
import { isNativeApp } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { readText, writeText } from '../../kernel/storage/storage';
import { toast } from '../../kernel/toast';
import { createDialog, type Dialog } from '../dialog';
import { forgetOffers, isFirstOffer } from '../records';
import { acknowledge, type GateState, isAcknowledged, isDownloading } from './gate-state';
import { mayInstall } from './install-socket';

const AUTO_APK_KEY = 'lmr_auto_apk';

interface Gate {
  resolveApkRequired(options: { force: boolean }): Promise<boolean>;
  installLatestApk(): Promise<void>;
}

export function createShellPrompts(state: GateState, gate: Gate) {
  let demand: Dialog | undefined;
  let offer: Dialog | undefined;

  const isAutoApkDownload = () => readText(AUTO_APK_KEY) === '1';

  // Serves both dialogs. The consent is stored before the download starts, so this build is not
  // offered again meanwhile; a failed download withdraws it.
  function onAgree(): void {
    acknowledge(state, state.remoteCode);
    for (const dialog of [demand, offer]) dialog?.close();
    // The address may take its time.
    toast('正在准备安装包');
    void gate.installLatestApk();
  }

  function showApkRequiredPrompt({ force = false } = {}): void {
    // `force` passes over the consent, which a failed download of a required build needs.
    if (!force && isAcknowledged(state)) return;
    const { localCode: local, remoteCode: latest, required } = state;
    const facts = { local, latest, need: flag(required), dismissed: 0, force: flag(force) };
    probe('apk-gate.prompt', { reason: isNativeApp() ? 'shown' : 'web', key: `prompt-${latest}`, ...facts });
    // Outside the app the attempt is reported, but no dialog opens.
    if (!isNativeApp()) return;
    // Drops characters that have a meaning in markup, and a leading v, because the text adds its
    // own: `V2.1` is shown as `v2.1`. An empty name gives the general wording.
    const name = state.remoteName
      .replace(/[<>&"']/g, '')
      .trim()
      .replace(/^v/i, '');
    // The demand takes the place of the offer, so the two do not stand open together.
    offer?.close();
    demand ??= createDialog({
      id: 'lmr-apk-required-dialog',
      title: '当前版本已停止服务',
      text: `请更新到 ${name ? `v${name}` : '最新版本'} 后继续使用`,
      buttons: html`<button id="lmr-apk-required-ok" class="btn-primary lmr-apk-required-dialog__ok" type="button">立即更新</button>`,
      onAgree,
    });
    demand.open();
  }

  function showApkUpdatePrompt(): void {
    offer ??= createDialog({
      id: 'lmr-apk-update-dialog',
      title: '有新的安装包',
      text: '是否下载并安装？',
      buttons: html`
        <button class="btn-ghost" type="button" data-lmr-apk-new="cancel">取消</button>
        <button class="btn-primary" type="button" data-lmr-apk-new="ok">安装</button>`,
      onAgree,
    });
    offer.open();
  }

  function offerOrAutoApk(): void {
    if (!mayInstall() || !isNativeApp() || !(state.required || state.optional)) return;
    if (isDownloading(state) || isAcknowledged(state)) return;
    // Asking also uses up the first offer, so it comes after the early returns and the answer is
    // kept for both branches. On later calls for the same build an optional update stays silent,
    // while a required one is still demanded.
    const isFirst = isFirstOffer('package', state.remoteCode);
    // A download that has failed is not tried again by itself.
    if (isFirst && isAutoApkDownload()) {
      // Set already here, because `installLatestApk` asks the server first, and a second call in
      // that time would start another download.
      state.dlStartedCode = state.remoteCode;
      void gate.installLatestApk();
    } else if (state.required) showApkRequiredPrompt();
    else if (isFirst) showApkUpdatePrompt();
  }

  async function prompt(): Promise<void> {
    // Only a required build goes on to the prompts from here. The dots are painted in either case,
    // since the check may have found an optional one.
    if (await gate.resolveApkRequired({ force: true })) offerOrAutoApk();
    window.LmrProfileCenter?.paintUpdateDots();
  }

  return {
    isAutoApkDownload,
    setAutoApkDownload(on: boolean): void {
      writeText(AUTO_APK_KEY, on ? '1' : '0');
      // Also for the package that has been offered already.
      forgetOffers();
    },
    offerOrAutoApk,
    promptApkIfRequired(): void {
      // Skipped while the device says it is offline, as the check needs the server.
      if (isNativeApp() && navigator.onLine !== false) void prompt();
    },
    showApkRequiredPrompt,
    // Does nothing if the demand was never created.
    hideApkRequiredPrompt: (): void => demand?.close(),
  };
}
