/** Black words and icons, for the looks that are drawn on paper or on a picture. */
declare global {
  interface Window {
    LmrShellLyricUi?: {
      syncColorMode(panel?: HTMLElement | null): void;
      syncImageMode(panel?: HTMLElement | null): void;
      clear(panel?: HTMLElement | null): void;
    };
  }
}

const playerPanel = () => document.getElementById('panel-player');

export function syncBlackInk(panel = playerPanel()): void {
  const looks = panel?.classList;
  if (looks?.contains('is-bg-color') || looks?.contains('is-bg-image')) looks.add('lyric-black-text');
}

export function clearBlackInk(panel = playerPanel()): void {
  panel?.classList.remove('lyric-black-text');
}

export function installLyricChrome(): void {
  window.LmrShellLyricUi = {
    syncColorMode: syncBlackInk,
    syncImageMode: syncBlackInk,
    clear: clearBlackInk,
  };
}
