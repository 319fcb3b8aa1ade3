/** The player's work and queue, as the screen needs them. */
import type { ScreenQueue } from '../../kernel/native-bridge';
import { idOf, type WorkTrack } from '../../kernel/work';
import { currentCore } from '../../player-shell/core/current-core';
import { isClassicShellMode } from './screen-reads';

declare module '../../kernel/work' {
  interface WorkTrack {
    /** A list's row tells that the work has subtitles. */
    has_srt?: boolean | number;
  }
}

const MOST_ROWS = 80;

/**
 * Null, undefined and mere spaces are blank; the number 0 isn't, as it becomes the text "0".
 */
export const isBlank = (text: unknown) => !String(text ?? '').trim();
/**
 * A title alone is enough, so a work without an id can still be shown.
 */
export const isNamed = (track?: WorkTrack | null): track is WorkTrack => Boolean(track?.id || track?.title);
export const artistOf = (track: WorkTrack) => track.artist || track.author_name || '';

export function currentPlayerTrack(): WorkTrack | null {
  const core = currentCore();
  // Takes the first of the two that is named, so an empty track in the state doesn't hide a usable
  // one on the core.
  return [core?.getState().track, core?.track].find(isNamed) ?? null;
}

/**
 * The field may hold 0, as a number or as text, for no pinyin, so a zero counts like a blank.
 */
export const hasTitlePinyin = ({ biaotizhuyin }: WorkTrack) =>
  !isBlank(biaotizhuyin) && String(biaotizhuyin).trim() !== '0';
export const trackHasPinyin = (track: WorkTrack) => hasTitlePinyin(track) || !isBlank(track.zhuyintxt);
/**
 * Outside the modes color, image and minimal the answer is false, even for a work that has a
 * translation.
 */
export const trackHasTrans = (track: WorkTrack) =>
  isClassicShellMode() && (Number(track.yinduiyi) === 1 || !isBlank(track.yiwen));
export const trackExpectsSrt = (track: WorkTrack) => !isBlank(track.srt) || Boolean(track.has_srt);

export const scenicUrlForTrack = (track: WorkTrack | null): string =>
  window.LmrPlayerModeRegistry!.scenicUrlForTrack(track);

export function currentShareUrl(): string {
  const id = idOf(currentCore()?.getState().track);
  // Without an id the empty value is returned at once, and the native app object isn't touched.
  return id && window.LumoraNativeApp!.shareWorkUrl(id);
}

export function nativeQueueSnapshot(): ScreenQueue {
  const core = currentCore();
  const rows = (core?.queue ?? [])
    .slice(0, MOST_ROWS)
    .map(track => ({ id: idOf(track), title: track.title ?? '', artist: artistOf(track) }));
  // The rows are cut from the start of the queue, so a row's place is the same here and in the
  // core; queuePick relies on that when it plays by index.
  return { queueJson: JSON.stringify(rows), queueIndex: core?.index ?? 0, count: rows.length };
}
