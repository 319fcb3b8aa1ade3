/** Asks the owner before the beta line becomes the stable one. */
import { neededElement } from '../../kernel/element';
import { onAccountChange } from '../../kernel/page-events';
import { NO_NETWORK } from '../../kernel/request/request';
import { toast } from '../../kernel/toast';
import { fetchNewestManifest, OTA_HOT_UPDATE_TIMEOUT_MS } from '../manifest';
import { anyVersionLine, revNum, runningRevision } from '../revision';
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
    // Reached only when the call itself throws; a page that fails to load afterwards isn't noticed
    // here.
    reportPromotion('reload-fail', { message: '刷新失败' });
  }
}

/**
 * Wires the dialog once and offers it on window. The state lives in this closure: busy locks the
 * dialog while the server is asked or works, and asked is the revision that a confirmation stands
 * for.
 */
export function installReleaseDialog(): void {
  const dialog = part('modal');
  let busy = false;
  /** The revision that the question names: at first the one that the owner runs, and so has tried. */
  let asked = 0;

  // An empty text hides the line. While the dialog is closed, a text is shown as a toast too, so
  // that the result isn't lost.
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
    // A disabled button can't keep the focus, and the Escape listener hears only keys pressed
    // inside the dialog.
    dialog.focus();
  }

  function ask(revision: number): void {
    asked = revision;
    const line = anyVersionLine(window.LmrNativeApk!.getAboutDualVersions().betaName, revision);
    part('revision').textContent = `内测版本 ${line}`;
  }

  /** Who has closed the dialog meanwhile is doing something else, or listens. */
  function finish(): void {
    // Reloading would stop what is playing, so the page reloads only for an owner who still has
    // the dialog open and isn't listening. Otherwise the dialog is closed first, which makes
    // setMsg show its text as a toast.
    if (isOpen() && !window.__lmrMiniCore?.wantsPlaying()) return reload();
    close();
    setBusy(false);
    setMsg(DONE);
  }

  const isOpen = () => window.LmrLayers!.isOpen(STACK_KEY);
  const close = () => void window.LmrLayers!.close(STACK_KEY);

  function cancel(): void {
    // Once the server is at work, closing through here would look like a refusal that never took
    // place.
    if (busy) return;
    reportPromotion('denied', { via: 'overlay' });
    close();
  }

  function open(): void {
    if (busy || isOpen()) return;
    setMsg('');
    // Without a known running revision, the beta revision that the shell reports is asked about.
    ask(runningRevision() || revNum(window.LmrNativeApk!.getAboutDualVersions().betaOta));
    // The bar may still show the last promotion. It is optional here, and confirm tells the owner
    // when it is missing.
    window.LmrReleasePromoteBar?.reset();
    window.LmrLayers!.open({ key: STACK_KEY, kind: 'dialog', element: dialog });
    reportPromotion('hold', { via: 'overlay', n: 1 });
  }

  /** The server promotes whatever is the newest by then. */
  async function isAskedNewest(): Promise<boolean> {
    setBusy(true);
    const newest = await fetchNewestManifest(OTA_HOT_UPDATE_TIMEOUT_MS).catch(() => null);
    setBusy(false);
    // The owner may have closed the dialog during the fetch, and a late answer must not promote
    // anything then.
    if (!isOpen()) return false;
    const revision = revNum(newest?.revision);
    if (revision && revision === asked) return true;
    // If 12 was asked and the newest is 13, the question now names 13 and this tap promotes
    // nothing. The owner has to confirm again, and the check runs anew.
    if (revision) ask(revision);
    setMsg(revision ? '内测版本有变化，请核对' : NO_NETWORK);
    return false;
  }

  async function confirm(): Promise<void> {
    const bar = window.LmrReleasePromoteBar;
    if (!bar) {
      setMsg(NO_BAR);
      // Without the bar's script there is no code to run the promotion, so the tap ends with a
      // message.
      reportPromotion('bar', { message: NO_BAR });
    } else if (await isAskedNewest()) void bar.run({ setMsg, setBusy, reload: finish });
  }

  dialog.addEventListener('keydown', ({ key }) => key === 'Escape' && cancel());
  part('cancel').addEventListener('click', cancel);
  part('ok').addEventListener('click', confirm);
  // A question put to one account must not stay open for the next.
  onAccountChange(close);
  window.LmrReleasePromoteDialog = { open };
}
