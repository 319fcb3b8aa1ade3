import type { WorkTrack } from '../../kernel/work';
import { idOf, trackArtworkUrl } from '../core/player-utils';

const COMPLETE = /^(https?:\/\/|\/\/|data:|blob:)/i;
/** Folders of the media host, whatever host the page itself comes from. */
const MEDIA_FOLDER = /^\/(images|tu|avasuiji|yp|avatar)\//i;

/** Works name their pictures by paths; a style needs the whole address. */
function fullAddress(path: string): string {
  const { mediaBase } = window.LMR_CONTENT_CONFIG!;
  if (!path.trim()) return '';
  if (COMPLETE.test(path)) return path;
  if (MEDIA_FOLDER.test(path)) return mediaBase + path;
  try {
    return new URL(path, document.baseURI).href;
  } catch {
    return `${mediaBase}/${path.replace(/^\/+/, '')}`;
  }
}

export function coverAddress(track: WorkTrack, defaultCover = ''): string {
  return (
    fullAddress(trackArtworkUrl(track)) ||
    fullAddress(defaultCover) ||
    `${window.LMR_CONTENT_CONFIG!.mediaBase}/images/default_cover.png`
  );
}

/** The work's picture that the page shows already: it needs no loading. */
function shownPicture(id: string): string {
  for (const card of document.querySelectorAll<HTMLElement>('[data-work-id]')) {
    const source = card.dataset['workId'] === id && card.querySelector('img')?.currentSrc;
    if (source) return source;
  }
  return '';
}

function cssUrl(address: string): string {
  const text = address
    .replace(/["\\]/g, '\\$&')
    .replace(/[\n\r\f]/g, sign => `\\${sign.charCodeAt(0).toString(16)} `);
  return `url("${text}")`;
}

/** Puts the work's cover on the disc. */
export function paintCover(disc: HTMLElement, track: WorkTrack, defaultCover?: string): void {
  const value = cssUrl(shownPicture(idOf(track)) || coverAddress(track, defaultCover));
  if (disc.style.getPropertyValue('--cover-url') !== value) disc.style.setProperty('--cover-url', value);
}
