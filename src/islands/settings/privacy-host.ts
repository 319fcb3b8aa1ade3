/*
 * Installs the privacy card, whose one row concerns private messages.
 */
import { installCard } from './settings-row';

installCard({
  name: 'Privacy',
  classic: 'privacy-legacy-card',
  stateCell: 'dm-allow-state',
  rows: [['btn-dm-allow', 'openDm', '谁可以给我发私信', 'privacy-view-dm-state']],
});
