import { idOf, trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import { cssUrl, fullAddress } from '../cover-address';

const COVER = 'img:not(.tingdan-btn > img)';

function coverAddress(track: WorkTrack, defaultCover = ''): string {
  return (
    fullAddress(trackArtworkUrl(track)) ||
    fullAddress(defaultCover) ||
    `${window.LMR_CONTENT_CONFIG!.mediaBase}/images/default_cover.png`
  );
}

/** The work's picture that the page shows already: it needs no loading. Rows without one still have icons. */
function shownPicture(id: string): string {
  for (const card of document.querySelectorAll<HTMLElement>('[data-work-id]')) {
    const source = card.dataset['workId'] === id && card.querySelector<HTMLImageElement>(COVER)?.currentSrc;
    if (source) return source;
  }
  return '';
}

/** Puts the covers of works on the disc. The player tells of each work several times. */
export function coverPainter(disc: HTMLElement, defaultCover?: string): (track: WorkTrack) => void {
  let painted = '';
  return track => {
    const own = coverAddress(track, defaultCover);
    const wanted = `${idOf(track)} ${own}`;
    if (wanted === painted) return;
    painted = wanted;
    disc.style.setProperty('--cover-url', cssUrl(shownPicture(idOf(track)) || own));
  };
}
