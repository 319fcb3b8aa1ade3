/** The way into the pager, which is there before the pager's own script. */

import type { HomeState } from '../home/home-state';
import { loadScript } from '../kernel/load-script';
import { createLatest } from '../kernel/request/latest';
import { toast } from '../kernel/toast';
import type { WorkId } from '../kernel/work';
import { currentCore } from '../player-shell/core/current-core';
import type { VideoFeedItem } from './video-records';

export interface VideoPager {
  open(items: VideoFeedItem[], start?: number | string, fromShare?: boolean): void;
  /** The video of a shared link. */
  openId(id: WorkId): void;
  close(): void;
  isOpen(): boolean;
  /** A key of the earphones or the lock screen, or the sleep timer. False: it doesn't mean a video. */
  press(key: MediaSessionAction): boolean;
  /** The comments have opened or closed over the videos. */
  syncSheets(): void;
}

/** The video page of the home tab, whose feed comes after the first screen. */
export interface HomeVideoShell {
  init(state: HomeState): void;
  loadVideoFeed(reset: boolean): void;
  bindVideoScroll(): void;
}

declare global {
  interface Window {
    LmrVideoPager?: VideoPager;
    LmrHomeVideoShell?: HomeVideoShell;
  }
}

export const FEED_FAILED = '视频加载失败';

export const loadPager = () => loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}video-pager.js`);

export function installVideoPager(): void {
  const latest = createLatest();
  const open: VideoPager['open'] = (...what) => {
    const asks = [latest.begin(), currentCore()!.wishes.begin()];
    const show = () => asks.every(isWanted => isWanted()) && window.__lmrVideoPager?.nav.open(...what);
    // A browser lets the first video sound only within the tap.
    if (window.__lmrVideoPager) show();
    else loadPager().then(show, () => toast(FEED_FAILED));
  };
  window.LmrVideoPager = {
    open,
    openId: id => open([{ id, title: '' }], 0, true),
    close() {
      latest.drop();
      window.__lmrVideoPager?.nav.close();
    },
    isOpen: () => window.__lmrVideoPager?.state.open === true,
    press(key) {
      if (!window.__lmrVideoPager?.state.open) return false;
      window.__lmrVideoPager.playback.press(key);
      return true;
    },
    syncSheets: () => window.__lmrVideoPager?.share.syncSheets(),
  };
}

export function installHomeVideo(): void {
  window.LmrHomeVideoShell = { init() {}, loadVideoFeed() {}, bindVideoScroll() {} };
  window.LmrHomeDoor!.register('home.video', window.LmrHomeVideoShell);
}
