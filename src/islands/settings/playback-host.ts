import { installCard } from './settings-row';

installCard({
  name: 'Playback',
  classic: 'playback-legacy-card',
  stateCell: 'progress-keep-state',
  rows: [['progress-keep-row', '播放进度', 'playback-view-keep-state']],
});
