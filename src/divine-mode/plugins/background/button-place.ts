/** Where the effect button and the sound button of a background stand. The style sheet does the rest. */
import { bodyHas, isDivine, isLandscapeNormal, isPortrait, isPortraitLong } from '../../page-marks';

export type ButtonLayout = 'short' | 'long' | 'landscape';

const actionRow = () =>
  document.querySelector('.jiaohu-container') ?? document.getElementById('full-player-jiaohu');

export const mayShowButtons = () => isDivine() || bodyHas('lmr-immersive-active');

export function buttonLayout(): ButtonLayout {
  if (isPortraitLong()) return 'long';
  return !isPortrait() && isLandscapeNormal() && actionRow() ? 'landscape' : 'short';
}

/** In the action row it stands before the first of `followers` that is there, else at the end. */
export function placeButton(button: HTMLElement, layout: ButtonLayout, followers: string[]): void {
  if (layout === 'landscape') {
    const row = actionRow()!;
    const next = followers.map(selector => row.querySelector(`:scope > ${selector}`)).find(Boolean) ?? null;
    if (button.parentElement !== row || button.nextElementSibling !== next) row.insertBefore(button, next);
    return;
  }
  // Inside the player it turns and closes with it.
  const home = document.getElementById('panel-player') ?? document.body;
  if (button.parentElement !== home) home.append(button);
}

/** Its taps are its own: the page below would switch its layout. */
export function makeButton(id: string, kind: string, onTap: () => void): HTMLButtonElement {
  const button = Object.assign(document.createElement('button'), { id, type: 'button', className: kind });
  button.addEventListener('click', event => {
    event.stopPropagation();
    onTap();
  });
  return button;
}

export function nameButton(button: HTMLElement, name: string): void {
  button.title = name;
  button.setAttribute('aria-label', name);
}

/** Calls back a frame after the body's classes have changed. */
export function watchLayout(place: () => void): MutationObserver {
  const observer = new MutationObserver(() => requestAnimationFrame(place));
  observer.observe(document.body, { attributeFilter: ['class'] });
  return observer;
}
