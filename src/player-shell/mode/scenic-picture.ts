/** The landscapes behind the image look: one for each work, and no change before the next has loaded. */
import { isPlainObject } from '../../kernel/is-plain-object';
import { nativePlugin } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { readJson, writeJson } from '../../kernel/storage/storage';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, type WorkTrack } from '../../kernel/work';

declare module '../../kernel/work' {
  interface WorkTrack {
    /** Number of the work's own landscape. */
    background?: string | number;
    work_id?: WorkId;
    sjid?: WorkId;
  }
}

const PICTURES = 143;
const PICKS_KEY = 'lmr_scenic_bg_by_track_v1';
const MOST_PICKS = 80;

const isPicture = (number: number) => number >= 1 && number <= PICTURES;

/** The landscape of that number, or any for a number that none has. */
export function scenicBackgroundUrl(wanted: unknown): string {
  const number = wholeNumber(wanted);
  const picture = isPicture(number) ? number : 1 + Math.floor(Math.random() * PICTURES);
  return `${window.LMR_CONTENT_CONFIG!.mediaBase}/background/${picture}.jpg`;
}

type Picks = Record<string, string>;

function keepPick(picks: Picks, id: string, url: string): void {
  picks[id] = url;
  const others = Object.keys(picks).filter(key => key !== id);
  for (const key of others.slice(0, Math.max(0, others.length + 1 - MOST_PICKS))) delete picks[key];
  writeJson(PICKS_KEY, picks);
}

/** The work's landscape; with `fresh` another one is drawn for it. */
export function ownScenicUrl(track: WorkTrack | null | undefined, fresh = false): string {
  if (isPicture(wholeNumber(track?.background))) return scenicBackgroundUrl(track!.background);
  const id = idOf(track) || String(track?.work_id || track?.sjid || '');
  const picks = readJson<Picks>(PICKS_KEY, {}, isPlainObject);
  if (picks[id] && !fresh) return picks[id];
  const url = scenicBackgroundUrl(0);
  if (id) keepPick(picks, id, url);
  else probe('player-image.scenic', { reason: 'no-tid', key: 'no-tid' });
  return url;
}

/** What to show for the work now: the landscape before it, until its own has loaded. */
export function scenicUrlForTrack(track: WorkTrack | null | undefined, fresh = false): string {
  const url = ownScenicUrl(track, fresh);
  return fresh ? url : window.LmrCoverColorExtractor?.scenicShow(url) || url;
}

export function createScenicHold() {
  const pictures = new Map<string, HTMLImageElement>();
  let shown = '';

  function load(url: string): void {
    if (pictures.has(url)) return;
    const picture = new Image();
    picture.src = url;
    pictures.set(url, picture);
  }

  return {
    scenicShow(url: string): string {
      const picture = pictures.get(url);
      const hasLoaded = picture?.complete && picture.naturalWidth > 0;
      if (!url || (shown && !hasLoaded)) return url && shown;
      load(url);
      shown = url;
      return url;
    },
    /** Loads the next landscape ahead, on the phone's own player page too. */
    warmScenic(url: string): void {
      if (!url || url === shown) return;
      load(url);
      const visual = { id: 'image', warmUrl: url, scenicUrl: shown };
      nativePlugin('LumoraPlayerUi', 'setVisual')
        ?.setVisual(visual)
        .catch(() => {});
    },
  };
}
