/** The page's other keys. */
import type { PageParts, PageState } from './page-state';

/**
 * In ms, counted from the last input: typing at 0, 80 and 150 runs one search, at 270.
 */
const SEARCH_PAUSE_MS = 120;
/**
 * Passes `run` on bare, so a method given here, such as `playlist.open`, must work without its
 * object as `this`.
 */
const onTap = (element: HTMLElement, run: () => void) => element.addEventListener('click', run);

/**
 * To be called once for a page: a second call would add the inline handlers again, and one tap on
 * `miniPlay` could toggle twice.
 */
export function bindControls(state: PageState, parts: PageParts): void {
  const { core, els } = state;
  const { comments, follow, playKey, playlist, share, study } = parts;

  onTap(els.btnPrevLyric, () => playKey.seekLyric(-1));
  onTap(els.btnNextLyric, () => playKey.seekLyric(1));
  els.miniPlay.addEventListener('click', event => {
    event.stopPropagation();
    // Follow-reading has the first say; the player toggles only when `pressPlay` returns something
    // falsy.
    if (!follow.pressPlay()) core.toggle();
  });
  onTap(els.btnOpenPlaylist, playlist.open);
  onTap(els.btnComment, comments.open);
  onTap(els.commentClose, comments.close);
  onTap(els.btnShare, share.open);
  onTap(els.btnStudy, study.open);
  onTap(els.btnMyRead, follow.toggleMyRead);
  onTap(els.dim, () => {
    // Only the topmost layer closes with a tap, and none when nothing is open.
    const key = window.LmrLayers!.top()?.key;
    // A tap beside that question must not cost a recording.
    if (key && key !== 'player-follow-save') window.LmrLayers!.close(key);
  });

  bindSearch(state, parts);
}

function bindSearch({ els }: PageState, { search }: PageParts): void {
  let waiting = 0;
  els.searchTrigger.addEventListener('click', event => {
    event.preventDefault();
    search.openSearch();
  });
  onTap(els.searchCancel, search.closeSearch);
  const find = () => {
    clearTimeout(waiting);
    // The words are read when the timer fires, not when it is set.
    waiting = window.setTimeout(() => search.runPlayerSearch(els.searchInput.value), SEARCH_PAUSE_MS);
  };
  els.searchInput.addEventListener('input', find);
  // The hits of these words may have been tapped away.
  onTap(els.searchInput, () => !els.searchDrop.hasChildNodes() && find());
}
