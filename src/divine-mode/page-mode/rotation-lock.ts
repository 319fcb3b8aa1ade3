/** The lock of a hosting page: which keys show, and which taps get through. The rotation builds on it. */
import { probe } from '../../kernel/probe';
import { AUTO_HIDE_MS, LOCK_ID, paintLock, TURN_ID } from '../corner-buttons';
import { bodyHas, isDivine, isPortrait, isPortraitLong } from '../page-marks';
import { all, force, unset } from './page-manager';

/**
 * Under the lock a click on one of these is left to the key itself and does not wake the hidden
 * ones.
 */
const OWN_KEYS = `#play-btn, #mini-play-btn, #zfpc-fp-play, #zfpc-fp-mini-play, #${TURN_ID}, #${LOCK_ID}, .divine-special-effect-btn, .divine-audio-toggle-btn`;
/**
 * These lie partly inside the lyrics and cover areas; a tap on them goes through even while the
 * area around them is blocked.
 */
const CONTROLS = `${OWN_KEYS}, button, a, input, select, textarea, [onclick], #full-btn-play, .full-mini-play`;
/** A tap on these switches between long and short lyrics. */
const STAGE = `#album-art-wrapper, #full-cover-art-stage, #lyrics-container, #full-lyrics-panel, #lyric-content,
  #full-lyrics-scroll, #long-lyrics-container`;
const CORNER = {
  position: 'fixed',
  right: '2px',
  bottom: '2px',
  'align-items': 'center',
  'justify-content': 'center',
};

/** Pages of the second kind name their keys otherwise. */
const play = () => document.getElementById('play-btn') ?? document.getElementById('zfpc-fp-play');
const miniPlay = () =>
  document.getElementById('mini-play-btn') ?? document.getElementById('zfpc-fp-mini-play');
/**
 * Looks upwards from the target, so a tap on an icon inside a button counts as the button. A
 * target that is no element is in nothing.
 */
const isIn = ({ target }: Event, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;

/**
 * Runs in the capture phase on the document, so the tap is stopped before handlers further down
 * the page see it.
 */
function blockStageTap(event: Event): void {
  if (!isIn(event, STAGE) || isIn(event, CONTROLS)) return;
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Two states need stage taps blocked, the lock and the turned page, and both share one listener.
 * Whoever ends one of them has to check the other before letting taps through again.
 */
export class RotationLock {
  isScreenRotated = false;
  isLocked = false;
  orientationToggleButton: HTMLElement | null = null;
  lockButton: HTMLElement | null = null;
  _portraitLongModePlaying = false;
  private hideTimer = 0;

  /**
   * A page without `window.isLongMode` counts as long; only a value that is set and falsy says
   * otherwise.
   */
  _checkPortraitLongMode() {
    return {
      isLandscapeLyricMode: bodyHas('landscape-lyric-mode'),
      isPortraitLongMode: bodyHas('portrait-long-mode'),
      isPortrait: isPortrait(),
      isActuallyPortraitLongMode: isPortraitLong() && Boolean(window.isLongMode ?? true),
    };
  }

  protected get isInView(): boolean {
    return this._checkPortraitLongMode().isActuallyPortraitLongMode;
  }

  _setLockAutoHidden(hidden: boolean): void {
    this.lockButton?.classList.toggle('is-auto-hidden', hidden);
  }

  _setChromeIdle(idle: boolean): void {
    document.body.classList.toggle('divine-chrome-idle', idle);
  }

  /**
   * One play key shows at most. In the long view `show` puts the small key in the corner and hides
   * the main one; elsewhere it shows the main key and hides the small one. With `show` false both
   * go.
   */
  manageButtons(show: boolean): void {
    const inCorner = show && this.isInView;
    force(play(), { display: show && !inCorner ? 'block' : 'none' });
    force(miniPlay(), inCorner ? { ...CORNER, display: 'flex' } : { display: 'none' });
    // On hiding, a locked page fades just its lock button, while an unlocked one marks the whole
    // body idle. The two marks are not set together here.
    this._setLockAutoHidden(!show && this.isLocked);
    this._setChromeIdle(!show && !this.isLocked);
  }

  showButtons(): void {
    this.manageButtons(true);
  }

  hideButtons(): void {
    // Outside the long view, on an unturned page, there is nothing to hide for, so the page gets
    // its own display values back.
    if (this.isInView || this.isScreenRotated) this.manageButtons(false);
    else this.restoreButtonsNormalState();
  }

  restoreButtonsNormalState(): void {
    // Has to name all that `manageButtons` sets on the small key: display, position, right,
    // bottom, align-items and justify-content. Building the list from CORNER keeps both in step.
    unset(miniPlay(), `display ${Object.keys(CORNER).join(' ')}`);
    const others = `#play-btn, #zfpc-fp-play, #zfpc-fp-mini-play, #zfpc-fp-jiaohu, #zfpc-fp-controls,
      #divine-plugin-selector-btn, .jiaohu-container, .controls, .progress-container`;
    for (const element of all(others)) unset(element, 'display');
    this._setChromeIdle(false);
    // While locked, the fading of the lock button is left to its timer.
    if (!this.isLocked) this._setLockAutoHidden(false);
  }

  blockClickListeners(): void {
    // Adding the same function with the same capture flag twice keeps one listener, so the lock
    // and the turn may both call this.
    document.addEventListener('click', blockStageTap, true);
  }

  restoreClickListeners(): void {
    document.removeEventListener('click', blockStageTap, true);
  }

  toggleLock(): void {
    if (this.isLocked) this.unlockScreen();
    else this.lockScreen();
  }

  lockScreen(): void {
    this.isLocked = true;
    document.body.dataset['screenLocked'] = 'true';
    // This hides the lock button too, as `isLocked` is set by now; `showLockAWhile` below brings
    // it back and starts its timer. The other way round it would vanish at once.
    this.manageButtons(false);
    if (this.lockButton) paintLock(this.lockButton, true);
    this.blockClickListeners();
    this.showLockAWhile();
    // `blockStageTap` stops propagation, but listeners on the same node still run, so a blocked
    // tap also wakes the keys.
    for (const type of ['click', 'keydown']) document.addEventListener(type, this.onLockedInput, true);
  }

  unlockScreen(): void {
    // Cleared before the display is restored, because `restoreButtonsNormalState` leaves the lock
    // button faded while this is true.
    this.isLocked = false;
    delete document.body.dataset['screenLocked'];
    if (this.lockButton) paintLock(this.lockButton, false);
    this.restoreButtonsNormalState();
    if (isDivine() && (this.isInView || this.isScreenRotated)) this.showButtons();
    // A turned page has no short lyrics to switch to.
    if (!this.isScreenRotated) this.restoreClickListeners();
    this.cleanupLockedButtonClickHandler();
  }

  cleanupLockedButtonClickHandler(): void {
    clearTimeout(this.hideTimer);
    for (const type of ['click', 'keydown']) document.removeEventListener(type, this.onLockedInput, true);
  }

  handlePlaybackStateChange(playing: boolean): void {
    this._portraitLongModePlaying = playing;
    // A pause, another view or the end of divine mode gives the page its own keys back, even under
    // a lock.
    if (!playing || !this.isInView || !isDivine()) return this.restoreButtonsNormalState();
    this.showButtons();
    if (this.isLocked) this.showLockAWhile();
  }

  /** While the work plays, the play key comes and goes with the lock. */
  protected showLockAWhile(): void {
    this._setLockAutoHidden(false);
    clearTimeout(this.hideTimer);
    // Whether the work plays is asked when the time is up, not when it starts: a pause in between
    // leaves the play key visible and fades the lock alone.
    this.hideTimer = window.setTimeout(() => {
      if (this._portraitLongModePlaying) this.hideButtons();
      else this._setLockAutoHidden(true);
    }, AUTO_HIDE_MS);
  }

  /**
   * An arrow function kept in a field, so that adding and removing use the same reference.
   */
  private readonly onLockedInput = (event: Event): void => {
    // A click on the lock key itself goes straight to `toggleLock`. Key presses have no such
    // exception.
    if (event.type === 'click' && isIn(event, OWN_KEYS)) return;
    if (this._portraitLongModePlaying && this.isInView) this.showButtons();
    this.showLockAWhile();
  };
}

export function unlockScreen(rotation?: RotationLock): void {
  if (rotation) rotation.unlockScreen();
  else probe('divine.unlock', { reason: 'no-ctx' });
}
