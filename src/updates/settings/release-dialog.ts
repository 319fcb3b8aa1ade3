/** Asks the owner before the beta line becomes the stable one. */
import { neededElement } from '../../kernel/element';
import { onAccountChange } from '../../kernel/page-events';
import { toast } from '../../kernel/toast';
import { reportPromotion } from './release-report';

declare global {
  interface Window {
    LmrReleasePromoteDialog?: { open(): void };
  }
}

const STACK_KEY = 'promote-stable';
const NO_BAR = '进度条未载入';
const DONE = '已转为正式版';

const part = <T extends HTMLElement>(name: string) => neededElement<T>(`promote-stable-${name}`);

function reload(): void {
  try {
    location.reload();
  } catch {
    reportPromotion('reload-fail', { message: '刷新失败' });
  }
}

export function installReleaseDialog(): void {
  const dialog = part('modal');
  let busy = false;

  function setMsg(text: string): void {
    part('msg').textContent = text;
    part('msg').hidden = !text;
    // Back closes the dialog while the server works on.
    if (text && !isOpen()) toast(text);
  }

  function setBusy(on: boolean): void {
    busy = on;
    for (const name of ['ok', 'cancel']) part<HTMLButtonElement>(name).disabled = on;
    part('ok').parentElement!.hidden = on;
    dialog.focus();
  }

  /** Who has closed the dialog meanwhile is doing something else, or listens. */
  function finish(): void {
    if (isOpen() && !window.__lmrMiniCore?.wantsPlaying()) return reload();
    close();
    setBusy(false);
    setMsg(DONE);
  }

  const isOpen = () => window.LmrLayers!.isOpen(STACK_KEY);
  const close = () => void window.LmrLayers!.close(STACK_KEY);

  function cancel(): void {
    if (busy) return;
    reportPromotion('denied', { via: 'overlay' });
    close();
  }

  function open(): void {
    if (busy || isOpen()) return;
    setMsg('');
    window.LmrReleasePromoteBar?.reset();
    window.LmrLayers!.open({ key: STACK_KEY, kind: 'dialog', element: dialog });
    reportPromotion('hold', { via: 'overlay', n: 1 });
  }

  function confirm(): void {
    if (window.LmrReleasePromoteBar)
      return void window.LmrReleasePromoteBar.run({ setMsg, setBusy, reload: finish });
    setMsg(NO_BAR);
    reportPromotion('bar', { message: NO_BAR });
  }

  dialog.addEventListener('keydown', ({ key }) => key === 'Escape' && cancel());
  part('cancel').addEventListener('click', cancel);
  part('ok').addEventListener('click', confirm);
  onAccountChange(close);
  window.LmrReleasePromoteDialog = { open };
}
