/** "通知": whether the app may notify its user, and the way to the phone's own settings. */
import { declareIsland, feedIsland } from '../kernel/open-island';
import { toast } from '../kernel/toast';
import { onTap, write } from '../native/account/form-parts';
import { bindOverlay, isOverlayOpen } from '../native/layers/profile-pages';

/**
 * Shows whether notifications are allowed and leads to the phone's settings. The state is asked
 * for when the page opens, and again when the app comes back into view with the page still open.
 * One label goes to both rows and to the island.
 */
const ISLAND = { key: 'lmr-view-notify', script: 'notify-host', host: 'LmrViewNotifyHost' };
const PAGE = 'profile-notify';
const ONLY_APP = '仅 App';

async function paintStates(): Promise<void> {
  const { enabled, noApi } = await window.LmrNativeNotify!.notificationPermissionState();
  // A missing API is looked at first, so enabled has no say there.
  const label = noApi ? ONLY_APP : enabled ? '已开启' : '未开启';
  for (const place of ['bar', 'lock']) write(`notify-${place}-state`, label);
  // Without a bridge the call gives undefined, which counts as not painted, and feedIsland gets
  // the painter instead.
  const paintIsland = () => window.LmrViewNotifyBridge?.setState(label) === true;
  if (!paintIsland()) void feedIsland(ISLAND, paintIsland);
}

async function openPhoneSettings(): Promise<void> {
  // A falsy answer means that the settings didn't open, and the user is told why.
  if (!(await window.LmrNativeNotify!.openNotificationSettings())) toast(ONLY_APP);
}

export function bindNotificationSettings(): void {
  declareIsland({ key: ISLAND.key, label: '设置通知', file: 'notify-island', defaultOn: true });
  bindOverlay('btn-settings-notify', PAGE, () => void paintStates());
  for (const place of ['bar', 'lock']) onTap(`btn-notify-${place}`, () => void openPhoneSettings());
  // The user may have changed it in the phone's settings meanwhile.
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden && isOverlayOpen(PAGE)) void paintStates();
  });
}
