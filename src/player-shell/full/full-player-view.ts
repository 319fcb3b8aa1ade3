/** Puts the player's page together. */
import { isPageOpen } from '../../kernel/player-phase';
import { createFollowReadPart } from '../follow-read/follow-read-part';
import { createCommentsPart, createSharePart, createStudyPart } from '../sheets/sheet-keys';
import { bindControls } from './control-bindings';
import { createCoverLyricsSync } from './cover-lyrics-sync';
import { bindTransport, followPlayer } from './event-binding';
import { declarePageIslands } from './island-pushes';
import { createMainPlay } from './main-play';
import { createOpenClose } from './open-close';
import { buildPageApi, type PageApi } from './page-api';
import { findPageElements } from './page-elements';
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
const PARTS: { [Name in keyof PageParts]: (state: PageState, parts: PageParts) => PageParts[Name] } = {
  viewport: createViewport,
  view: createPageSync,
  content: createCoverLyricsSync,
  layer: createOpenClose,
  comments: createCommentsPart,
  follow: createFollowReadPart,
  study: createStudyPart,
  share: createSharePart,
  playlist: createQueueButton,
  search: createTitleSearch,
  playKey: createMainPlay,
};

/**
 * The order matters: the parts must be in the table before anything is bound, since `followPlayer`
 * takes `parts.view.syncLoopBtn` out of it at once, not when the event comes.
 */
function createPage(options: PageOptions): PageApi {
  const els = findPageElements();
  const state = {
    ...options,
    els,
    panel: els.panel,
    // A getter, so that readers of `state.isOpen` get the present phase. Spreading `state` into
    // another object would freeze the answer.
    get isOpen() {
      return isPageOpen();
    },
    lastTime: 0,
    lyricMode: 'short',
    hasLyricsTrack: false,
    seeking: null,
  } as PageState;
  // Empty at first and filled in the order of `PARTS`. A part that reads another one while it is
  // being created finds only those above it: `viewport` finds none, `view` finds `viewport`.
  const parts = {} as PageParts;
  for (const [name, create] of Object.entries(PARTS)) Object.assign(parts, { [name]: create(state, parts) });

  // The `short` above only holds the place until `viewport` exists and can read the preference.
  state.lyricMode = parts.viewport.readLyricModePref();
  initPage(state, parts);
  followPlayer(state, parts);
  bindTransport(state, parts);
  bindControls(state, parts);
  // `loopchange` tells only of later changes, so the button is painted once for the mode that
  // already holds.
  parts.view.syncLoopBtn();
  window.LmrPullRefresh!.register({
    id: 'comments',
    root: els.commentList,
    // Both are asked, so a sheet that is shown but lacks `is-open` doesn't count as active.
    active: () => !els.commentOverlay.hidden && els.commentOverlay.classList.contains('is-open'),
    refresh: parts.comments.load,
  });
  return buildPageApi(state, parts);
}

/**
 * Only offers `create`; no page is built until someone calls it. A later `create` puts its page
 * into `active` in place of the one before.
 */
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
