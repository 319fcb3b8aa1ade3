/** The phone's own player screen lies above the page, and makes room for the page's layers. */
import type { Layer } from './layers';

/** What the screen calls them. */
const NAMES: Record<string, string> = {
  'mini-queue': 'queue',
  'player-comments': 'comments',
  'player-share': 'share',
  'player-study': 'study',
  'player-mode': 'mode',
  'player-search': 'search',
  'player-follow-rec': 'follow-rec',
  'player-follow-save': 'follow-rec',
  'player-doc-export': 'doc',
  'study-extras': 'extras',
  'random-pick': 'pick',
  'sleep-timer': 'sleep',
  'add-playlist-modal': 'tingdan',
  login: 'login',
};

export function openOverPhone({ kind, key }: Layer, open: () => void): void {
  const app = window.LumoraNativeApp;
  if (kind !== 'stage' && app?.isNativePlayerUiOpen?.()) app.openNativeWebSheet(open, NAMES[key]);
  else open();
}
