/** Turns the whole hosting page a quarter, by style alone, while the phone stays upright. */
import { DIVINE_MODE } from '../constants';
import { LOCK_ID, paintLock, paintTurn, TURN_ID } from '../corner-buttons';
import { isDivine, isPortrait } from '../page-marks';
import { makeButton } from '../plugins/background/button-place';
import { announceStage } from '../stage';
import { putStyle } from '../style-element';
import { all, unset } from './page-manager';
import { RotationLock } from './rotation-lock';

type Orientation = 'portrait' | 'landscape';

interface RotationOptions {
  divineModeManager?: unknown;
  enableLockButton?: boolean;
}

const TURNED = 'divine-screen-rotated';
const TAG = '[ScreenRotationManager]';
/** By then the page is laid out anew. */
const NOTICE_MS = 100;
/**
 * The body takes the viewport's height as its width and is turned about its centre. On a 400 by
 * 800 viewport it is 800 wide and 400 high; margins of -200 and -400 pull it onto the middle, and
 * after the quarter turn it covers 400 by 800 exactly. The transform also makes the body the frame
 * for fixed elements inside it, so the corner keys turn along.
 */
const RULES = `
html.${TURNED} { overflow: hidden !important }
body.${TURNED} {
  position: fixed !important; top: 50% !important; left: 50% !important; overflow: hidden !important;
  width: 100vh !important; height: 100vw !important; min-height: 0 !important;
  margin: -50vw 0 0 -50vh !important; transform: rotate(90deg) !important;
}
body.${TURNED} :is(.app, .panel-player, .full-player, .full-player-bg, .full-immersive-host, .full-player-shell) {
  width: 100% !important; max-width: none !important; margin: 0 !important;
  height: 100% !important; min-height: 0 !important; max-height: 100% !important;
}
body.${TURNED} .app { padding: 0 !important; overflow: hidden !important }
body.${TURNED} :is(.app, .panel-player, .full-player-shell) { background: transparent !important }
body.${TURNED} .panel-player { inset: 0 !important }
body.${TURNED} :is(#full-lyrics-panel, #full-lyrics-scroll) {
  height: 100% !important; min-height: 0 !important; max-height: none !important;
  margin: 0 !important; padding: 0 2vh !important;
}`;

/**
 * Adds the turn to the lock. `isScreenRotated` is the state that both classes go by, and the
 * body's class and attribute are watched so that keys and turn follow the view without being
 * called.
 */
export class ScreenRotationManager extends RotationLock {
  _initialized = false;
  _orientationLocked = false;
  private _rotationStyleElement: HTMLStyleElement | null = null;
  /**
   * Class changes made by the callback itself are seen as well. That settles, since toggling a
   * class to the state it is already in writes nothing.
   */
  private readonly _modeObserver = new MutationObserver(() => this.updateButtonVisibility());

  constructor(readonly options: RotationOptions = {}) {
    super();
  }

  init(): void {
    if (this._initialized) return;
    this._initialized = true;
    this.createButtons();
    // Naming the attributes is enough to watch them; without `subtree` only the body itself is
    // observed, not the page inside it.
    this._modeObserver.observe(document.body, { attributeFilter: ['class', DIVINE_MODE.ATTRIBUTE] });
    this.updateButtonVisibility();
  }

  destroy(): void {
    // Goes first, so that the class changes made by `release` do not call back into an object that
    // is being taken down.
    this._modeObserver.disconnect();
    this.release();
    // Needed for a real orientation that was held without a turn; after `release` has ended a turn
    // it finds the flag cleared and does nothing.
    this.unlockScreenOrientation();
    this.orientationToggleButton?.remove();
    this.lockButton?.remove();
    this.orientationToggleButton = this.lockButton = null;
    this._initialized = false;
  }

  /** A button that the page has made itself keeps its own taps. */
  createButtons(): void {
    const button = (id: string, onTap: () => void) =>
      document.getElementById(id) ?? document.body.appendChild(makeButton(id, id, onTap));
    this.orientationToggleButton = button(TURN_ID, () => this.toggleScreenRotation());
    if (this.options.enableLockButton ?? true) this.lockButton = button(LOCK_ID, () => this.toggleLock());
  }

  /** Outside the long view the turn ends. A lock outlasts the view, but not divine mode. */
  updateButtonVisibility(): void {
    // Leaving divine mode ends turn and lock; leaving the long view ends the turn.
    if (!isDivine()) this.release();
    else if (!this.isInView && this.isScreenRotated) this.resetScreenRotation();
    // Inside the long view the keys stay as they are, so a class change there does not bring back
    // keys that have just been hidden.
    if (!isDivine() || !this.isInView) this.restoreButtonsNormalState();
    this.paintButtons();
  }

  toggleScreenRotation(): void {
    if (this.isScreenRotated) this.resetScreenRotation();
    else this.rotateScreen();
  }

  rotateScreen(): void {
    this.applyRotationStyles();
  }

  resetScreenRotation(): void {
    this.unlockScreenOrientation();
    this.removeRotationStyles();
  }

  applyRotationStyles(): void {
    const { documentElement: root, body } = document;
    // Set before the buttons are painted and shown, as the painting reads it.
    this.isScreenRotated = true;
    root.classList.add(TURNED);
    body.classList.remove('landscape-lyric-mode');
    // The two view classes stay on after the turn; just TURNED is taken back.
    body.classList.add(TURNED, 'portrait-long-mode', 'long-mode');
    this._rotationStyleElement = putStyle('divine-screen-rotation-style', RULES);
    // The status bar lies along the page's left edge now.
    const inset = getComputedStyle(root).getPropertyValue('--lmr-sat').trim();
    // Reads the inset before the next step sets it to zero. With 47px the left inset becomes 47px;
    // an empty or 0px value falls back to the browser's own safe area.
    root.style.setProperty(
      '--lmr-rotated-left',
      inset && inset !== '0px' ? inset : 'env(safe-area-inset-top, 0px)',
    );
    root.style.setProperty('--lmr-sat', '0px');
    this.blockClickListeners();
    this.paintButtons();
    this.showButtons();
    // A turn under the lock wakes the keys like any other input, and they fade again after the
    // same time.
    if (this.isLocked) this.showLockAWhile();
    this.announce();
  }

  removeRotationStyles(): void {
    const { documentElement: root, body } = document;
    // Cleared first: `unlockScreen` below reads it, and with the old value it would keep stage
    // taps blocked and show the corner key for a turned page.
    this.isScreenRotated = false;
    for (const element of [root, body]) element.classList.remove(TURNED);
    // Drops both inline overrides before the status bar is synced, so the sync does not run
    // against the zero inset of the turned page.
    unset(root, '--lmr-rotated-left --lmr-sat');
    window.LmrStatusBar?.sync();
    this._rotationStyleElement?.remove();
    this._rotationStyleElement = null;
    // This class sets none of these on the lists; whatever inline layout they carry at the end of
    // a turn is dropped, so the upright page lays them out by its style sheets.
    for (const list of all('#lyric-content, #long-lyrics-container')) {
      unset(list, 'height min-height max-height padding margin overflow position top left');
    }
    this.restoreClickListeners();
    this.restoreButtonsNormalState();
    // The end of a turn ends the lock as well. This also takes off the input listeners and the
    // hide timer.
    if (this.isLocked) this.unlockScreen();
    this.paintButtons();
    this.announce();
  }

  /**
   * A type such as 'landscape-primary' is cut to 'landscape'. Where the browser tells nothing, the
   * page's own portrait check decides.
   */
  detectDeviceOrientation(): Orientation {
    const told = /portrait|landscape/.exec(screen.orientation?.type ?? '')?.[0] as Orientation | undefined;
    return told ?? (isPortrait() ? 'portrait' : 'landscape');
  }

  /** Holds the real screen. The turn by style never asks for that. */
  async lockScreenOrientation(orientation: Orientation): Promise<boolean> {
    // A browser without this API throws here just as one that refuses does, and both end as
    // `false`.
    try {
      await (screen.orientation as unknown as { lock(to: Orientation): Promise<void> }).lock(orientation);
      this._orientationLocked = true;
    } catch (error) {
      console.warn(TAG, error);
      this._orientationLocked = false;
    }
    return this._orientationLocked;
  }

  unlockScreenOrientation(): void {
    // Lets go only of what `lockScreenOrientation` got hold of. The flag is cleared before the
    // call, so an unlock that throws is not tried again.
    if (!this._orientationLocked) return;
    this._orientationLocked = false;
    try {
      screen.orientation.unlock();
    } catch (error) {
      console.warn(TAG, error);
    }
  }

  private release(): void {
    // One branch is enough, because ending a turn unlocks too.
    if (this.isScreenRotated) this.resetScreenRotation();
    else if (this.isLocked) this.unlockScreen();
  }

  private paintButtons(): void {
    const { orientationToggleButton: turn, lockButton: lock, isScreenRotated: turned } = this;
    if (turn) paintTurn(turn, turned, turned ? '恢复竖屏' : '横竖屏切换');
    if (lock) paintLock(lock, this.isLocked);
  }

  private announce(): void {
    // The state is read when the timer fires: after two quick turns both notices tell the final
    // one. `getDivineStageSize` has to exist on the window by then.
    setTimeout(() => announceStage(this.isScreenRotated, window.getDivineStageSize!()), NOTICE_MS);
  }
}
