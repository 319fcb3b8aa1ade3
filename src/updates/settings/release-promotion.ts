/** The row from which the owner makes the beta line the stable one. The server tests the right again. */
import { isOwner, viewerLevel } from '../../kernel/account';
import { neededElement } from '../../kernel/element';
import { loadScript } from '../../kernel/load-script';
import { toast } from '../../kernel/toast';
import { reportPromotion } from './release-report';

const NOT_LOADED = '确认框未载入';

async function askOwner(row: HTMLElement): Promise<void> {
  // A row that looks plain still takes taps, so the right is tested at the tap.
  if (!isOwner()) {
    reportPromotion('denied', { via: 'click', level: viewerLevel() });
    return toast('仅站长可转正式版');
  }
  // A failed load isn't handled here; the missing dialog object below shows it.
  await loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}release-dialog.js`).catch(() => {});
  // Loading takes time, in which the account may have changed or the page with the row been left.
  if (!isOwner() || row.closest('[hidden]')) return;
  if (window.LmrReleasePromoteDialog) return window.LmrReleasePromoteDialog.open();
  reportPromotion('dialog', { via: 'overlay', message: NOT_LOADED });
  toast(NOT_LOADED);
}

export function installReleasePromotion(): void {
  const row = neededElement('about-row-stable');
  row.addEventListener('click', () => void askOwner(row));
  // The owner may change while the app runs, so the look of the row is settled at each opening of
  // the About page.
  neededElement('btn-about-app').addEventListener('click', () =>
    row.classList.toggle('lmr-settings-row--static', !isOwner()),
  );
}
