import type { WorkTrack } from '../../kernel/work';
import type { LyricLayout } from './lyric-layout';
import type { PageParts, PageState } from './page-state';

export type PageApi = ReturnType<typeof buildPageApi>;

/** How the rest of the app drives the player's page. */
export function buildPageApi(state: PageState, mods: PageParts) {
  const { comments, follow, main, openclose, playlist, search, share, study, ui, viewport } = mods;

  return {
    open: openclose.open,
    close: openclose.close,
    isOpen: () => state.isOpen,
    syncUi: ui.syncUi,

    isImmersiveMode: viewport.isImmersiveMode,
    getModeId: () => state.modeRegistry.getModeId(),
    listModes: () => state.modeRegistry.listModes(),
    async setMode(id: string, silent?: boolean, force?: boolean): Promise<boolean> {
      const isSet = await state.modeRegistry.setMode(id, silent, force);
      follow.syncFollowReadHint();
      study.syncStudyFab();
      follow.probeFollowChrome('mode');
      return isSet;
    },
    parkImmersive: () => state.modeRegistry.parkDivine(),
    notifyTrack: (track: WorkTrack) => state.modeRegistry.onTrack(track),
    openModeSheet: () => state.modeSheet.show(),

    getLyricLayout(): LyricLayout | 'land' {
      if (viewport.isLandscapeViewport()) return 'land';
      return state.hasLyricsTrack ? state.lyricMode : 'short';
    },
    setLyricLayout(layout: LyricLayout) {
      if (layout === 'short' && viewport.isFakeLandscape()) return;
      state.lyricMode = layout;
      viewport.writeLyricModePref();
      ui.applyViewMode();
    },
    toggleViewMode: ui.toggleViewMode,
    /** Why a toggle would change nothing; empty when it would. */
    viewToggleBlock() {
      if (!state.hasLyricsTrack) return 'no-lyrics';
      if (viewport.isFakeLandscape()) return 'fake-land';
      return viewport.isLandscapeViewport() ? 'viewport-land' : '';
    },
    setPinyin: (on: unknown) => state.lyrics.setShowPinyin(Boolean(on)),
    setTranslation: (on: unknown) => state.lyrics.setShowTranslation(Boolean(on)),

    seekLyric: main.seekLyric,
    toggleWorkPlay: main.toggleWorkPlay,
    toggleMyRead: follow.toggleMyRead,
    exitFollowRead: follow.exitFollowRead,
    hideFollowRecNow: follow.hideFollowRecNow,

    openComments: comments.openComments,
    openCommentsForWork: comments.openCommentsForWork,
    hideCommentsNow: comments.hideCommentsNow,
    openShare: share.openShare,
    hideShare: share.hideShareUi,
    hideShareNow: share.hideShareNow,
    openStudy: study.openStudy,
    hideStudy: study.hideStudyUi,
    hideStudyNow: study.hideStudyNow,
    openPlaylist: playlist.openPlaylist,
    closePlaylist: playlist.closePlaylist,
    hidePlaylistNow: playlist.hidePlaylistNow,
    openSearch: search.openSearch,
    closeSearch: search.closeSearch,
    isSearchOpen: search.isSearchOpen,
  };
}
