/** Brings the work's cover and words to the page, and shows the keys that its words allow. */
import { probe } from '../../kernel/probe';
import { hasText, idOf, trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import type { PageParts, PageState } from './page-state';

export interface CoverLyricsSync {
  syncCover(track: WorkTrack): void;
  syncLyrics(track: WorkTrack): void;
  /** Whether the words follow the recording. */
  hasFollowTimed(): boolean;
  syncLyricToolbar(): void;
}

const hasWords = (track: WorkTrack) => hasText(track) || Boolean(track.srt_head?.trim());

export function createCoverLyricsSync(state: PageState, parts: PageParts): CoverLyricsSync {
  const { core, els, images } = state;
  let hintShown = false;

  /** During a switch the words follow the work that sounds or is wanted, whichever record comes by. */
  function sourceOf(track: WorkTrack): WorkTrack | undefined {
    const sounding = core._engineTrackId;
    if (!sounding) {
      const wanted = window.LmrNextLane!.pushWantCue(core, track);
      const isWanted = !core._loadWantId || idOf(wanted) === core._loadWantId;
      return wanted && isWanted ? wanted : undefined;
    }
    const records = [track, core.track, core._engineQueueTrack()].filter(row => row !== null);
    const matching = records.filter(row => idOf(row) === sounding);
    return matching.find(hasWords) ?? matching[0];
  }

  const hasFollowTimed = () => state.lyrics.hasTimedLyrics();

  /** "Scroll by hand", under the seek bar of the short layout. */
  function syncNoSrtHint(): void {
    const shown = state.lyrics.noSrtYinHint() && parts.follow.hintPlace() === 'short';
    els.noSrtHint.hidden = !shown;
    els.noSrtHint.setAttribute('aria-hidden', String(!shown));
    if (shown && !hintShown) {
      const nCue = state.lyrics.getCues().length;
      const facts = { status: 'hint', timed: 0, yin: 1, nCue, hint: 1 };
      probe('lyric.yinduiyi', { via: 'overlay', ...facts, key: 'short' });
    }
    hintShown = shown;
  }

  return {
    syncCover(track) {
      state.vinyl.setCoverUrl(trackArtworkUrl(track) || images['defaultCover'] || '');
      state.modeRegistry.onTrack(track);
    },
    syncLyrics(track) {
      const source = sourceOf(track);
      if (!source) return;
      state.lyrics.setTrack(source);
      if (state.lastTime > 0) state.lyrics.updateTime(state.lastTime);
    },
    hasFollowTimed,
    syncLyricToolbar() {
      state.lyrics.updateToolbar();
      if (!state.hasLyricsTrack)
        for (const button of [els.btnPinyin, els.btnTranslation]) button.hidden = true;
      const timed = hasFollowTimed();
      for (const button of [els.btnPrevLyric, els.btnNextLyric]) button.hidden = !timed;
      parts.study.syncStudySheetButtons(timed);
      syncNoSrtHint();
    },
  };
}
