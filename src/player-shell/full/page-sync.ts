/** Brings the whole page in line with what the player holds. Its clock and words move on their own between. */
import { paintIcon } from '../../kernel/paint-icon';
import { probe } from '../../kernel/probe';
import type { WorkTrack } from '../../kernel/work';
import { formatTime } from '../core/format-time';
import { pushToIsland } from './island-pushes';
import { createLyricLayouts, type LyricLayouts } from './lyric-layout';
import type { PageParts, PageState } from './page-state';
import { paintSeekBar } from './seek-bar';

export interface PageSync extends Omit<LyricLayouts, 'noteWords'> {
  syncUi(): void;
  syncLoopBtn(): void;
  /** The clock and the seek bar. */
  paintTimes(): void;
}

/**
 * From the loop mode's id to the name of its picture in the images table.
 */
const LOOP_IMAGES = { single: 'loopOne', once: 'loopOnce', keep: 'loopKeep', list: 'loopList' } as const;

/** "--:--" until the length is known. */
const lengthText = (seconds: number) =>
  Number.isFinite(seconds) && seconds > 0 ? formatTime(seconds) : '--:--';

export function createPageSync(state: PageState, parts: PageParts): PageSync {
  const { core, els, images } = state;
  // noteWords stays in here for syncUi; the other layout functions are handed on as part of the
  // result.
  const { noteWords, ...layouts } = createLyricLayouts(state, parts);

  // The author's name goes before the artist. With neither, the line is hidden so that it leaves
  // no empty row.
  function paintTitle({ title = '', author_name, artist }: WorkTrack): void {
    els.title.textContent = title;
    els.meta.textContent = author_name || artist || '';
    els.meta.hidden = !els.meta.textContent;
    pushToIsland('title', ({ setPair }) => setPair?.(title, els.meta.textContent ?? ''));
  }

  function paintTimes(): void {
    const now = core.getState();
    els.timeCurrent.textContent = formatTime(now.currentTime);
    els.timeDuration.textContent = lengthText(now.duration);
    // While a finger holds the bar, its thumb is left alone; the clock and the loaded part still
    // move.
    paintSeekBar(els.seek, now, state.seeking !== null);
  }

  function syncLoopBtn(): void {
    const { id, label } = core.getLoopMeta();
    els.btnLoop.setAttribute('aria-label', label);
    els.btnLoop.title = label;
    pushToIsland('loop', ({ setLabel }) => setLabel?.(label));
    // A mode without a picture borrows the list's, and with none of those the source is empty.
    const source = images[LOOP_IMAGES[id]] ?? images['loopList'] ?? '';
    paintIcon(els.btnLoop.querySelector('img'), source);
    // Only "keep" is reported: hasKey tells a missing entry (0) from one that leads to another
    // picture (1).
    if (id === 'keep' && !source.includes('loop_keep')) {
      const hasKey = images['loopKeep'] ? 1 : 0;
      probe('loop.icon', {
        reason: 'icon-miss',
        mode: id,
        hasKey,
        src: source.slice(0, 120),
        key: 'loop-icon',
      });
    }
  }

  return {
    ...layouts,
    syncLoopBtn,
    paintTimes,
    // The order matters: cover, words and times are brought up to date first, and the pushes that
    // follow read their results back from the page.
    syncUi() {
      // Comes before the early return, so it goes out even when no work is held.
      pushToIsland('comment');
      const { track, playing } = core.getState();
      if (!track || window.LmrPlaySlots?.allowEmptyOpen()) return;
      paintTitle(track);
      parts.content.syncCover(track);
      // Takes the address that the large cover has after syncCover, not the one in the track.
      pushToIsland('cover', ({ setSrc }) => setSrc?.(els.coverArtLarge.src));
      noteWords(track);
      parts.content.syncLyrics(track);
      pushToIsland('act');
      layouts.applyViewMode();
      state.vinyl.setPlaying(playing);
      pushToIsland('transport');
      paintTimes();
      // Read back after paintTimes, so the island shows the very same text, "--:--" included.
      const [now, length] = [els.timeCurrent, els.timeDuration].map(({ textContent }) => textContent ?? '');
      pushToIsland('progress', ({ setText }) => setText?.(now!));
      pushToIsland('duration', ({ setPair }) => setPair?.(length!, length!));
      parts.playKey.paintMainPlayBtn();
      syncLoopBtn();
    },
  };
}
