/** The classic side of the settings' main list: what its rows show, and what they may ask for. */
import { allowOnly, createChannel, notAllowed, press, textIn } from '../bridging';

export const OVERLAY = 'profile-settings-overlay';
export const UPDATE = 'btn-check-update';
export const AUTO_APK = 'btn-auto-apk';
const ADMIN = 'btn-settings-admin';

/** The classic button, the row's text and action, and its icon. Without one the text stands in the middle. */
export type Row = [button: string, label: string, icon?: string];

export const CARDS: Row[][] = [
  [
    ['btn-settings-account', '账号与安全', 'shield'],
    [UPDATE, '检查更新', 'refresh'],
    [AUTO_APK, '自动下载最新安装包', 'download'],
    ['btn-settings-notify', '通知', 'bell'],
    ['btn-settings-playback', '播放', 'headphones'],
  ],
  [
    ['btn-about-app', '关于Lumora', 'info'],
    ['btn-contact-us', '联系我们', 'mail'],
    ['btn-settings-privacy', '隐私', 'lock'],
  ],
  [[ADMIN, '管理', 'users']],
  [
    ['btn-switch-account', '切换账号'],
    ['btn-logout', '退出登录'],
  ],
];

export interface SettingsMainSnapshot {
  revision: string;
  /** Null where the phone has no such setting. */
  autoApk?: boolean | null;
  canAdmin?: boolean;
  /** The classic buttons that don't show, such as a guest's "退出登录". */
  absent?: string[];
  /** The classes of the update dots that show. */
  dots?: string[];
}

export interface SettingsMainBridge {
  snapshot(): SettingsMainSnapshot;
  invoke(name: string): unknown;
  /** "change": the snapshot is another now. */
  subscribe?(event: string, listener: (payload: unknown) => void): () => void;
}

const isShown = (id: string) => document.getElementById(id)?.closest(`[hidden]:not(#${OVERLAY})`) === null;

export function readAutoApkState() {
  const enabled = window.LmrNativeApk?.isAutoApkDownload();
  if (enabled === undefined) return { supported: false, enabled: false, label: '不支持' };
  return { supported: true, enabled, label: enabled ? '开' : '关' };
}

export function readAutoApk(): boolean | null {
  const { supported, enabled } = readAutoApkState();
  return supported ? enabled : null;
}

const snapshot = (): SettingsMainSnapshot => ({
  revision: textIn('check-update-rev').trim(),
  autoApk: readAutoApk(),
  canAdmin: isShown(ADMIN),
  absent: CARDS.flat().flatMap(([id]) => (isShown(id) ? [] : id)),
  dots: [...document.querySelectorAll(`#${UPDATE} .lmr-update-dot:not([hidden])`)].map(dot => dot.className),
});

const openRow =
  ([id, label]: Row) =>
  () => {
    if (id === ADMIN && !isShown(ADMIN)) throw notAllowed(label);
    if (!press(id)()) throw new Error(`bridge target missing: ${id}`);
    return true;
  };

export function forSettingsMain() {
  const channel = createChannel();
  const invoke = allowOnly({
    ...Object.fromEntries(CARDS.flat().flatMap(row => (row[0] === UPDATE ? [] : [[row[1], openRow(row)]]))),
    // The classic check tells its outcome itself, and the shell's engine applies what it finds.
    checkUpdate: () => ({ hasUpdate: false, notes: press(UPDATE)() ? '已开始检查更新' : '未能检查更新' }),
    applyUpdate: () => ({ started: false, reason: 'native-shell-owns-update' }),
    closePanel: press('profile-settings-close'),
    自动下载最新安装包() {
      const toggled = press(AUTO_APK)();
      const state = readAutoApkState();
      if (state.supported) channel.emit('autoApk', state.enabled);
      return { toggled, ...state };
    },
  });
  return { snapshot, invoke, ...channel };
}
