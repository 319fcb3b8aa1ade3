import { fromPageUrl, hasBridgeScheme, isBridgeFileUrl } from '../../kernel/native-bridge';
import { readText } from '../../kernel/storage';
import { ENGINE_KEY, MODE_KEY } from '../../kernel/stored-keys';
import type { WorkTrack } from '../../kernel/work';

export type LoopMode = 'list' | 'single' | 'once' | 'keep';

export interface LoopRow {
  id: LoopMode;
  icon: string;
  label: string;
  shortLabel: string;
}

export const LOOP_META: Record<LoopMode, LoopRow> = {
  list: { id: 'list', icon: '↻', label: '列表循环', shortLabel: '列表' },
  single: { id: 'single', icon: '🔂', label: '单曲循环', shortLabel: '单曲' },
  once: { id: 'once', icon: '⇥', label: '播完停止', shortLabel: '单次' },
  keep: { id: 'keep', icon: '∞', label: '持续播放', shortLabel: '持续' },
};

export const LOOP_KEY = 'lumora_loop_mode_v1';

const MS_FROM = 1e12;

export function isLoopMode(mode: unknown): mode is LoopMode {
  return typeof mode === 'string' && Object.keys(LOOP_META).includes(mode);
}

export function readStoredLoopMode(): LoopMode {
  const mode = readText(LOOP_KEY);
  return isLoopMode(mode) ? mode : 'keep';
}

/** Minutes and seconds, without hours: 62:05. */
export function formatTime(seconds?: number): string {
  const whole = Math.floor(Number(seconds ?? 0));
  const shown = Number.isFinite(whole) && whole > 0 ? whole : 0;
  return `${Math.floor(shown / 60)}:${String(shown % 60).padStart(2, '0')}`;
}

export function idOf(track: { id?: unknown } | null | undefined): string {
  return track?.id === undefined || track.id === null ? '' : String(track.id);
}

/** The whole number in a field that may hold text, 0 where there is none. */
export function wholeNumber(value: unknown): number {
  const number = Number.parseInt(String(value ?? ''), 10);
  return Number.isFinite(number) ? number : 0;
}

/** An expiry given in seconds or milliseconds, in whole seconds; 0 for none. */
export function expirySeconds(value: unknown): number {
  const at = Number(value ?? 0);
  if (!Number.isFinite(at) || at <= 0) return 0;
  return Math.floor(at > MS_FROM ? at / 1000 : at);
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

export function isWaveVisualMode(): boolean {
  return readText(MODE_KEY) === 'wave';
}

/** Whether the phone's own engine is switched on. Read at every use. */
export function isNativeEngineFlagOn(): boolean {
  try {
    const app = window.LumoraNativeApp;
    if (app?.isNativeEngineFlagOn) return Boolean(app.isNativeEngineFlagOn());
    if (!app?.isNative?.()) return false;
    return !['0', 'off'].includes(readText(ENGINE_KEY));
  } catch {
    return false;
  }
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

export function trackArtworkUrl(track: WorkTrack | null | undefined): string {
  return String(track?.player_cover_url || track?.cover_url || '');
}

/** Silences the element and lets go of its source. */
export function stripHtmlAudio(audio: HTMLAudioElement | null | undefined): void {
  audio?.pause();
  audio?.removeAttribute('src');
}
