/*
 * Installs the playback progress row, which is a single classic row.
 */
import { installCard } from './settings-row';

installCard({
  name: 'Playback',
  classic: 'progress-keep-row',
  isInCard: true,
  stateCell: 'progress-keep-state',
  rows: [['progress-keep-row', 'openKeep', '播放进度', 'playback-view-keep-state']],
});
