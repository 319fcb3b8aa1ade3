/*
 * Gathers functions of the separate page parts into one flat object for callers outside the page.
 * Most entries hand over a part's own function, while the rest read the shared state on each call
 * or add a step around it. Layout changes go through state.lyricMode, then the stored preference,
 * then a repaint. The parts must be complete before this runs, since their functions are picked
 * out once.
 */
import type { WorkTrack } from '../../kernel/work';
import type { LyricLayout } from './lyric-layout';
import type { PageParts, PageState } from './page-state';

export type PageApi = ReturnType<typeof buildPageApi>;

/** How the rest of the app drives the player's page. */
export function buildPageApi(state: PageState, parts: PageParts) {
  // The functions are passed on bare, so a part's function must not rely on this: called through
  // the API, this would be the API object.
  const { comments, follow, layer, playKey, playlist, search, share, study, view, viewport } = parts;

  return {
    open: layer.open,
    close: layer.close,
    // A function, not a copied value, so callers get the state of the moment.
    isOpen: () => state.isOpen,
    syncUi: view.syncUi,

    isImmersiveMode: viewport.isImmersiveMode,
    getModeId: () => state.modeRegistry.getModeId(),
    listModes: () => state.modeRegistry.listModes(),
    // Follow mode and the study button are synced after the mode has settled, also when the answer
    // is false. A rejection skips both and reaches the caller.
    async setMode(id: string, silent?: boolean, force?: boolean): Promise<boolean> {
      const isSet = await state.modeRegistry.setMode(id, silent, force);
      follow.sync();
      study.syncStudyFab();
      return isSet;
    },
    parkImmersive: () => state.modeRegistry.parkDivine(),
    notifyTrack: (track: WorkTrack) => state.modeRegistry.onTrack(track),
    openModeSheet: () => state.modeSheet.show(),

    getLyricLayout(): LyricLayout | 'land' {
      // Landscape is tested first, so a turned phone gives 'land' even for a work without words;
      // upright, such a work gives 'short' whatever lyricMode says.
      if (viewport.isLandscapeViewport()) return 'land';
      return state.hasLyricsTrack ? state.lyricMode : 'short';
    },
    setLyricLayout(layout: string) {
      // The layout arrives as any string; unknown ones are ignored without an error.
      if (layout !== 'long' && layout !== 'short') return;
      if (layout === 'short' && viewport.isFakeLandscape()) return;
      state.lyricMode = layout;
      // Stored before applying: in landscape applyViewMode may set lyricMode to 'long' by itself,
      // and that forced value must not end up as the user's preference.
      viewport.writeLyricModePref();
      view.applyViewMode();
    },
    toggleViewMode: view.toggleViewMode,
    /** Why a toggle would change nothing; empty when it would. */
    viewToggleBlock() {
      // The first reason that fits is given, so a wordless work in landscape answers 'no-lyrics'.
      if (!state.hasLyricsTrack) return 'no-lyrics';
      if (viewport.isFakeLandscape()) return 'fake-land';
      return viewport.isLandscapeViewport() ? 'viewport-land' : '';
    },
    // Any truthy value switches it on, so the string '0' does as well; callers should pass a real
    // boolean or number.
    setPinyin: (on: unknown) => state.lyrics.setShowPinyin(Boolean(on)),
    setTranslation: (on: unknown) => state.lyrics.setShowTranslation(Boolean(on)),

    seekLyric: playKey.seekLyric,
    toggleWorkPlay: playKey.toggleWorkPlay,
    toggleMyRead: follow.toggleMyRead,
    holdsTake: follow.holdsTake,
    exitFollowRead: follow.exit,
    hideFollowRecNow: follow.hideQuestion,

    openComments: comments.open,
    openCommentsForWork: comments.openForWork,
    hideCommentsNow: comments.hideNow,
    openShare: share.open,
    hideShare: share.close,
    hideShareNow: share.hideNow,
    openStudy: study.open,
    hideStudy: study.close,
    hideStudyNow: study.hideNow,
    openPlaylist: playlist.open,
    closePlaylist: playlist.close,
    hidePlaylistNow: playlist.hideNow,
    openSearch: search.openSearch,
    closeSearch: search.closeSearch,
    isSearchOpen: search.isSearchOpen,
  };
}
