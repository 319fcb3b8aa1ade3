/** Puts the pager together. Its script loads when the first video is wanted. */
import { createHtmlSurface } from './html-surface';
import { createNativeSurface } from './native-surface';
import { createNavigation } from './navigation';
import { bindGestures } from './pager-gestures';
import { createLayer } from './pager-layer';
import type { Pager, VideoPagerState } from './pager-state';
import { createPlayInfos } from './play-infos';
import { createPlayback } from './playback';
import { createSlide } from './slide';
import { createMeta } from './video-meta';
import { createShare } from './video-share';

/**
 * Creates the one state object and the pager around it, fills in the parts one after another,
 * binds the gestures and publishes the result on window. The layer comes first because other parts
 * look up its elements while they are being made.
 */
declare global {
  interface Window {
    __lmrVideoPager?: Pager;
  }
}

export function installPager(): void {
  const state: VideoPagerState = {
    feed: [],
    index: 0,
    open: false,
    land: false,
    phase: 'loading',
    lastMeta: null,
  };
  // The cast covers fields still missing here. createPlayback takes html and native out of the
  // pager at once, so they must be set before it.
  const pager = { state, infos: createPlayInfos(), layer: createLayer(state) } as Pager;
  pager.meta = createMeta(pager);
  pager.share = createShare(pager);
  pager.html = createHtmlSurface(pager);
  pager.native = createNativeSurface(pager);
  pager.playback = createPlayback(pager);
  pager.slide = createSlide(pager);
  pager.nav = createNavigation(pager);
  bindGestures(pager);
  window.__lmrVideoPager = pager;
}
