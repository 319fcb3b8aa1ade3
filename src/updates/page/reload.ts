/** From an update on the phone to the page that runs it. The reload is always the user's decision. */

import { html, toElement } from '../../kernel/html';
import { isNativeApp, nativePlugin } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { withinOrNull } from '../../kernel/request/within';
import { writeText } from '../../kernel/storage/storage';
import { HOLD_PLAY_KEY, UPDATED_KEY } from '../../kernel/storage/stored-keys';
import { toast } from '../../kernel/toast';
import { createDialog, type Dialog } from '../dialog';
import type { OtaEntry } from '../outcome';
import { isRunningFromOtaDir, toAbsoluteAppEntryUrl } from '../places';
import { isFirstOffer, RELOAD_TRY_KEY, storedRevision, writeRecord } from '../records';
import { diskRevision, revNum, runningRevision } from '../revision';
import type { PageRevision } from './page-revision';

const BANNER = 'lmr-ota-refresh-banner';
const BANNER_MS = 5000;
const PAUSE_MS = 300;

/** The next page would take a sounding engine for the user's wish to listen. */
async function silenceEngine(): Promise<void> {
  const engine = nativePlugin('LumoraPlayback');
  const pausing = engine?.pause?.();
  void Promise.allSettled([engine?.setQueueLive?.({ live: false }), engine?.removeAllListeners?.()]);
  await withinOrNull(PAUSE_MS, pausing);
}

const isSettingsInView = () => !document.hidden && window.LmrLayers!.top()?.key === 'profile-settings';

export function createReload(page: PageRevision, refreshBuildInfoUi: () => void) {
  let dialog: Dialog | undefined;
  let banner: HTMLElement | undefined;
  let bannerTimer = 0;

  const wantedRevision = () => revNum(page.readNeedReload()?.revision);

  function hideOtaRefreshBanner(): void {
    if (banner) banner.hidden = true;
  }

  function showOtaErrorBanner(detail = ''): void {
    if (!isNativeApp()) return;
    banner ??= document.body.appendChild(
      toElement(
        html`<div id="${BANNER}" class="lmr-toast ${BANNER}" role="status"><span class="${BANNER}__text"></span></div>`,
      ),
    );
    banner.firstElementChild!.textContent = detail.includes('zip-then-dir')
      ? '更新未完成，可稍后再试'
      : '检查更新失败，下次启动会再试';
    banner.dataset.lmrOtaError = detail || '1';
    banner.hidden = false;
    clearTimeout(bannerTimer);
    bannerTimer = window.setTimeout(hideOtaRefreshBanner, BANNER_MS);
  }

  function reloadAppliedOta({ from = '' } = {}): void {
    if (!isNativeApp()) return;
    if (window.LmrFullPlayerView?.active?.holdsTake()) return void toast('正在保存录音');
    const boot = runningRevision();
    if (!page.hasPendingOtaReload()) {
      const reason = boot ? 'no-pending' : 'blocked-unknown-boot';
      probe('profile.ota-refresh', {
        reason,
        key: `blocked-${from || 'tap'}`,
        boot,
        applied: storedRevision(),
        from,
      });
      return;
    }
    const address = toAbsoluteAppEntryUrl(page.readNeedReload()?.entryUrl);
    const rev = wantedRevision();
    window.LmrOverlayStack!.rememberResumeTab('profile');
    for (const key of [UPDATED_KEY, HOLD_PLAY_KEY]) writeText(key, '1', 'session');
    document.documentElement.classList.add('lmr-ota-refresh-hold');
    const tap =
      from === 'settings-tap'
        ? { reason: 'check-update', key: 'check-update' }
        : { reason: 'tap', key: 'refresh' };
    probe('profile.ota-refresh', { ...tap, rev, stay: 'profile', skipSplash: 1, hold: 1, pending: 1 });
    void silenceEngine().finally(() => {
      // Last, or this page would take its own try for one that got stuck.
      writeRecord(RELOAD_TRY_KEY, { rev, boot });
      location.replace(address);
    });
  }

  function buildDialog(): Dialog {
    probe('ota.refresh-banner', {
      reason: 'show',
      key: 'refresh-show',
      rev: wantedRevision(),
      boot: runningRevision(),
    });
    return createDialog({
      id: 'lmr-ota-reload-dialog',
      title: '有新内容',
      text: '刷新后即可使用',
      buttons: html`
        <button class="btn-ghost" type="button" data-lmr-ota="cancel">取消</button>
        <button class="btn-primary" type="button" data-lmr-ota="ok">刷新</button>`,
      onAgree() {
        probe('ota.refresh-banner', { reason: 'tap', key: 'refresh-tap', rev: wantedRevision() });
        reloadAppliedOta({ from: 'banner-tap' });
      },
    });
  }

  function offerReload(): void {
    const [want, boot, disk] = [wantedRevision(), runningRevision(), diskRevision()];
    const facts = {
      want,
      boot,
      disk,
      applied: storedRevision(),
      thisSession: flag(page.hasAppliedThisSession()),
    };
    probe('ota.dialog.show', { reason: 'show', key: `dlg-${want}-${boot}`, ...facts });
    const stack = new Error().stack?.split(/\n\s*/).slice(1, 4).join('|').slice(0, 240);
    probe('ota.dialog.reveal', { reason: 'reveal', key: `reveal-${disk}`, boot, stack });
    hideOtaRefreshBanner();
    dialog ??= buildDialog();
    dialog.open();
  }

  function applyOtaDiskStay(result: OtaEntry, from: string): void {
    if (window.LmrShellOtaStay)
      window.LmrShellOtaStay.applyOtaDiskStay({ ...page, refreshBuildInfoUi }, result, from);
    else toast('请更新 App');
  }

  /** `reloadAfter`: the user has asked for the update in the settings, and perhaps waits for it there. */
  function stageOtaHotReload(result: OtaEntry, from: string, reloadAfter = false): void {
    const shell = window.LmrNativeApk!;
    const { required, optional } = shell.apkGate;
    const waiting = { pending: flag(page.hasPendingOtaReload()), needReload: flag(page.readNeedReload()) };
    probe('ota.stage.probe', {
      reason: 'stage',
      from,
      required: flag(required),
      optional: flag(optional),
      hasGate: 1,
      ...waiting,
    });
    if (required || optional) {
      // A new shell goes before new content.
      shell.offerOrAutoApk();
      if (from !== 'settings-tap') return;
    }
    const isThisPage = !result.didDownload && (result.source === 'ota') === isRunningFromOtaDir();
    if (isThisPage) page.adoptPageBootRevision(result.revision);
    applyOtaDiskStay(result, from);
    if (!isNativeApp() || !page.hasPendingOtaReload()) return;
    if (reloadAfter && isSettingsInView()) reloadAppliedOta({ from });
    else if (isFirstOffer('bundle', wantedRevision())) offerReload();
  }

  return { stageOtaHotReload, applyOtaDiskStay, reloadAppliedOta, showOtaErrorBanner, hideOtaRefreshBanner };
}
