/** The moment detail and the personal home: full-screen layers of which one shows at a time. */
import { takeFocus } from '../native/layers/take-focus';
import { setShown } from './set-shown';

export interface SocialLayers {
  /** Closes the others and shows the layer; null when the page has no such element. */
  showOverlay(id: string, bodyClass?: string): HTMLElement | null;
  hideMomentOverlay(): void;
  hidePersonalHome(): void;
  /** Closes the message pages too. */
  hideSocialOverlays(): void;
  /** The home page takes back what a layer has put away. */
  restoreHomeChromeIfNeeded(): void;
}

declare global {
  interface Window {
    LmrSocialOverlay?: SocialLayers;
  }
}

export const MOMENT = { id: 'moment-detail-container', bodyClass: 'show-moment-detail' };
export const PERSONAL_HOME = { id: 'personal-home-container', bodyClass: 'show-personal-home' };

let giveFocusBack = () => {};

function restoreHomeChromeIfNeeded(): void {
  const home = document.getElementById('panel-home');
  if (home && !home.hidden) window.LmrHomeShell?.onHomeTabShow?.();
}

function put({ id, bodyClass }: typeof MOMENT): void {
  const layer = document.getElementById(id);
  if (!layer || layer.hidden) return;
  setShown(layer, false);
  document.body.classList.remove(bodyClass);
  restoreHomeChromeIfNeeded();
  giveFocusBack();
}

function hide(layer: typeof MOMENT): void {
  // Its history entry goes with it, or a later Back would do nothing.
  window.LmrOverlayStack!.discard(layer.id);
  put(layer);
}

function hideSocialOverlays(): void {
  window.LmrSocialMessage?.closeMessageRoot();
  hide(MOMENT);
  hide(PERSONAL_HOME);
}

function showOverlay(id: string, bodyClass = ''): HTMLElement | null {
  hideSocialOverlays();
  const layer = document.getElementById(id);
  if (!layer) return null;
  setShown(layer, true);
  if (bodyClass) document.body.classList.add(bodyClass);
  giveFocusBack = takeFocus(layer);
  window.LmrOverlayStack!.push(id, () => put({ id, bodyClass }));
  return layer;
}

export function installSocialLayers(): void {
  const layers: SocialLayers = {
    showOverlay,
    hideMomentOverlay: () => hide(MOMENT),
    hidePersonalHome: () => hide(PERSONAL_HOME),
    hideSocialOverlays,
    restoreHomeChromeIfNeeded,
  };
  window.LmrSocialOverlay = layers;
  window.LmrSocialDoor?.register('social.overlay', layers);
}
