/** Keeps the colours in step with the queue, one work ahead. */
import type { WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../core/player-core';
import * as colourMath from './colour-math';
import { CoverColour } from './cover-colour';
import { createScenicHold, ownScenicUrl } from './scenic-picture';

declare module '../../kernel/work' {
  interface WorkTrack {
    /** The work's own colour. Anything but "#rrggbb", if the field is there, says that it has none. */
    fog_hex?: string | null;
  }
}

export type CoverColorExtractor = QueueColour & ReturnType<typeof createScenicHold> & typeof colourMath;

declare global {
  interface Window {
    LmrCoverColorExtractor?: CoverColorExtractor;
    CoverColorExtractor?: CoverColorExtractor;
    /** Works that bring their own colour. */
    LmrFogHex?: {
      /** Takes over the work's own colour, and answers it. */
      paint(track: WorkTrack | null | undefined): string;
    };
  }
}

const coverOf = ({ player_cover_url, cover_url }: Partial<WorkTrack> = {}) =>
  player_cover_url || cover_url || '';

const hasOwnColour = (track: WorkTrack | null | undefined): track is WorkTrack =>
  Boolean(track) && Object.hasOwn(track!, 'fog_hex');

class QueueColour extends CoverColour {
  private readonly followed = new WeakSet<PlayerCore>();
  /** The place in the queue whose next work has been looked up. */
  private aheadOf = -1;

  /** The player has another queue, or has moved in it. */
  noteTrack(core: PlayerCore): void {
    this.aheadOf = -1;
    const track = core.queue[core.index];
    const cover = coverOf(track);
    this.currentCover = this.urlKey(cover);
    this.settle(track, cover);
    if (this.followed.has(core)) return;
    this.followed.add(core);
    core.on('playstate', playing => {
      if (playing) this.prefetchNext(core);
    });
    // The phone's engine goes from one work to the next without a change of play state.
    core.on('engine-track', () => this.prefetchNext(core));
  }

  prefetchQueue(core: PlayerCore): void {
    this.noteTrack(core);
  }

  /** The page keeps its colour until that of an unknown cover has come. */
  private settle(track: WorkTrack | undefined, cover: string): void {
    const isOwn = hasOwnColour(track);
    this._dropUrl = isOwn ? cover : '';
    if (isOwn) holdOwnColour(this, track);
    else if (this.hexForUrl(cover)) this.setLast(cover, this.hexForUrl(cover));
    else this.prefetchUrl(cover);
  }

  prefetchNext({ queue, index }: PlayerCore): void {
    if (this.aheadOf === index) return;
    this.aheadOf = index;
    const next = queue[index + 1] ?? queue[0];
    if (!next || next === queue[index]) return;
    if (next.fog_hex) this.rememberHex(coverOf(next), next.fog_hex);
    this.prefetchUrl(coverOf(next));
    if (window.LmrFullPlayerView?.active?.getModeId() === 'image') {
      window.LmrCoverColorExtractor!.warmScenic(ownScenicUrl(next));
    }
  }

  prefetchUrl(url: string): void {
    if (url.trim() && !this.hexForUrl(url)) void this.getDominantColor(url);
  }

  /** Random listening hands in the works that it has fetched. */
  ingestPoolFog(data?: { next?: WorkTrack | null; items?: WorkTrack[] } | null): void {
    for (const work of [data?.next, ...(data?.items ?? [])]) {
      if (work?.cover_url && work.fog_hex) this.rememberHex(work.cover_url, work.fog_hex);
    }
  }
}

function holdOwnColour(colours: QueueColour, track: WorkTrack | null | undefined): string {
  if (!hasOwnColour(track)) return '';
  const cover = coverOf(track);
  const hex = /^#[0-9a-f]{6}$/i.test(track.fog_hex ?? '') ? track.fog_hex! : '';
  colours.rememberHex(cover, hex);
  colours.setLast(hex && cover, hex);
  return hex;
}

export function installCoverColour(): void {
  const colours = Object.assign(new QueueColour(), createScenicHold(), colourMath);
  window.LmrCoverColorExtractor = colours;
  window.CoverColorExtractor = colours;
  window.LmrPlayerWebDoor!.register('web.cover', colours);
  window.LmrFogHex = { paint: track => holdOwnColour(colours, track) };
}
