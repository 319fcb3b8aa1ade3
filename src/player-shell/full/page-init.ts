/** Sets up what the page works with: words, record, looks, and the taps on its stage. */
import { createLyricsPanel } from '../lyrics-panel/lyrics-panel';
import { keepWorkPlaying } from './keep-playing';
import type { PageParts, PageState } from './page-state';

const CONTROLS = 'button, a, input, select, textarea';

/**
 * Fills in the late fields of the shared record: lyrics, vinyl, modeRegistry and modeSheet. The
 * three globals must be installed beforehand, because a missing one throws here and leaves the
 * fields after it unset.
 */
export function initPage(state: PageState, parts: PageParts): void {
  const { core, els, onToast, sleepTimer } = state;

  state.lyrics = createLyricsPanel({
    containerEl: els.lyricsBody,
    scrollEl: els.lyricsScroll,
    btnPinyin: els.btnPinyin,
    btnTranslation: els.btnTranslation,
    onToast,
    // Looks the registry up at each highlight, not now: state.modeRegistry is only set further
    // down.
    onHighlight: () =>
      state.modeRegistry.getMode()?.onLyricHighlight?.({ els, body: document.body, doc: document }),
  });
  state.vinyl = window.LmrVinylStage!.create({
    stageEl: els.vinylStage,
    albumArtEl: els.albumArt,
    labelEl: els.albumArtLabel,
    tonearmEl: els.tonearm,
    discImgEl: els.albumArtDisc,
    onStageClick: parts.view.toggleViewMode,
    onTonearmClick: () => core.toggle(),
  });
  state.modeRegistry = window.LmrPlayerModeRegistry!.create({
    elements: els,
    onViewChange: parts.view.applyViewMode,
    // Another mode may want another layout, so the view is applied again before the work is kept
    // playing.
    onModeChanged() {
      parts.view.applyViewMode();
      keepWorkPlaying(core, 'mode');
    },
  });
  // Has to follow the registry, which is handed over here as a value and not looked up later.
  state.modeSheet = window.LmrPlayerModeSheet!.create({
    registry: state.modeRegistry,
    fabEl: els.modeFab,
    sheetEl: els.modeSheet,
    overlayEl: els.modeOverlay,
    listEl: els.modeList,
    closeBtn: els.modeClose,
  });
  sleepTimer.bindUi({ btnEl: els.btnSleep });
  bindStage(state, parts);
}

/** A tap beside the controls changes between the record with some words, and the words alone. */
function bindStage({ els }: PageState, { view, viewport }: PageParts): void {
  const isLocked = () => document.body.dataset['screenLocked'] === 'true';

  // The listener sits on the whole panel, so taps on buttons and fields inside it arrive here too
  // and must be let through without a change of view. In landscape or with the screen locked,
  // nothing changes either.
  els.lyricsPanel.addEventListener('click', ({ target }) => {
    if ((target as Element).closest(CONTROLS) || viewport.isLandscapeViewport() || isLocked()) return;
    view.toggleViewMode();
  });
  els.vinylStage.addEventListener('keydown', event => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    // Without this, Space would also scroll the page.
    event.preventDefault();
    view.toggleViewMode();
  });
}
