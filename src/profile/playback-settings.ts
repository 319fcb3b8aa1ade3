/** "播放" in the settings. The row for play positions belongs to the library. */
import { isStaff } from '../kernel/account';
import { onAccountChange } from '../kernel/page-events';
import { flag, probe } from '../kernel/probe';
import { bindOverlay, isOverlayOpen } from '../native/layers/profile-pages';
import { bindPreferenceChart } from './statistics/preference-chart';

/**
 * Runs the playback page of the settings. The likes row shows for staff only, and is brought up to
 * date at the start, on each opening and on an account change. Opening also pins the kept
 * progress, where that is available, and reports what is visible.
 */
const PAGE = 'profile-playback';

function syncLikesRow(): void {
  document.getElementById('btn-settings-likes')?.toggleAttribute('hidden', !isStaff());
}

function onOpen(): void {
  syncLikesRow();
  window.LmrProgressKeep?.pin();
  probe('settings.playback', { via: 'click', reason: 'ok', key: 'playback' });
  const shown = isOverlayOpen(PAGE);
  const seen = { reason: shown ? 'ok' : 'fail', overlayV: flag(shown), likesV: flag(isStaff()) };
  // The same outcome goes out twice, once under each via.
  for (const via of ['overlay', 'js']) probe('settings.playback', { via, key: 'playback', ...seen });
}

export function initPlaybackSettings(): void {
  bindOverlay('btn-settings-playback', PAGE, onOpen);
  bindPreferenceChart();
  syncLikesRow();
  onAccountChange(syncLikesRow);
}
