/** The two buttons in the corner of the long immersive view: turn the page, and lock it against stray taps. */
import { AUTO_HIDE_MS, LOCK_ID, paintLock, paintTurn, TURN_ID } from '../../divine-mode/corner-buttons';
import { bodyHas, isLocked, isTurned } from '../../divine-mode/page-marks';
import type { DivineModePlugin } from '../../divine-mode/plugin';
import { makeButton } from '../../divine-mode/plugins/background/button-place';
import { announceStage } from '../../divine-mode/stage';
import { isNativeApp } from '../../kernel/native-bridge';

export interface ImmersiveChrome {
  /**
   * The mode's id isn't used. Calling this again is harmless to the corner buttons, which are made
   * once and kept until `stop`. Without a plugin only its own two buttons are skipped.
   */
  start(modeId: string, plugin: DivineModePlugin | null): void;
  /** Also ends the lock and the turn. */
  stop(): void;
  /**
   * Nothing here watches the page's classes, so this has to be called after they change.
   */
  updateLockUi(): void;
  revivePluginButtons(plugin: DivineModePlugin | null): void;
  /** Fits the layers to the host, and tells the backgrounds its size. */
  syncStage(): void;
}

declare global {
  interface Window {
    LmrImmersiveChrome?: ImmersiveChrome;
  }
}

const LONG_VIEW = ['lmr-immersive-active', 'portrait-long-mode', 'lmr-full-player-open'];
/**
 * A tap on one of these doesn't bring a faded lock button back; a tap elsewhere does.
 */
const OWN_KEYS = `#${LOCK_ID}, #${TURN_ID}, .divine-special-effect-btn, .divine-audio-toggle-btn, .full-mini-play`;
const FILLING = {
  position: 'absolute',
  inset: '0',
  width: '100%',
  height: '100%',
  transform: 'none',
  margin: '0',
};

const panel = () => document.getElementById('panel-player');

function syncStage(): void {
  const host = document.getElementById('full-immersive-host');
  for (const layer of host?.children ?? []) Object.assign((layer as HTMLElement).style, FILLING);
  // A host that is missing or has no size yet measures 0, and the window's size is sent instead.
  announceStage(isTurned(), {
    width: host?.clientWidth || innerWidth,
    height: host?.clientHeight || innerHeight,
  });
}

function setTurned(on: boolean): void {
  // `updateLockUi` releases the turn whenever the long view is off, so without this check each
  // such call would announce the stage again.
  if (on === isTurned()) return;
  const native = isNativeApp();
  // In the app all three elements carry the mark, in a browser the body alone. Turning back clears
  // both marks, whichever was set.
  for (const element of [panel(), document.body, document.documentElement]) {
    element?.classList.toggle('lmr-native-fake-landscape', on && native);
    element?.classList.toggle('divine-screen-rotated', on && !native && element === document.body);
  }
  requestAnimationFrame(syncStage);
}

function revivePluginButtons(plugin: DivineModePlugin | null): void {
  plugin?.specialEffectManager?.createButton();
  plugin?.audioToggleManager?.createButton();
}

export function installCornerChrome(): void {
  let buttons: { turn: HTMLElement; lock: HTMLElement } | null = null;
  let hideTimer = 0;

  // Each call restarts the countdown, so the button fades only after a quiet spell. Once unlocked,
  // no timer is set and it stays in sight.
  function showLockAWhile(): void {
    clearTimeout(hideTimer);
    buttons?.lock.classList.remove('is-auto-hidden');
    if (isLocked())
      hideTimer = window.setTimeout(() => buttons?.lock.classList.add('is-auto-hidden'), AUTO_HIDE_MS);
  }

  function onLockedInput({ type, target }: Event): void {
    if (type === 'keydown' || !(target as Element).closest?.(OWN_KEYS)) showLockAWhile();
  }

  function setLocked(on: boolean): void {
    // The mark has to change before `showLockAWhile` runs, which asks `isLocked` whether to start
    // the countdown.
    if (on) document.body.dataset['screenLocked'] = 'true';
    else delete document.body.dataset['screenLocked'];
    for (const type of ['click', 'keydown']) {
      // Capturing lets the listener hear events that a target would stop. The same function and
      // flag are needed for removal, and adding them twice still leaves one listener.
      document[on ? 'addEventListener' : 'removeEventListener'](type, onLockedInput, true);
    }
    showLockAWhile();
  }

  function cornerButton(id: string, onTap: () => void): HTMLElement {
    const button = makeButton(id, `${id} lmr-immersive-corner-btn`, () => {
      onTap();
      updateLockUi();
    });
    panel()?.append(button);
    return button;
  }

  function release(): void {
    setTurned(false);
    setLocked(false);
  }

  function updateLockUi(): void {
    // All three classes must be on the body. The release comes before the painting below, so the
    // buttons show the state after it.
    const show = LONG_VIEW.every(name => bodyHas(name));
    // Under the phone's own player page, the turn is that page's.
    if (!show && !document.documentElement.classList.contains('lmr-native-player-ui')) release();
    if (show) {
      buttons ??= {
        turn: cornerButton(TURN_ID, () => setTurned(!isTurned())),
        lock: cornerButton(LOCK_ID, () => setLocked(!isLocked())),
      };
    }
    if (!buttons) return;
    // While locked, only the lock button remains, as the way out.
    buttons.turn.hidden = !show || isLocked();
    buttons.lock.hidden = !show;
    paintTurn(buttons.turn, isTurned());
    paintLock(buttons.lock, isLocked());
  }

  window.LmrImmersiveChrome = {
    start(_modeId, plugin) {
      updateLockUi();
      revivePluginButtons(plugin);
    },
    stop() {
      release();
      buttons?.turn.remove();
      buttons?.lock.remove();
      // Forgetting the removed pair makes the next showing build a new one.
      buttons = null;
    },
    updateLockUi,
    revivePluginButtons,
    syncStage,
  };
}
