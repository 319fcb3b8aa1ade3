/** The inline styles that the lists need upright, turned and on the full screen. */
import { DIVINE_MODE } from '../constants';
import { bodyHas, isDivine } from '../page-marks';
import { all, force, later, type PageManager, unset } from './page-manager';

const { ATTR, DELAY, SELECTOR } = DIVINE_MODE;
const BOX = 'overflow overflow-y height min-height max-height margin padding';

export const showsLongLyrics = () => Boolean(window.isLongMode) || bodyHas('long-mode', 'portrait-long-mode');

/** In two more frames as well, over whatever the page lays out meanwhile. */
export function fillWithLongList(manager: PageManager, frames = 2): void {
  const [list, box] = [manager.getLyricContent(), manager.getLongLyricsContainer()];
  if (!list || !box || !isDivine() || !showsLongLyrics()) return;
  unset(list, `${BOX} display flex-direction align-items justify-content`);
  unset(box, `${BOX} position top left`);
  for (const element of [list, box])
    force(element, { overflow: 'auto', 'max-height': '100%', 'min-height': '100%' });
  if (frames) requestAnimationFrame(() => fillWithLongList(manager, frames - 1));
}

function wrapWhatIsPlain(manager: PageManager): void {
  if (manager._isActivating || manager._isWrapping) return;
  if (!manager.getActiveLyricLines({ excludeWrapped: true, excludeModeSwitching: true }).length) return;
  later(manager, 'wrapCharTimer', DELAY.WRAP_CHAR, () => manager.wrapCharactersForWave());
}

export const orientationMethods = {
  isFullscreenMode: (): boolean => isDivine() && bodyHas('fullscreen-mode'),

  ensureLandscapeNormalModeStyles(this: PageManager): void {
    this.updateLyricContainerStylesForOrientation(true, showsLongLyrics());
    wrapWhatIsPlain(this);
  },

  restorePortraitModeStyles(this: PageManager): void {
    if (bodyHas('divine-screen-rotated')) return;
    this.updateLyricContainerStylesForOrientation(false, showsLongLyrics());
    wrapWhatIsPlain(this);
  },

  ensureFullscreenModeStyles(this: PageManager): void {
    const past = `${SELECTOR.FULLSCREEN} [${ATTR.DIVINE_WRAPPED}]:not(.active, .active-translation)`;
    for (const line of all(past)) this.cleanupDivineChars(line);
    const [title] = all(`${SELECTOR.FULLSCREEN} #lyric-content .lyric-line:first-child:not(.translation)`);
    // A plain title isn't split, and shows as it is.
    if (title && !title.querySelector('.split-lyric-container'))
      title.setAttribute(ATTR.DIVINE_WRAPPED, 'true');
    wrapWhatIsPlain(this);
  },

  restoreNormalModeStyles(this: PageManager): void {
    wrapWhatIsPlain(this);
  },

  updateLyricContainerStylesForOrientation(this: PageManager, toLandscape: boolean, isLong: boolean): void {
    const list = this.getLyricContent();
    if (!list || bodyHas('divine-screen-rotated')) return;
    if (toLandscape && isLong) unset(list, 'overflow max-height min-height');
    else if (isLong) fillWithLongList(this);
    else if (!toLandscape) {
      for (const element of [list, this.getLongLyricsContainer()])
        unset(element, 'height overflow-y overflow');
    }
  },
};
