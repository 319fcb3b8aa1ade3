/** The faces of the two corner buttons, which the player and the page mode each make for themselves. */
import { paint } from '../kernel/html';
import { glyph } from './glyph';
import { nameButton } from './plugins/background/button-place';

export const TURN_ID = 'divine-orientation-toggle-btn';
export const LOCK_ID = 'divine-lock-btn';
/** A lock stays in sight this long after a tap. */
export const AUTO_HIDE_MS = 3000;

function paintFace(button: HTMLElement, name: string, sign: string, turn = 0): void {
  nameButton(button, name);
  // A face that is replaced under the finger loses the tap.
  if (button.dataset['face'] === sign + turn) return;
  button.dataset['face'] = sign + turn;
  paint(button, glyph(sign, turn));
}

export function paintLock(button: HTMLElement, locked: boolean): void {
  paintFace(button, locked ? '解锁' : '锁屏', locked ? 'lock' : 'lock-open');
  button.setAttribute('aria-pressed', String(locked));
}

/** The phone lies the way that a tap would turn it. */
export function paintTurn(button: HTMLElement, turned: boolean, name = '横竖屏切换'): void {
  paintFace(button, name, 'mobile-screen-button', turned ? 0 : 90);
}
