/** The moment detail and the personal home: full-screen layers of which one shows at a time. */

interface SocialLayers {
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

function restoreHomeChromeIfNeeded(): void {
  const home = document.getElementById('panel-home');
  if (home && !home.hidden) window.LmrHomeShell?.onHomeTabShow?.();
}

function hide({ id }: typeof MOMENT): void {
  // What was opened over the layer may be what takes its place.
  window.LmrLayers!.close(id, 'replaced');
}

function hideSocialOverlays(): void {
  window.LmrSocialMessage?.closeMessageRoot();
  hide(MOMENT);
  hide(PERSONAL_HOME);
}

function showOverlay(id: string, bodyClass = ''): HTMLElement | null {
  const element = document.getElementById(id);
  window.LmrLayers!.inPlace(() => {
    hideSocialOverlays();
    if (!element) return;
    window.LmrLayers!.open({
      key: id,
      kind: 'page',
      element,
      show() {
        element.classList.remove('hidden');
        if (bodyClass) document.body.classList.add(bodyClass);
      },
      hide() {
        element.classList.add('hidden');
        if (bodyClass) document.body.classList.remove(bodyClass);
        restoreHomeChromeIfNeeded();
      },
    });
  });
  return element;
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
