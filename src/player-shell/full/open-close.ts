/** Raises the player over the app, and gives the app back where it was left. */

import { isPageOpen, playerPhases } from '../../kernel/player-phase';
import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { within } from '../../kernel/request/within';
import { warmIcons } from '../../kernel/warm-icons';
import { onceSheets } from '../sheets/late-sheets';
import { clearPlayer } from '../sheets/over-player';
import { keepWorkPlaying, reportBodyPaint, setSheetSettled } from './keep-playing';
import type { OpenOutcome } from './open-probes';
import { divineManager } from './page-gates';
import type { PageParts, PageState } from './page-state';

export interface OpenClose {
  /** False when there is nothing to show. */
  open(): boolean;
  /** Opens it, and settles once it has the screen. */
  show(): Promise<void>;
  /** With `skipNav` another screen follows: the history stays as it is, and the hub isn't told. */
  close(skipNav?: boolean): void;
}

const BACK_KEY = 'full-player';
const OPEN_CLASS = 'lmr-full-player-open';
/** A press must not leave its button empty, also when the network is gone by then. */
const CHANGING_ICONS = [
  'play',
  'pause',
  'playFull',
  'pauseFull',
  'loopList',
  'loopOne',
  'loopOnce',
  'loopKeep',
];
const EXPAND_MS = 300;
/** The look of the page is put up before it shows, but nobody waits longer for it. */
const LOOK_PATIENCE_MS = 1000;
const NATIVE_PATIENCE_MS = 4000;
/** The phone's own player page reports its end sooner than that. */
const NATIVE_CLOSE_MS = 400;

export function createOpenClose(state: PageState, parts: PageParts): OpenClose {
  const { core, panel } = state;
  const root = document.documentElement;
  const opening = createLatest();
  const phases = playerPhases();
  /** Ends the movement that is under way, up or down. */
  let movement = 0;
  let rising = Promise.resolve();

  const app = () => window.LumoraNativeApp;
  const layers = () => window.LmrLayers!;
  const isNativeScreenOpen = () => Boolean(app()?.isNativePlayerUiOpen());
  /** The page has gone. */
  let endClose = () => {};

  const isDrawnNatively = () => state.modeRegistry.surfaceOwner().startsWith('native-');

  function markOpen(open: boolean): void {
    for (const { classList } of [root, document.body]) classList.toggle(OPEN_CLASS, open);
  }

  function clearPageColour(): void {
    for (const { style } of [document.body, panel]) style.removeProperty('background-color');
  }

  function openLayer(): void {
    layers().open({
      key: BACK_KEY,
      kind: 'stage',
      element: panel,
      hide: how =>
        new Promise<void>(done => {
          endClose = done;
          finishClose(how === 'closed');
        }),
    });
  }

  function open(): boolean {
    // Signing out empties the player, and the question about a take is asked on its page.
    const mayBeEmpty = () => parts.follow.holdsTake() || window.LmrPlaySlots?.allowEmptyOpen();
    if (!core.getState().track && !mayBeEmpty()) return false;
    if (isPageOpen() && phases.page !== 'leaving') {
      parts.view.syncUi();
      return true;
    }
    phases.page = 'rising';
    clearTimeout(movement);
    setSheetSettled(false);
    window.__lmrOpenQueueAt = Date.now();
    state.lyricMode = parts.viewport.readLyricModePref();
    parts.study.syncStudyFab();
    window.LmrScrollHold!.stash();
    markOpen(true);
    void window.LmrPlayerSheets?.reportHomeLift('open');
    const takeover = Boolean(app()?.prepareNativePlayerOpen());
    panel.classList.remove('is-collapsing', 'is-expanded');
    clearPageColour();
    openLayer();
    const dressed = state.modeRegistry.onOpen();
    parts.view.syncUi();
    rising = rise(takeover, dressed);
    return true;
  }

  async function rise(takeover: boolean, dressed: Promise<unknown>): Promise<void> {
    const current = opening.begin();
    await within(takeover ? NATIVE_PATIENCE_MS : LOOK_PATIENCE_MS, dressed).catch(() => {});
    const tap = window.__lmrMiniExpandPending;
    window.__lmrMiniExpandPending = null;
    if (!current()) return;

    const overlay = isNativeScreenOpen();
    if (!overlay) showPanel();
    app()?.settleWebFullPlayerAccept();
    keepWorkPlaying(core, 'open');
    const outcome: OpenOutcome = {
      openMs: Date.now() - window.__lmrOpenQueueAt!,
      want: state.modeRegistry.getModeId(),
      takeover,
      overlay,
      owner: isDrawnNatively() ? 'native' : 'web',
    };
    const expand = () => {
      if (current()) settle(outcome, tap);
    };
    const context = { panel, EXPAND_MS, modeRegistry: state.modeRegistry, miniExpandPending: tap };
    window.LmrPlayerHeroExpand!.runOpen(context, expand);
  }

  function showPanel(): void {
    panel.hidden = false;
    // Laid out below the screen first, or there would be nothing to rise from.
    void panel.offsetHeight;
    if (!panel.contains(document.activeElement)) panel.focus({ preventScroll: true });
  }

  function settle(outcome: OpenOutcome, tap: Window['__lmrMiniExpandPending']): void {
    if (phases.page === 'rising') phases.page = 'open';
    if (!outcome.overlay) panel.classList.add('is-expanded');
    movement = window.setTimeout(() => {
      setSheetSettled(true);
      void window.LmrPlayerSheets?.reportHomeLift('settled');
      // The playlist may have been asked for already, and would go with the bar, which is out of sight anyway.
      if (!document.body.classList.contains('lmr-mini-queue-open')) state.miniBar.setVisible(false);
      reportBodyPaint('open');
      onceSheets(probes => probes.reportOpen(outcome, tap));
    }, EXPAND_MS);
  }

  function close(skipNav = false): void {
    // Asked before the stack is touched: closing the question above the page would drop its recording.
    if (!isPageOpen() || isHeld(!skipNav)) return;
    clearPlayer();
    if (!layers().close(BACK_KEY, skipNav ? 'replaced' : 'closed')) finishClose(!skipNav);
  }

  function finishClose(byUser: boolean): void {
    if (!isPageOpen() || isHeld(byUser)) return;
    window.LmrAudioStandby?.beforeWebClose(state.modeRegistry);
    window.LmrScrollHold!.settlePin(() => setSheetSettled(false));
    if (root.classList.contains('lmr-native-player-ui')) panel.hidden = true;
    if (!isNativeScreenOpen()) return collapse(byUser);

    // Its own end closes this page too.
    app()?.closeNativePlayerUi({ deferChrome: true });
    phases.page = 'leaving';
    opening.drop();
    clearTimeout(movement);
    movement = window.setTimeout(() => {
      probe('native-ui.close', { reason: 'sheet-timeout', key: 'sheet-timeout' });
      collapse(byUser);
    }, NATIVE_CLOSE_MS);
  }

  /** A recording that nobody has decided on holds the page: the question must be seen. */
  function isHeld(byUser: boolean): boolean {
    if (phases.page === 'asking') phases.page = 'open';
    // Back has taken the page's entry. It returns once the stack is through, and before the question's.
    queueMicrotask(() => {
      if (phases.page === 'asking' && !layers().isOpen(BACK_KEY)) openLayer();
    });
    const decided = () => {
      if (phases.page === 'asking') close(!byUser);
    };
    if (!parts.follow.holdsPage(decided)) return false;
    phases.page = 'asking';
    if (!isNativeScreenOpen()) {
      showPanel();
      panel.classList.add('is-expanded');
    }
    return true;
  }

  function collapse(byUser: boolean): void {
    phases.page = 'closed';
    opening.drop();
    clearTimeout(movement);
    if (panel.hidden) return settleClose(byUser);
    reportBodyPaint('close');
    window.LmrPlayerSheets?.reportHiddenTopBar();
    clearPageColour();
    panel.classList.remove('is-expanded');
    panel.classList.add('is-collapsing');
    revealMiniBar();
    movement = window.setTimeout(() => settleClose(byUser), EXPAND_MS);
  }

  function settleClose(byUser: boolean): void {
    state.lyricMode = parts.viewport.readLyricModePref();
    parts.search.closeSearch();
    window.LmrScrollHold!.settlePin(() => setSheetSettled(false));
    panel.classList.remove('is-long-lyrics', 'is-expanded', 'is-collapsing');
    panel.querySelector('.full-player')!.classList.remove('is-long-lyrics');
    panel.hidden = true;
    window.LmrPlayerHeroExpand!.runClose({ panel });
    void state.modeRegistry.onClose();
    keepWorkPlaying(core, 'close');
    document.body.classList.remove('lmr-full-player-vinyl', 'lmr-full-player-lyrics');
    parts.view.syncDivineLyricBodyClasses(false);
    markOpen(false);
    window.LmrScrollHold!.restore();
    divineManager()?.getScreenRotationManager()?.updateButtonVisibility();
    showMiniBar();
    endClose();
    app()?.endNativePlayerSheetChrome();
    window.LmrAudioStandby?.webClose(state.modeRegistry);
    if (byUser) state.onClose();
  }

  /** The sinking page uncovers it, rather than leaving a gap that it then jumps into. */
  function revealMiniBar(): void {
    if (document.body.classList.contains('lmr-mode-random')) return;
    window.__lmrForceMiniBar = 1;
    state.miniBar.setVisible(core.getState().track !== null);
    window.__lmrForceMiniBar = 0;
  }

  function showMiniBar(): void {
    window.__lmrHoldMiniBar = 0;
    window.__lmrForceMiniBar = 0;
    state.miniBar.setVisible(core.getState().track !== null);
    state.miniBar.syncNow();
  }

  /** With the first work, and bit by bit: whoever plays something is likely to open the page. */
  async function getReady(): Promise<void> {
    core.off('trackchange', getReady);
    await warmIcons(panel, CHANGING_ICONS);
    panel.classList.add('is-ready');
  }
  core.on('trackchange', getReady);

  function show(): Promise<void> {
    open();
    return rising;
  }

  return { open, show, close };
}
