/** Nobody signs in or registers without having agreed to the terms, once for as long as the page lives. */
import { element } from '../../kernel/element';
import { html, toElement } from '../../kernel/html';
import { createDialogLayer } from '../layers/dialog-layer';
import { openLegalPage } from './legal-page';
import type { LoginVeil } from './login-veil';

export interface Agreement {
  given(): boolean;
  /** Runs it at once, or after "同意". */
  require(proceed: () => void): void;
  /** Closes the question unanswered. */
  hide(): void;
}

const ROW = html`
  <label class="login-agree">
    <input id="loginAgreeCheck" class="lmr-check" type="checkbox">
    <span>我已阅读并同意<a href="#" data-legal="terms.php" data-title="用户协议">《用户协议》</a>和<a href="#" data-legal="privacy.php" data-title="隐私政策">《隐私政策》</a></span>
  </label>`;

function openLegalOnTap(host: HTMLElement): void {
  host.addEventListener('click', event => {
    // A tap may land on text or on the link itself, hence `closest`. Taps elsewhere return early
    // and keep their default, so the label still toggles the tick.
    const link = (event.target as Element).closest<HTMLElement>('[data-legal]');
    if (!link) return;
    event.preventDefault();
    openLegalPage(link.dataset['title']!, link.dataset['legal']!);
  });
}

/**
 * Puts the tick row into the box and wires the question dialog. The tick is the one record of
 * consent: `given` reads it and "同意" sets it, so a user who ticks the row by hand is never asked.
 */
export function createAgreement(box: HTMLElement, veil: LoginVeil): Agreement {
  const dialog = element('loginAgreeDialog')!;
  const row = toElement(ROW);
  const tick = row.querySelector('input')!;
  const layer = createDialogLayer(dialog, 'login-agree', {
    onHide() {
      waiting = null;
    },
  });
  const hide = () => void layer.hide();
  let waiting: (() => void) | null = null;

  box.append(row);
  openLegalOnTap(row);
  openLegalOnTap(dialog);
  element('loginAgreeDialogCancel')?.addEventListener('click', hide);
  element('loginAgreeDialogOverlay')?.addEventListener('click', hide);
  element('loginAgreeDialogOk')?.addEventListener('click', () => {
    // Must be read before `hide`, whose `onHide` sets `waiting` to null; read afterwards, the
    // consent would be given and nothing would run. The tick is set first, so `given` is true by
    // the time `proceed` runs.
    const proceed = waiting;
    veil.show();
    tick.checked = true;
    hide();
    proceed?.();
  });

  return {
    given: () => tick.checked,
    hide,
    require(proceed) {
      if (tick.checked) return proceed();
      waiting = proceed;
      veil.preload();
      layer.show();
    },
  };
}
