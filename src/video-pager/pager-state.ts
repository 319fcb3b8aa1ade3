/** What the parts of the pager share. They look each other up when they are called. */
import type { WorkId } from '../kernel/work';
import type { createHtmlSurface } from './html-surface';
import type { createNativeSurface } from './native-surface';
import type { createNavigation } from './navigation';
import type { createLayer } from './pager-layer';
import type { createPlayInfos } from './play-infos';
import type { createPlayback } from './playback';
import type { createSlide } from './slide';
import type { createMeta } from './video-meta';
import type { VideoFeedItem, VideoPlayInfo } from './video-records';
import type { createShare } from './video-share';

/** 1: the next video, -1: the one before. */
export type Direction = 1 | -1;

/**
 * `loading`: asked for, no picture yet. `moving`: its neighbour slides in. `showing`: it plays or rests.
 * `broken`: it could not be shown, and a tap tries again.
 */
export type VideoPhase = 'loading' | 'moving' | 'showing' | 'broken';

export interface VideoPagerState {
  feed: VideoFeedItem[];
  index: number;
  open: boolean;
  /** The user watches the current video in landscape form. */
  land: boolean;
  /** Of the video in view. `layer.enter` changes it. */
  phase: VideoPhase;
  /** Of the last video whose play information has come. */
  lastMeta: VideoPlayInfo | null;
}

/** Where a video plays: in an element of the page, or beneath the page. */
export interface Surface {
  positionMs(): Promise<number>;
  seekRatio(share: number): unknown;
  seekBy(seconds: number): void;
  togglePlay(): unknown;
  pause(): void;
}

/** One attempt to start a video. */
export interface Start {
  id: WorkId;
  info: VideoPlayInfo;
  resumeMs: number;
  /** False once the pager has closed or a later load has begun. */
  isWanted(): boolean;
}

export interface Pager {
  state: VideoPagerState;
  infos: ReturnType<typeof createPlayInfos>;
  layer: ReturnType<typeof createLayer>;
  meta: ReturnType<typeof createMeta>;
  share: ReturnType<typeof createShare>;
  html: ReturnType<typeof createHtmlSurface>;
  native: ReturnType<typeof createNativeSurface>;
  playback: ReturnType<typeof createPlayback>;
  slide: ReturnType<typeof createSlide>;
  nav: ReturnType<typeof createNavigation>;
}

export const currentId = ({ feed, index }: VideoPagerState): WorkId => feed[index]?.id ?? 0;

/** In the feed, else as the server names it. After a failed load the server's word is of another video. */
export function neighbourOf(state: VideoPagerState, direction: Direction): VideoFeedItem | undefined {
  const { feed, index, lastMeta } = state;
  if (feed[index + direction]) return feed[index + direction];
  if (!lastMeta || String(lastMeta.id) !== String(currentId(state))) return undefined;
  const side = direction > 0 ? 'next' : 'prev';
  const id = lastMeta[`${side}_id`];
  return id && Number(id) !== 0 ? { id, title: lastMeta[`${side}_title`] ?? '' } : undefined;
}
