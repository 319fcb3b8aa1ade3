import { html, toElement } from '../../kernel/html';
import { pause } from '../../kernel/pause';

export const SLIDE_MS = 300;

/**
 * Opens a sheet at the foot of the page, which slides up over a backdrop after `wait` ms and takes no
 * room while it is away.
 */
export function openSlidingSheet(key: string, sheet: HTMLElement, wait = 0, onShow = () => {}): void {
  const backdrop = toElement(html`<div id="${sheet.id}-backdrop" class="sleep-timer-backdrop"></div>`);
  let timer = 0;

  function rise(): void {
    document.body.append(sheet, backdrop);
    sheet.style.display = 'block';
    // Laid out below the screen first, or there would be nothing to slide from.
    void sheet.offsetHeight;
    sheet.classList.add('is-open');
    backdrop.classList.add('is-visible');
    sheet.focus({ preventScroll: true });
    window.LmrNativePlaySleep?.note(sheet);
    onShow();
  }

  async function sink(): Promise<void> {
    clearTimeout(timer);
    sheet.classList.remove('is-open');
    backdrop.classList.remove('is-visible');
    backdrop.style.pointerEvents = 'none';
    await pause(SLIDE_MS);
    backdrop.remove();
    if (!sheet.classList.contains('is-open')) sheet.style.display = 'none';
  }

  backdrop.addEventListener('click', () => window.LmrLayers!.close(key));
  window.LmrLayers!.open({
    key,
    kind: 'sheet',
    element: sheet,
    show() {
      if (wait) timer = window.setTimeout(rise, wait);
      else rise();
    },
    hide: sink,
  });
}
