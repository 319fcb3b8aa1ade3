/** The addresses that works play from, and the forms that the engines take them in. */
import { fromPageUrl, hasBridgeScheme, isBridgeFileUrl } from '../../../kernel/native-bridge';

const MS_FROM = 1e12;
/** An address with less time left is signed anew. */
const MARGIN_MS = 90_000;

/** An expiry given in seconds or milliseconds, in whole seconds; 0 for none. */
export function expirySeconds(value: unknown): number {
  const at = Number(value ?? 0);
  if (!Number.isFinite(at) || at <= 0) return 0;
  return Math.floor(at > MS_FROM ? at / 1000 : at);
}

/** The expiry that a signed address names itself, in seconds; 0 for none. */
export function writtenExpiry(url: string): number {
  return expirySeconds(/[?&]expires=(\d+)/i.exec(url)?.[1]);
}

/** Whether an address that lasts until then, in seconds, is about to run out. Without an expiry it never is. */
export function runsOut(expiry: number): boolean {
  return expiry > 0 && expiry * 1000 - Date.now() < MARGIN_MS;
}

/** A copy on the phone, or an object of this page's memory. */
export function isOfflinePlayUrl(url: string | undefined): boolean {
  return /^(blob|file|content):/i.test(url ?? '') || isBridgeFileUrl(url ?? '');
}

/** A bare path of the private recordings: the server refuses it. */
export function isUnsignedYpUrl(url: string | undefined): boolean {
  if (!url || !/\/yp\//i.test(url)) return false;
  return !url.includes('OSSAccessKeyId') && !url.includes('audio_proxy');
}

/** Asks the audio proxy for a stream that the page may analyse. */
export function withStreamFlag(url: string): string {
  if (!url || hasStreamFlag(url)) return url;
  return `${url}${url.includes('?') ? '&' : '?'}stream=1`;
}

export function hasStreamFlag(url: string): boolean {
  return /[?&]stream=1(&|$)/.test(url);
}

/** The address in the form that the phone's engine takes; empty when it can't play it. */
export function toNativeEngineUrl(url: string | undefined): string {
  const text = (url ?? '').trim();
  if (!text || /^blob:/i.test(text)) return '';
  if (/^(file|content):/i.test(text)) return text;
  if (hasBridgeScheme(text) || isBridgeFileUrl(text)) return isDecodable(text) ? fromPageUrl(text) : '';
  return /^https:/i.test(text) && !/https:\/\/localhost\b/i.test(text) ? text : '';
}

function isDecodable(text: string): boolean {
  try {
    return Boolean(decodeURIComponent(text));
  } catch {
    return false;
  }
}
