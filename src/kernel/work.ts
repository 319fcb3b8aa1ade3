export type WorkId = number | string;

/**
 * A work as the server's lists and `work.php` tell it, used directly as a track. Rooms add the client
 * fields that they own by merging into this interface where they are made.
 */
export interface WorkTrack {
  id: WorkId;
  title?: string;
  full_title?: string;
  artist?: string;
  genre_name?: string;
  parent_name?: string;
  dynasty_name?: string;
  dynasty_pinyin?: string;
  rec_text?: string;
  cover_url?: string;
  player_cover_url?: string;
  duration_label?: string;
  fav_count?: number;
  like_count?: number;
  /** Genre, author, collection and book; 0 where there is none. */
  cid?: number;
  zid?: number;
  sid?: number;
  gid?: number;
  author_name?: string;
  collection_name?: string;
  book_name?: string;
  /** Lyric fields, only in answers that ask for them. */
  srt?: string;
  yuanwen?: string;
  yiwen?: string;
  zhuyintxt?: string;
  biaotizhuyin?: string;
  yinduiyi?: string | number | boolean;
  srt_head?: string;
  yuanwen_head?: string;
}

/** The id as text, empty for none. */
export function idOf(track: { id?: unknown } | null | undefined): string {
  return track?.id === undefined || track.id === null ? '' : String(track.id);
}

/** Where the page finds a cover. The app carries many of them itself. */
export function coverSource(url = ''): string {
  return window.LmrCoverLocal?.localUrl(url) ?? url;
}

export function trackArtworkUrl(track: WorkTrack | null | undefined): string {
  return track?.player_cover_url || track?.cover_url || '';
}

/** Rows of lists come without their texts. */
export function hasText({ yuanwen, srt, yiwen }: Partial<WorkTrack>): boolean {
  return [yuanwen, srt, yiwen].some(text => text?.trim());
}

/** Ids arrive as numbers from one endpoint and as text from the next. */
export function sameWork(
  a: { id?: WorkId } | null | undefined,
  b: { id?: WorkId } | null | undefined,
): boolean {
  return a?.id !== undefined && b?.id !== undefined && String(a.id) === String(b.id);
}

/** Fills a list's row with the whole work. Its address and the app's own fields stay. */
export function fillRow(row: WorkTrack, work: WorkTrack): WorkTrack {
  const news = Object.entries(work).filter(([field]) => field !== 'playback_url' && !field.startsWith('_'));
  return Object.assign(row, Object.fromEntries(news));
}

/** Nobody wants to be thrown back by a few seconds. */
export const WORTH_SEEKING_S = 5;
/** A work with less than that left has been heard to its end: next time it begins anew. */
export const ENDING_S = 5;
