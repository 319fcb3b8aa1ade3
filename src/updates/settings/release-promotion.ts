/** The owner makes the beta line the stable one. The server does the work, and tests the right again. */
import { neededElement } from '../../kernel/element';
import { sentenceOf } from '../../kernel/message-of';
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { onAccountChange } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import type { ServerAnswer } from '../../kernel/request';
import { toast } from '../../kernel/toast';
import { isOwner, viewerLevel } from '../../profile/roles';
import { asDialog } from '../dialog';
import { anyVersionLine } from '../revision';
import { type Copied, paintCopied } from './release-progress';

interface Promoted extends ServerAnswer, Copied {
  stable_version_name?: string;
  stable_ota_revision?: string;
}

const STACK_KEY = 'promote-stable';
const POLL_MS = 400;
const SLOW_MS = 8000;
const FAILED = '转正式版失败';

const part = <T extends HTMLElement>(name: string) => neededElement<T>(`promote-stable-${name}`);

function report(reason: string, fields: object): void {
  probe('release.promote', {
    reason,
    key: 'promote',
    n: 0,
    ms: 0,
    httpStatus: 0,
    level: '',
    message: '',
    rev: '',
    ...fields,
  });
}

function setMessage(text: string): void {
  part('msg').textContent = text;
  part('msg').hidden = !text;
}

function newToken(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(32)), byte => (byte % 16).toString(16)).join('');
}

/** Starts the promotion, and paints its progress until the server has answered. */
async function promote(): Promise<Promoted> {
  const { fetchJson } = window.LmrNativeBootstrap!;
  const token = newToken();
  let isRunning = true;
  // A poll that fails leaves the bar as it is.
  const poll = () =>
    fetchJson<Copied>(`api/release-promote-progress.php?token=${token}`).then(
      copied => isRunning && paintCopied(copied),
      () => {},
    );
  const timer = setInterval(poll, POLL_MS);
  paintCopied(null);
  void poll();
  try {
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
    return (
      (await fetchJson<Promoted>('api/release-promote.php', {
        method: 'POST',
        headers,
        body: `token=${token}`,
      })) ?? {}
    );
  } catch (error) {
    return { message: sentenceOf(error, FAILED) };
  } finally {
    isRunning = false;
    clearInterval(timer);
  }
}

function bindPromotion(): void {
  const row = neededElement('about-row-stable');
  const dialog = asDialog(part('modal'), cancel);
  let busy = false;

  function setBusy(on: boolean): void {
    busy = on;
    for (const name of ['ok', 'cancel']) part<HTMLButtonElement>(name).disabled = on;
    part('ok').parentElement!.hidden = on;
    dialog.layer.focus();
  }

  function close(): void {
    dialog.close();
    if (window.LmrOverlayStack?.contains(STACK_KEY)) window.LmrOverlayStack.discard(STACK_KEY);
  }

  function cancel(): void {
    if (busy) return;
    report('denied', { via: 'overlay' });
    close();
  }

  function open(): void {
    if (!isOwner()) {
      report('denied', { via: 'click', level: viewerLevel() });
      toast('仅站长可转正式版');
      return;
    }
    if (busy) return;
    setMessage('');
    part('progress').hidden = true;
    dialog.open();
    window.LmrOverlayStack?.push(STACK_KEY, dialog.close);
    report('hold', { via: 'overlay', n: 1 });
  }

  async function confirm(): Promise<void> {
    const started = Date.now();
    setBusy(true);
    setMessage('');
    report('busy', { n: 1 });
    const answer = await promote();
    const ms = Date.now() - started;
    if (!answer.success) {
      const message = answer.message || FAILED;
      paintCopied(answer);
      setBusy(false);
      // Back closes the dialog while the server works on.
      if (dialog.layer.hidden) toast(message);
      else setMessage(message);
      return report('http', { ms, message });
    }
    const total = answer.total || answer.done;
    paintCopied({ done: total, total });
    const rev = String(answer.stable_ota_revision ?? '');
    const line = anyVersionLine(answer.stable_version_name, rev);
    if (line) neededElement('about-ver-stable').textContent = line;
    report(ms >= SLOW_MS ? 'slow' : 'ok', { n: 1, ms, rev });
    location.reload();
  }

  row.addEventListener('click', open);
  neededElement('btn-about-app').addEventListener('click', () =>
    row.classList.toggle('lmr-settings-row--static', !isOwner()),
  );
  part('cancel').addEventListener('click', cancel);
  part('ok').addEventListener('click', () => void confirm());
  onAccountChange(close);
}

export function installReleasePromotion(): void {
  oncePageParsed(bindPromotion);
}
