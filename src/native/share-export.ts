/** Hands texts, links and files to the phone, and tells the user when that doesn't work. */
import { buildSettings } from '../kernel/build-settings';
import { isNativeApp, nativePlugin, type PlayerUiPlugin } from '../kernel/native-bridge';
import { probe } from '../kernel/probe';
import { headersFor } from '../kernel/request/own-servers';

export interface AudioExport {
  url: string;
  name?: string;
  mode?: 'save' | 'wechat';
  /** For fetching the audio. */
  headers?: Record<string, string>;
}

/** Promises tell whether it worked. They never reject. */
export interface NativeShare {
  shareWorkUrl(id: number | string): string;
  shareLandingUrl(id: number | string): string;
  copyText(text: string): Promise<boolean>;
  shareToWeChat(url: string): Promise<boolean>;
  savePdf(name: string, base64: string): Promise<boolean>;
  sharePdfToWeChat(name: string, base64: string): Promise<boolean>;
  exportAudio(audio: AudioExport): Promise<boolean>;
}

declare global {
  interface Window {
    LmrNativeShare?: NativeShare;
  }
}

type ShareCall = 'shareToWeChat' | 'savePdf' | 'sharePdfToWeChat' | 'exportAudio';
type Outcome = 'ok' | 'web-skip' | 'no-api' | 'no-wechat' | 'fail';

/** How an attempt is reported, and what the user reads when it fails. */
interface Attempt {
  probe: string;
  key: string;
  failure: string;
}

/**
 * 'ok' and 'web-skip' have no entry, so they stay silent; 'fail' takes its text from the attempt.
 */
const TOASTS: Partial<Record<Outcome, string>> = { 'no-api': '请更新 App', 'no-wechat': '未安装微信' };
const ERROR_LENGTH = 80;

/**
 * Builds the link function for one path. With '/share/' the id '山 1' ends as
 * /share/?id=%E5%B1%B1%201, while null, undefined and '' give an empty text instead of a link.
 */
function publicLink(path: string) {
  return (id: number | string) =>
    String(id ?? '') && `${buildSettings.apiBase}${path}?id=${encodeURIComponent(id)}`;
}

/**
 * A promise may reject with anything, even null, which reads 'null' here. An empty message falls
 * through to errorMessage, and that to the value itself.
 */
function errorText(error: unknown): string {
  const { message, errorMessage } = (error ?? {}) as { message?: string; errorMessage?: string };
  return String(message || errorMessage || error);
}

/**
 * Sorts an error by its text. Saving a PDF has no WeChat case, so 'no-wechat' ends there as
 * 'fail'.
 */
function judge(call: ShareCall, error: string): Outcome {
  if (call !== 'savePdf' && /no-wechat/i.test(error)) return 'no-wechat';
  return /unimplemented|not implemented|is not available/i.test(error) ? 'no-api' : 'fail';
}

/**
 * Makes one call to the phone's plugin. The ways out pass through finish, which reports the
 * outcome, shows a toast if there is one for it and turns it into the boolean, so a plugin's
 * rejection reaches callers as false.
 */
async function hand<Call extends ShareCall>(
  call: Call,
  given: Parameters<PlayerUiPlugin[Call]>[0],
  attempt: Attempt,
): Promise<boolean> {
  const finish = (reason: Outcome, fields = {}) => {
    probe(attempt.probe, { reason, key: attempt.key, ...fields });
    const message = reason === 'fail' ? attempt.failure : TOASTS[reason];
    if (message) window.LmrNativeConfig!.nativeToast(message);
    return reason === 'ok';
  };
  // Comes before the plugin look-up, or a browser user would be told to update the app.
  if (!isNativeApp()) return finish('web-skip');
  const phone = nativePlugin('LumoraPlayerUi', call);
  if (!phone) return finish('no-api');
  try {
    await (phone[call] as (given: object) => Promise<unknown>)(given);
    return finish('ok');
  } catch (error) {
    const text = errorText(error);
    const reason = judge(call, text);
    return finish(reason, reason === 'fail' ? { err: text.slice(0, ERROR_LENGTH) } : {});
  }
}

/** The document's own copying works where the clipboard may not be written. */
function copyByCommand(text: string): boolean {
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true;
  // Off the screen instead of hidden, because a field that isn't displayed can't be selected for
  // copying.
  area.style.cssText = 'position: fixed; top: 0; left: -9999px';
  document.body.append(area);
  area.focus();
  area.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    // Runs after the returns above too, so no textarea is left behind.
    area.remove();
  }
}

/**
 * Tries the clipboard first in a browser, and falls back to the document's command when it is
 * missing or refuses. In the app only the command is used.
 */
async function copyText(given: string): Promise<boolean> {
  const text = String(given ?? '');
  const native = isNativeApp();
  const report = (reason: string, via?: string) =>
    probe('player-share.copy', { reason, native: native ? 1 : 0, key: 'copy', via });
  if (!text) {
    report('no-text');
    return false;
  }
  if (!native && navigator.clipboard) {
    const isWritten = await navigator.clipboard.writeText(text).then(
      () => true,
      () => false,
    );
    if (isWritten) {
      report('ok', 'clip');
      return true;
    }
  }
  const isCopied = copyByCommand(text);
  report(isCopied ? 'ok' : 'fail', 'exec');
  return isCopied;
}

async function shareToWeChat(given: string): Promise<boolean> {
  // An address of spaces alone is empty after the trim and never reaches the plugin.
  const url = String(given ?? '').trim();
  const attempt = { probe: 'player-share.wechat', key: 'wechat', failure: '分享失败' };
  if (url) return hand('shareToWeChat', { url }, attempt);
  window.LmrNativeConfig!.nativeToast('暂无作品');
  probe(attempt.probe, { reason: 'no-url', key: attempt.key });
  return false;
}

export const nativeShare: NativeShare = {
  shareWorkUrl: publicLink('/'),
  shareLandingUrl: publicLink('/share/'),
  copyText,
  shareToWeChat,
  savePdf: (name, base64) =>
    hand('savePdf', { name, base64 }, { probe: 'player-doc.save', key: 'doc-save', failure: '保存失败' }),
  sharePdfToWeChat: (name, base64) =>
    hand(
      'sharePdfToWeChat',
      { name, base64 },
      { probe: 'player-doc.wechat', key: 'doc-wx', failure: '分享失败' },
    ),
  // Defaults fill in for fields left out. headersFor gets the address as well, so that the session
  // header is dropped for a foreign server.
  exportAudio: ({ url = '', name = 'Lumora.mp3', mode = 'save', headers = {} }) =>
    hand(
      'exportAudio',
      { url, name, mode, headers: headersFor(url, headers) },
      { probe: 'player.study.audio', key: mode, failure: '导出失败' },
    ),
};

/**
 * Needs window.LmrNativeConfig to be set already; without it the registration throws.
 */
export function installNativeShare(): void {
  window.LmrNativeShare = nativeShare;
  window.LmrNativeConfig!.nativePartRegister('native.share', nativeShare);
}
