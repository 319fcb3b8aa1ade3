/*
 * Keeps copies of works on the phone: downloads the current one, shows on the player's button
 * whether it has a copy, and lists the copies in the settings with a way to delete each. The
 * copies themselves belong to `window.LumoraAudioCache`, and what is on screen is read from it
 * anew after each change. A finished download or deletion therefore refreshes the list, and the
 * button where it concerns the current work. Without that cache the button and the list stay as
 * they are.
 */
import { html, toElement } from '../kernel/html';
import { renewRows } from '../kernel/renew-children';
import { sentenceOf } from '../kernel/request/message-of';
import { createSharedRuns } from '../kernel/request/shared-runs';
import { toast } from '../kernel/toast';
import { idOf, sameWork, type WorkTrack } from '../kernel/work';
import { byId, type Hub } from './hub-box';

export interface OfflineDownload {
  /** Reaches the user also while the phone's own player page lies over the app. */
  playerOverlayToast(text: string): void;
  updateDownloadButton(track: WorkTrack | null): void;
  downloadCurrentTrack(): Promise<void>;
  /** The list of downloaded works in the settings. */
  refreshOfflinePanel(): Promise<void>;
}

export function offlineDownload(hub: Hub): OfflineDownload {
  // Looked up at each use, so it may also be installed after this part.
  const copies = () => window.LumoraAudioCache;
  // Runs are shared by work id: a second tap joins the transfer under way, while another work gets
  // its own.
  const sharedDownloads = createSharedRuns<void>();

  function playerOverlayToast(text: string): void {
    toast(text);
    const app = window.LumoraNativeApp;
    if (app?.isNativePlayerUiOpen()) app.overlayToast(text);
  }

  async function updateDownloadButton(track: WorkTrack | null): Promise<void> {
    if (!track || !idOf(track) || !copies()) return;
    // A phone without a database has no copies.
    const downloaded = await copies()!
      .isCached(track.id)
      .catch(() => false);
    // The player may have gone on to another work during the wait, and this answer would then mark
    // the wrong one.
    if (hub.player.track && !sameWork(hub.player.track, track)) return;
    const button = byId('full-btn-download');
    button?.classList.toggle('is-on', downloaded);
    if (button) button.title = downloaded ? '已下载' : '下载到本地';
    window.LumoraNativeApp?.setNativeActionChrome({ downloaded });
  }

  async function downloadCurrentTrack(): Promise<void> {
    const { track } = hub.player;
    if (!track || !idOf(track)) return playerOverlayToast('请先播放作品');
    if (!copies()) return playerOverlayToast('当前不能下载');
    // Only a plain false stops it. Where there is no app the answer is undefined, and the download
    // goes on.
    if (window.LumoraNativeApp?.canCacheAudio() === false) return playerOverlayToast('请先登录后再缓存');
    await sharedDownloads(idOf(track), () => download(track));
  }

  // Failures end here as a sentence for the user, so whoever shares the run doesn't get a
  // rejection.
  async function download(track: WorkTrack): Promise<void> {
    try {
      if (await copies()!.isCached(track.id)) return playerOverlayToast('该作品已下载');
      playerOverlayToast('正在下载…');
      await copies()!.downloadTrack(track);
      playerOverlayToast('下载完成');
      // `track` is the work that was downloaded; if another one plays by now, the button is left
      // alone.
      await Promise.all([updateDownloadButton(track), refreshOfflinePanel()]);
    } catch (error) {
      playerOverlayToast(sentenceOf(error, '下载失败'));
    }
  }

  async function refreshOfflinePanel(): Promise<void> {
    const list = byId('offline-cache-list');
    const panel = byId('offline-panel');
    if (!list || !panel || !copies()) return;
    panel.hidden = false;
    const wifiOnly = byId<HTMLInputElement>('offline-wifi-only');
    if (wifiOnly) wifiOnly.checked = copies()!.getWifiOnly();
    const kept = await copies()!
      .listCached()
      .catch(() => null);
    // Null is a list that couldn't be read: the old rows stay. An empty list goes on and shows the
    // empty state.
    if (!kept) return;
    const meta = byId('offline-cache-meta');
    if (meta) meta.textContent = `已缓存 ${kept.length} 首`;
    const rows = kept.map(({ work_id, title }) => {
      const row = toElement(html`
        <li class="offline-cache-item lmr-settings-row">
          <span class="lmr-cut">${title || `作品 ${work_id}`}</span>
          <span class="lmr-settings-row-value"><button class="btn-ghost btn-sm" type="button" data-id="${work_id}">删除</button></span>
        </li>`);
      // The listener holds nothing but the id, so a row that stays on the page through a refresh
      // still deletes its own work.
      row.querySelector('button')!.addEventListener('click', () => void remove(work_id));
      return row;
    });
    list.classList.toggle('lmr-settings-card', rows.length > 0);
    renewRows(list, rows.length ? rows : [toElement(html`<li class="empty-state">暂无离线音频</li>`)]);
  }

  async function remove(workId: string): Promise<void> {
    try {
      await copies()!.removeTrack(workId);
    } catch (error) {
      // The copy is still there, so its row stays and nothing is announced.
      return console.warn('The copy was not deleted', error);
    }
    toast('已删除缓存');
    await refreshOfflinePanel();
    // Just the current work has its mark on the button.
    if (idOf(hub.player.track) === workId) await updateDownloadButton(hub.player.track);
  }

  return {
    playerOverlayToast,
    // Callers don't wait for the button, so the promise is dropped here.
    updateDownloadButton: track => void updateDownloadButton(track),
    downloadCurrentTrack,
    refreshOfflinePanel,
  };
}

export function bindOfflinePanel(hub: Hub): void {
  byId('btn-settings-playback')?.addEventListener('click', () => void hub.refreshOfflinePanel());
  const wifiOnly = byId<HTMLInputElement>('offline-wifi-only');
  // Setting `checked` from code fires no change event, so showing the stored choice in
  // `refreshOfflinePanel` doesn't write it back.
  wifiOnly?.addEventListener('change', () => window.LumoraAudioCache?.setWifiOnly(wifiOnly.checked));
}
