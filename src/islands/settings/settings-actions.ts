/** The classic side of the settings' main list: what its rows show, and what they may ask for. */
import { allowOnly, createChannel, notAllowed, press, textIn } from '../bridging';

export const OVERLAY = 'profile-settings-overlay';
export const UPDATE = 'btn-check-update';
export const AUTO_APK = 'btn-auto-apk';
const ADMIN = 'btn-settings-admin';

/** Each card is one of the island's. */
export const CLASSIC = `#${OVERLAY} .lmr-scroll > .lmr-settings-card`;

/** A classic row: its button, its text and action, and its icon. Without one the text stands in the middle. */
export interface Row {
  id: string;
  label: string;
  icon?: string;
}

export function rowOf(row: Element): Row {
  const texts = [...row.childNodes].filter(node => node instanceof Text);
  return {
    id: row instanceof HTMLButtonElement ? row.id : row.querySelector('button')!.id,
    label: texts
      .map(({ data }) => data)
      .join('')
      .trim(),
    icon: row.querySelector(':scope > .lmr-i')?.className,
  };
}

const classicCards = (): Row[][] =>
  [...document.querySelectorAll(CLASSIC)].map(card => [...card.children].map(rowOf));

interface SettingsMainSnapshot {
  revision: string;
  /** Null where the phone has no such setting. */
  autoApk?: boolean | null;
  canAdmin?: boolean;
  /** The classic cards without the rows that don't show, such as a guest's "退出登录". */
  cards: Row[][];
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

export const shownCards = () => classicCards().map(card => card.filter(({ id }) => isShown(id)));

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
  cards: shownCards(),
  dots: [...document.querySelectorAll(`#${UPDATE} .lmr-update-dot:not([hidden])`)].map(dot => dot.className),
});

const openRow =
  ({ id, label }: Row) =>
  () => {
    if (id === ADMIN && !isShown(ADMIN)) throw notAllowed(label);
    if (!press(id)()) throw new Error(`bridge target missing: ${id}`);
    return true;
  };

export function forSettingsMain() {
  const channel = createChannel();
  const rows = classicCards()
    .flat()
    .filter(({ id }) => id !== UPDATE);
  const invoke = allowOnly({
    ...Object.fromEntries(rows.map(row => [row.label, openRow(row)])),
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
