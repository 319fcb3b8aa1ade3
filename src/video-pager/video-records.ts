/** What the server says of a video, and how that is read. */

import { buildSettings } from '../kernel/build-settings';
import { withoutEndSlashes } from '../kernel/request/address';
import { mendAnswer } from '../kernel/request/mend-answer';
import { APP_HEADER } from '../kernel/request/own-servers';
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkId } from '../kernel/work';

export interface VideoFeedItem {
  /** Also the id of the work that likes, favourites and comments belong to. */
  id: WorkId;
  title?: string;
  cover?: string;
  cover_key?: string;
  orient?: string;
  piece?: string;
  artist?: string;
  author_ava?: string;
}

export interface VideoPlayInfo extends VideoFeedItem {
  playback_url?: string;
  is_liked?: boolean;
  like_count?: number | string;
  comment_count?: number | string;
  next_id?: WorkId;
  next_title?: string;
  prev_id?: WorkId;
  prev_title?: string;
}

export const isWide = (video: VideoFeedItem | undefined) => video?.orient === 'landscape';

export function apiRoot(): string {
  const base = (window.LMR_APP_CONFIG ?? window.LMR_CONTENT_CONFIG)?.apiBase;
  return withoutEndSlashes(base || buildSettings.apiBase);
}

export function absPlay(address: unknown): string {
  const url = String(address ?? '');
  if (!url || /^https?:\/\//i.test(url)) return url;
  if (url.startsWith('/api/')) return apiRoot() + url;
  return url.startsWith('/') ? buildSettings.publicOrigin + url : `${apiRoot()}/${url}`;
}

/** Rejects unless the answer's `success` is true itself. The error carries the refusal's `code`. */
export async function askVideos<T>(url: string, refused: string, body?: URLSearchParams): Promise<T> {
  type Answer = T & { success?: unknown; message?: string; code?: string };
  const headers = { [APP_HEADER]: '1', ...window.LumoraNativeApp?.nativeRequestHeaders() };
  const response = await fetch(url, { method: body ? 'POST' : 'GET', body, headers, credentials: 'include' });
  const answer: Answer | null = await response
    .json()
    .then(mendAnswer)
    .catch(() => null);
  if (answer?.success === true) return answer;
  throw Object.assign(new Error(answer?.message || refused), { code: answer?.code });
}

export function fmtN(count: unknown): string {
  const n = wholeNumber(count);
  return n > 999 ? '999+' : String(n);
}

/** A full title is "李白《静夜思》", or a path into the Book of Songs: "诗经·国风·周南·关雎". */
export function parsePiece(fullTitle: string): string {
  const title = fullTitle.trim();
  return (/《(.+?)》/.exec(title) ?? /^诗经(?:·[^·]+)*·([^·]+)$/.exec(title))?.[1]?.trim() ?? title;
}

export function parseArtist(fullTitle: string): string {
  const title = fullTitle.trim();
  const mark = title.indexOf('《', 1);
  if (mark > 0) return title.slice(0, mark).replace(/[^\u4e00-\u9fa5·]/g, '') || '佚名';
  return /^诗经(·|$)/.test(title) ? '诗经' : '佚名';
}
