/** One promotion, with a bar of the bytes that the server has copied. */
import { clamp } from '../../kernel/clamp';
import { neededElement } from '../../kernel/element';
import { sentenceOf } from '../../kernel/request/message-of';
import type { ServerAnswer } from '../../kernel/request/request';
import { anyVersionLine } from '../revision';
import { reportPromotion } from './release-report';

interface Copied {
  done?: number | string;
  total?: number | string;
}

interface Promoted extends ServerAnswer, Copied {
  stable_version_name?: string;
  stable_ota_revision?: string;
}

interface DialogHooks {
  setMsg(text: string): void;
  setBusy(on: boolean): void;
  reload(): void;
}

declare global {
  interface Window {
    LmrReleasePromoteBar?: { run: typeof run; reset(): void; paint: typeof paintCopied };
  }
}

const POLL_MS = 400;
const SLOW_MS = 8000;
const FAILED = '转正式版失败';
const KB = 1024;
const MB = KB * KB;

/**
 * Megabytes keep one decimal and kilobytes are rounded: 1572864 gives "1.5 MB", 1536 gives "2 KB",
 * 1023 gives "1023 B".
 */
function size(bytes: number): string {
  if (bytes >= MB) return `${(bytes / MB).toFixed(1)} MB`;
  return bytes >= KB ? `${Math.round(bytes / KB)} KB` : `${bytes} B`;
}

/** Answers the percentage. */
function paintCopied(copied: Copied | null): number {
  // The counts may come as text, or not at all; what isn't a number counts as 0.
  const done = Number(copied?.done) || 0;
  const total = Number(copied?.total) || 0;
  // The share is cut, not rounded, so 100 shows only when all is copied: 1572864 of 2097152 gives
  // 75, and 999 of 1000 gives 99. Without a total it is 0 and the sizes are left out.
  const share = total > 0 ? clamp(Math.trunc((100 * done) / total), 0, 100) : 0;
  neededElement('promote-stable-progress').hidden = false;
  neededElement('promote-stable-bar').setAttribute('aria-valuenow', String(share));
  neededElement('promote-stable-bar-fill').style.width = `${share}%`;
  const sizes = total > 0 ? `（${size(done)} / ${size(total)}）` : '';
  neededElement('promote-stable-bar-label').textContent = `已复制 ${share}%${sizes}`;
  return share;
}

/**
 * Makes 32 hex digits, one from each random byte: 171 % 16 is 11, which gives "b". As 256 is a
 * multiple of 16, each digit is equally likely.
 */
function newToken(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(32)), byte => (byte % 16).toString(16)).join('');
}

/** Starts the promotion, and paints its progress until the server has answered. */
async function promote(): Promise<Promoted> {
  const { fetchJson } = window.LmrNativeBootstrap!;
  // The same token goes with the polls and with the promotion, which is how the progress is
  // matched to this run.
  const token = newToken();
  // Clearing the timer doesn't stop a poll that is already on its way. Without this flag, its late
  // answer could paint an older share over the final one.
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
    // A failed request becomes an answer without success, so run has one path for both kinds of
    // failure and unlocks the dialog.
    return { message: sentenceOf(error, FAILED) };
  } finally {
    isRunning = false;
    clearInterval(timer);
  }
}

/**
 * Runs one promotion from lock to result. On failure it unlocks the dialog itself; on success it
 * leaves the dialog locked and hands over to the reload hook.
 */
async function run({ setMsg, setBusy, reload }: DialogHooks): Promise<void> {
  const started = Date.now();
  setBusy(true);
  setMsg('');
  reportPromotion('busy', { n: 1 });
  const answer = await promote();
  const ms = Date.now() - started;
  if (!answer.success) {
    const message = String(answer.message || FAILED);
    // An answer made from an error has no counts, so the bar falls back to 0%.
    paintCopied(answer);
    setBusy(false);
    setMsg(message);
    return reportPromotion('http', { ms, message });
  }
  // Both counts get the same value to fill the bar: with done 500 and no total, it shows 500 of
  // 500, which is 100%.
  const total = answer.total || answer.done;
  paintCopied({ done: total, total });
  const rev = String(answer.stable_ota_revision ?? '');
  const line = anyVersionLine(answer.stable_version_name, rev);
  // Without a line to show, the About page keeps its old text.
  if (line) neededElement('about-ver-stable').textContent = line;
  reportPromotion(ms >= SLOW_MS ? 'slow' : 'ok', { n: 1, ms, rev });
  reload();
}

function reset(): void {
  // Painting unhides the bar, so it has to be hidden after the painting, not before.
  paintCopied(null);
  neededElement('promote-stable-progress').hidden = true;
}

export function installReleaseProgress(): void {
  window.LmrReleasePromoteBar = { run, reset, paint: paintCopied };
}
