import { html, toElement } from '../../kernel/html';
import { takeFocus } from '../../native/layers/take-focus';

/** A sheet at the foot of the page. It slides up over a backdrop, and takes no room while it is away. */
export interface SlidingSheet {
  show(): void;
  /** Another sheet follows: the phone's own player page doesn't take the screen back in between. */
  hide(next?: { follows: boolean }): void;
  isOpen(): boolean;
}

export const SLIDE_MS = 300;

/** `build` makes the sheet when it is first needed; `dismiss` answers a tap beside it. */
export function createSlidingSheet(build: () => HTMLElement, dismiss: () => void): SlidingSheet {
  let sheet: HTMLElement | undefined;
  let backdrop: HTMLElement | undefined;
  let leaving = 0;
  let giveFocusBack = () => {};

  const isOpen = () => sheet?.classList.contains('is-open') ?? false;

  return {
    isOpen,
    show() {
      clearTimeout(leaving);
      if (!sheet) {
        sheet = build();
        document.body.append(sheet);
      }
      backdrop?.remove();
      backdrop = toElement(html`<div id="${sheet.id}-backdrop" class="sleep-timer-backdrop"></div>`);
      backdrop.addEventListener('click', dismiss);
      document.body.append(backdrop);
      sheet.style.display = 'block';
      // Laid out below the screen first, or there would be nothing to slide from.
      void sheet.offsetHeight;
      if (!isOpen()) giveFocusBack = takeFocus(sheet);
      sheet.classList.add('is-open');
      backdrop.classList.add('is-visible');
      window.LmrNativePlaySleep?.note(sheet);
      window.syncLumoraModalLayerInert?.();
    },
    hide({ follows } = { follows: false }) {
      if (!sheet || !isOpen()) return;
      const [gone, shade] = [sheet, backdrop!];
      gone.classList.remove('is-open');
      shade.classList.remove('is-visible');
      shade.style.pointerEvents = 'none';
      window.syncLumoraModalLayerInert?.();
      giveFocusBack();
      leaving = window.setTimeout(() => {
        gone.style.display = 'none';
        shade.remove();
        if (!follows) window.LumoraNativeApp?.scheduleReleaseNativePlayerSheet();
      }, SLIDE_MS);
    },
  };
}
