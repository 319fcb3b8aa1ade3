/** In a browser the address names the tab, so that a reload and a shared link lead to it. */
import { onceHistoryRests } from '../kernel/history/history-steps';
import { isNativeApp } from '../kernel/native-bridge';
import { probe } from '../kernel/probe';
import { readText, writeText } from '../kernel/storage/storage';
import { TAB_KEY } from '../kernel/storage/stored-keys';

const KEPT = ['home', 'moments', 'discover', 'profile'];
const LOGIN_HASHES = ['#login', '#register', '#login-sms', '#reset'];

export function persistWebTab(tab: string): void {
  if (isNativeApp() || !KEPT.includes(tab)) return;
  writeText(TAB_KEY, tab, 'session');
  // A layer that closes steps back first; its entry must not take the new address with it.
  onceHistoryRests(() => {
    if (LOGIN_HASHES.includes(location.hash)) return;
    const address = location.pathname + location.search + (tab === 'home' ? '' : `#${tab}`);
    if (address !== location.pathname + location.search + location.hash) {
      history.replaceState(null, '', address);
    }
  });
}

export function readPersistedWebTab(): string {
  if (isNativeApp()) return '';
  const kept = [location.hash.slice(1), readText(TAB_KEY, '', 'session')];
  return kept.find(tab => KEPT.includes(tab)) ?? '';
}

export function reportTabRestore(tab: string): void {
  probe('web.tab-restore', {
    reason: 'ok',
    tab,
    native: isNativeApp() ? 1 : 0,
    hold: document.documentElement.classList.contains('lmr-web-tab-hold') ? 1 : 0,
    key: 'boot',
  });
}
