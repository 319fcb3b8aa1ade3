/** How the playlist sheet rises over the page, and goes away again. */
import { neededElement } from '../../kernel/element';
import { painted } from '../../kernel/painted';
import { pause } from '../../kernel/pause';
import { createLatest } from '../../kernel/request/latest';
import type { Leaving } from '../../native/layers/layers';

export interface Slide {
  isOpen(): boolean;
  /** The sheet is laid out when this returns, below the screen; it tells when it has begun to rise. */
  raise(): Promise<boolean>;
  close(skipAnimation?: boolean): void;
}

const BACK_KEY = 'mini-queue';
const OPEN_CLASS = 'lmr-mini-queue-open';
const SLIDE_MS = 360;
/** The phone's own player needs this long to show the page behind it. */
const NATIVE_MS = 120;

function startIsPainted(): Promise<void> {
  const isNative = document.documentElement.classList.contains('lmr-native-player-ui');
  return isNative ? pause(NATIVE_MS) : painted();
}

export function createSlide(): Slide {
  const sheet = neededElement('mini-queue-sheet');
  const backdrop = neededElement('mini-queue-overlay');
  const latest = createLatest();

  function show(shown: boolean): void {
    backdrop.hidden = !shown;
    backdrop.inert = false;
    backdrop.setAttribute('aria-hidden', String(!shown));
    for (const { classList } of [document.documentElement, document.body]) {
      classList.toggle(OPEN_CLASS, shown);
    }
  }

  function lift(up: boolean): void {
    for (const { classList } of [sheet, backdrop]) classList.toggle('is-open', up);
  }

  async function sink(how: Leaving): Promise<void> {
    const current = latest.begin();
    lift(false);
    // A tap is meant for what comes to light.
    backdrop.inert = true;
    if (how !== 'replaced') {
      const slides = sheet.getAnimations().map(({ finished }) => finished);
      await Promise.race([Promise.allSettled(slides), pause(SLIDE_MS)]);
    }
    if (current()) show(false);
  }

  const close = (isReplaced?: boolean) =>
    void window.LmrLayers!.close(BACK_KEY, isReplaced ? 'replaced' : 'closed');
  backdrop.addEventListener('click', () => close());

  return {
    isOpen: () => window.LmrLayers!.isOpen(BACK_KEY),
    close,
    async raise() {
      const current = latest.begin();
      lift(false);
      window.LmrLayers!.open({
        key: BACK_KEY,
        kind: 'sheet',
        element: sheet,
        show: () => show(true),
        hide: sink,
      });
      await startIsPainted();
      if (current()) lift(true);
      return current();
    },
  };
}
