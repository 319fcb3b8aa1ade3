/** Puts the player's page together. */
import { createFollowReadPart } from '../follow-read/follow-read-part';
import { createCommentsPart } from '../sheets/comments-part';
import { createSharePart } from '../sheets/share-part';
import { createStudyPart } from '../sheets/study-part';
import { bindControls } from './control-bindings';
import { createCoverLyricsSync } from './cover-lyrics-sync';
import { bindTransport, followPlayer } from './event-binding';
import { declarePageIslands } from './island-pushes';
import { createMainPlay } from './main-play';
import { createOpenClose } from './open-close';
import { buildPageApi, type PageApi } from './page-api';
import { findPageElements } from './page-elements';
import { createPageFetch } from './page-fetch';
import { createViewport } from './page-gates';
import { initPage } from './page-init';
import type { PageOptions, PageParts, PageState } from './page-state';
import { createPageSync } from './page-sync';
import { createQueueButton } from './queue-button';
import { createTitleSearch } from './title-search';

declare global {
  interface Window {
    LmrFullPlayerView?: { create(options: PageOptions): PageApi; active?: PageApi };
  }
}

/** The parts know each other only through their table, and look into it when they are asked to do something. */
const PARTS: { [Name in keyof PageParts]: (state: PageState, mods: PageParts) => PageParts[Name] } = {
  viewport: createViewport,
  ui: createPageSync,
  sync: createCoverLyricsSync,
  openclose: createOpenClose,
  bind: createPageFetch,
  comments: createCommentsPart,
  follow: createFollowReadPart,
  study: createStudyPart,
  share: createSharePart,
  playlist: createQueueButton,
  search: createTitleSearch,
  main: createMainPlay,
};

function createPage(options: PageOptions): PageApi {
  const els = findPageElements();
  const state = {
    ...options,
    els,
    panel: els.panel,
    isOpen: false,
    lastTime: 0,
    lyricMode: 'short',
    hasLyricsTrack: false,
    seekDragging: false,
    pendingRec: false,
    followRecSaving: false,
    recGen: 0,
    readAloudOn: false,
    readAloudRec: false,
    myReadArm: false,
  } as PageState;
  const mods = {} as PageParts;
  for (const [name, create] of Object.entries(PARTS)) Object.assign(mods, { [name]: create(state, mods) });

  state.lyricMode = mods.viewport.readLyricModePref();
  initPage(state, mods);
  followPlayer(state, mods);
  bindTransport(state, mods);
  bindControls(state, mods);
  mods.ui.syncLoopBtn();
  window.LmrPullRefresh!.register({
    id: 'comments',
    root: els.commentList,
    active: () => !els.commentOverlay.hidden && els.commentOverlay.classList.contains('is-open'),
    refresh: mods.comments.loadComments,
  });
  return buildPageApi(state, mods);
}

export function installFullPlayerView(): void {
  const facade: NonNullable<Window['LmrFullPlayerView']> = {
    create(options) {
      facade.active = createPage(options);
      return facade.active;
    },
  };
  window.LmrFullPlayerView = facade;
  declarePageIslands();
}
