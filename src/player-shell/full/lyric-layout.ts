/** The words beside the record, or the words alone on the whole page. */
import type { WorkTrack } from '../../kernel/work';
import { useYinDuiYiLyricLayout } from '../lyrics-panel/lyric-mode';
import type { PageParts, PageState } from './page-state';

export type LyricLayout = 'long' | 'short';

export interface LyricLayouts {
  /** Puts the chosen layout on the page; a turned phone always gets the long one. */
  applyViewMode(): void;
  toggleViewMode(): void;
  /** Tells the immersive modes, which lay out their own words. */
  syncDivineLyricBodyClasses(long: boolean): void;
  /** Finds out whether the work has words. Rows of lists get theirs a moment later. */
  noteWords(track: WorkTrack): void;
}

declare global {
  interface Window {
    /** An immersive mode shows the long words. */
    isLongMode?: boolean;
  }
}

export function createLyricLayouts(state: PageState, parts: PageParts): LyricLayouts {
  const { els, panel } = state;
  const { classList: body } = document.body;

  function applyViewMode(): void {
    // What the landscape forces is not the user's choice, and isn't stored.
    const wide = state.isOpen && parts.viewport.isLandscapeViewport();
    if (wide && state.hasLyricsTrack) state.lyricMode = 'long';
    const modes = state.modeRegistry;
    const long = state.lyricMode === 'long' && state.hasLyricsTrack && modes.getModeId() !== 'random';
    modes.applyView({ view: long ? 'lyrics' : 'stage', hasLyrics: state.hasLyricsTrack });

    const immersive = parts.viewport.isImmersiveMode();
    const vinyl = !long && !immersive && !modes.surfaceOwner().startsWith('native-');
    state.vinyl.setVisible(vinyl);
    panel.classList.toggle('is-long-lyrics', long);
    panel.querySelector('.full-player')!.classList.toggle('is-long-lyrics', long);
    els.miniPlay.hidden = !long;
    state.lyrics.setViewMode(long ? 'long' : 'short');
    parts.follow.sync();
    parts.content.syncLyricToolbar();
    body.toggle('lmr-full-player-vinyl', vinyl && state.isOpen);
    body.toggle('lmr-full-player-lyrics', long && state.isOpen);
    syncDivineLyricBodyClasses(long);
    if (immersive) modes.getMode()?.onLyricHighlight?.({ els, body: document.body, doc: document });
    window.LumoraNativeApp?.syncNativeCloudChrome();
  }

  function syncDivineLyricBodyClasses(long: boolean): void {
    body.remove('portrait-long-mode', 'long-mode', 'landscape-lyric-mode');
    const immersive = state.isOpen && parts.viewport.isImmersiveMode();
    window.isLongMode = immersive && long;
    if (!immersive) return;
    if (parts.viewport.isLandscapeViewport()) body.add('landscape-lyric-mode', 'long-mode');
    else if (long) body.add('portrait-long-mode', 'long-mode');
    window.LmrImmersiveChrome?.updateLockUi();
  }

  return {
    applyViewMode,
    syncDivineLyricBodyClasses,
    toggleViewMode() {
      if (!state.hasLyricsTrack || parts.viewport.isFakeLandscape()) return;
      if (state.modeRegistry.getModeId() === 'random') return;
      const long = state.lyricMode === 'long';
      if (long && parts.viewport.isLandscapeViewport()) return;
      state.lyricMode = long ? 'short' : 'long';
      parts.viewport.writeLyricModePref();
      applyViewMode();
    },
    noteWords(track) {
      // Leaving the long immersive view for that moment would end its turn and its lock.
      const staysLong = Boolean(window.isLongMode) && !track._lmrLyricsLoaded;
      state.hasLyricsTrack =
        Boolean(track.srt || track.yuanwen || track.yiwen) || useYinDuiYiLyricLayout(track) || staysLong;
    },
  };
}
