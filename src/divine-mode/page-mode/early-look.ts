/** The black page that stands there from the first paint, while the script of divine mode still loads. */
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { readText } from '../../kernel/storage/storage';
import { DIVINE_MODE } from '../constants';
import { isDivine } from '../page-marks';
import { putStyle } from '../style-element';
import { all, force, unset } from './page-manager';

declare global {
  interface Window {
    addDivineModeEarlyStyles?(): void;
    updateDivineBackgroundColor?(): boolean;
  }
}

const { ATTRIBUTE, DELAY, MODE_NAME, STYLE_ID } = DIVINE_MODE;
export const STORED_MODE = 'backgroundMode';
/**
 * Set on the root element, because the body may not exist yet when this is installed. It stands
 * for an early look that is still to be painted.
 */
const PENDING = 'data-divine-mode-pending';
const COVER = '#album-art, #album-art-wrapper, .title-container, #player-title-container';

/**
 * Both the stored mode and the page's permission count, so a page that switched the automatic
 * start off isn't painted black either.
 */
export const startsDivine = () =>
  window.LmrPlayerWebDoor!.part('web.autoInitOff') !== true && readText(STORED_MODE) === MODE_NAME;

/**
 * Can be called any number of times. The attribute is what isDivine() reads, and the image
 * properties go first so that no picture covers the black.
 */
export function paintBlack(): void {
  document.body.setAttribute(ATTRIBUTE, MODE_NAME);
  unset(
    document.body,
    'background-image background-size background-position background-repeat background-attachment',
  );
  force(document.body, { 'background-color': '#000000' });
}

export function dressModeToggle(): void {
  const toggle = document.getElementById('background-mode-toggle');
  toggle?.classList.add('active');
  const picture = toggle?.querySelector('img');
  // Without a picture in the toggle, only the active class is set.
  if (!picture) return;
  picture.src = window.resolveZanferAsset!('/images/divine.png');
  picture.alt = '神光模式';
  force(picture, { filter: 'brightness(0) invert(1)' });
}

/** The tone arm and the report link are the other looks' to show again. */
export function undoEarlyLook(): void {
  // Taking the mark away also stops an early look that hasn't been painted yet, since
  // applyDivineModeEarly() returns without it. The body is optional below for the same reason.
  document.documentElement.removeAttribute(PENDING);
  document.body?.removeAttribute(ATTRIBUTE);
  for (const element of all(`${COVER}, #play-control-btn`)) unset(element, 'display');
}

function applyDivineModeEarly(): void {
  if (!document.documentElement.hasAttribute(PENDING)) return;
  // Removed before painting, so the early look is applied once at most.
  document.documentElement.removeAttribute(PENDING);
  paintBlack();
  for (const element of all(`${COVER}, #tonearm, #report-link`)) force(element, { display: 'none' });
  dressModeToggle();
  // The page's own scripts paint their colour a moment after it has loaded.
  for (const ms of DELAY.BACKGROUND_COLOR_CHECK) setTimeout(window.updateDivineBackgroundColor!, ms);
}

export function installEarlyLook(rules: string): void {
  // Defined on every page, before the check below, because a later switch into divine mode calls
  // it as well. A sheet that is already there is kept, not written again.
  window.addDivineModeEarlyStyles = () =>
    void (document.getElementById(STYLE_ID.EARLY) ?? putStyle(STYLE_ID.EARLY, rules));
  if (!startsDivine()) return;
  // The delayed checks go through this function, so a page that has left divine mode in the
  // meantime isn't painted black again. The result says whether the mode still holds.
  window.updateDivineBackgroundColor = () => {
    if (isDivine()) paintBlack();
    return isDivine();
  };
  // Mark and sheet are put in right away, ahead of parsing, so the rules are there when the first
  // elements appear; the body and its elements are dressed once the page is parsed.
  document.documentElement.setAttribute(PENDING, 'true');
  window.addDivineModeEarlyStyles();
  oncePageParsed(applyDivineModeEarly);
}
