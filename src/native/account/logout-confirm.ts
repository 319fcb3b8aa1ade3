/** "确定要退出登录吗？" */

import { element } from '../../kernel/element';
import { emitPageEvent } from '../../kernel/page-events';
import { createDialogLayer } from '../layers/dialog-layer';

export interface LogoutConfirm {
  show(): void;
  hide(): void;
  /** Signs out; `onDone` follows whatever the server says. */
  confirm(onDone?: () => void): void;
}

export function createLogoutConfirm(): LogoutConfirm {
  const layer = createDialogLayer(element('logoutConfirmDialog')!, 'logout-confirm');
  const hide = () => void layer.hide();

  function confirm(onDone?: () => void): void {
    hide();
    // Their work may have sounded on behind the question.
    void window.LumoraSync?.flushOutbox();
    const leaving = window.LmrNativeAuth!.logout();
    leaving.catch(() => {}).then(onDone);
  }

  function show(): void {
    // While the user still thinks it over, their library goes up in their name.
    void window.LumoraSync?.flushOutbox();
    layer.show();
  }

  element('logoutConfirmCancel')?.addEventListener('click', hide);
  element('logoutConfirmOverlay')?.addEventListener('click', hide);
  element('logoutConfirmOk')?.addEventListener('click', () => {
    confirm(() => emitPageEvent('lumora-auth-changed'));
  });

  return { show, hide, confirm };
}
