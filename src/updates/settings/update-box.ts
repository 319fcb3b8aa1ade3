/** The box at the foot of the settings: a download's progress, or the button that starts what was downloaded. */
import { clamp } from '../../kernel/clamp';
import { html, paint } from '../../kernel/html';
import { probe } from '../../kernel/probe';
import type { DownloadProgress } from '../page/download-progress';

const BOX = 'lmr-settings-ota-progress';

/**
 * Looks the box up once, so it must be in the page by now; without it the three methods do
 * nothing.
 */
export function createUpdateBox() {
  const box = document.getElementById(BOX);
  let reported = '';

  return {
    element: box,
    hide(): void {
      if (!box) return;
      box.hidden = true;
      // The button has to go as well. showReload returns early when it finds one, and would
      // otherwise leave the box hidden.
      box.replaceChildren();
    },
    showReload(): void {
      // Painting it again would take the button from under the finger.
      if (!box || box.querySelector('button')) return;
      paint(
        box,
        html`
        <span class="lmr-app-build-info__reload-text">已更新，点击刷新后生效</span>
        <button class="btn-primary btn-sm lmr-app-build-info__reload-btn" type="button" data-lmr-ota-reload>刷新</button>`,
      );
      box.hidden = false;
    },
    showDownload({ pct, phase, revision }: DownloadProgress): void {
      if (!box) return;
      // A share that isn't a number counts as 0, and one outside the range is brought to 0 or 100.
      const share = clamp(Math.trunc(pct) || 0, 0, 100);
      // Progress is reported in quarters: 63.9 is cut to 63, and 63 - 13 gives the key "…:50". The
      // next report comes at 75 or when the phase changes.
      const key = `${phase}:${share - (share % 25)}`;
      if (key !== reported)
        probe('ota-download.profile-progress', { reason: 'show', key, pct: share, phase, rev: revision });
      // Only the last key is kept, so a second download that starts again from 0 is reported anew.
      reported = key;
      paint(
        box,
        html`
        <span class="lmr-app-build-info__ota-dl-text">有更新，正在下载</span>
        <div class="lmr-progress lmr-app-build-info__ota-bar" role="progressbar" aria-label="下载进度" aria-valuemin="0" aria-valuemax="100" aria-valuenow="${share}">
          <i class="lmr-app-build-info__ota-bar-fill" style="width: ${share}%"></i>
        </div>`,
      );
      box.hidden = false;
    },
  };
}
