/*
 * Installs the notification card, with a row for the bar and one for the lock screen.
 */
import { installCard } from './settings-row';

installCard({
  name: 'Notify',
  classic: 'notify-legacy-card',
  stateCell: 'notify-bar-state',
  rows: [
    ['btn-notify-bar', 'jumpBar', '通知栏', 'notify-view-bar-state'],
    ['btn-notify-lock', 'jumpLock', '锁屏', 'notify-view-lock-state'],
  ],
});
