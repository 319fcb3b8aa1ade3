/** 账号与安全. The classic code goes on writing into its own card, and the values are copied from there. */
import { allowOnly, follow, press, textIn } from '../bridging';
import { createIsland, publishIsland } from '../island-frame';
import { settingsRow } from './settings-row';

const CARD = '#account-legacy-card';
const AVATAR_ROW = 'change-avatar-link';
/** The classic button, the row's text, and the classic node with its value. */
const ROWS: [button: string, label: string, value?: string][] = [
  [AVATAR_ROW, '头像'],
  ['btn-edit-nickname', '昵称', 'account-nickname-value'],
  ['btn-edit-signature', '签名', 'account-signature-value'],
  ['btn-change-phone', '手机号', 'account-phone-mask'],
  ['btn-change-email', '邮箱', 'account-email-mask'],
  ['change-password-link', '改密码'],
  ['btn-delete-account', '注销账号'],
  ['btn-wx-bind', '微信', 'account-wx-mask'],
];

const shown = (id: string) => document.querySelector(`#${id}:not([hidden])`);

const read = () => ({
  rows: ROWS.filter(([id]) => shown(id)).map(([id, label, value]) => ({
    id,
    label,
    text: value && textIn(value),
  })),
  avatar: shown('account-avatar-preview')?.getAttribute('src') ?? '',
  avatarText: shown('account-avatar-fallback')?.textContent ?? '',
});

const state = window.View!.record(read());
const invoke = allowOnly({ row: (id: string) => press(id)() });

function avatar() {
  if (state.avatar) return <img class="lmr-avatar" src={state.avatar} alt="" />;
  return state.avatarText && <span class="lmr-avatar">{state.avatarText}</span>;
}

const island = createIsland({
  id: 'account',
  classic: CARD,
  onOpen: () => follow(CARD, () => Object.assign(state, read())),
  draw: () => (
    <div class="lmr-settings-card">
      {state.rows.map(({ id, label, text }) =>
        settingsRow(
          id,
          () => invoke('row', id),
          label,
          id === AVATAR_ROW ? avatar() : text && <span class="lmr-cut">{text}</span>,
        ),
      )}
    </div>
  ),
});

publishIsland('Account', island, {
  invoke,
  snapshot: () => ({ active: island.active(), count: island.active() ? state.rows.length : 0 }),
});
