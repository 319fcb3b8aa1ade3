/** Tells the log when the thumb, the heart or their counts look wrong on this phone. */
import { neededElement } from '../kernel/element';
import { runChecks, type SelfCheck } from '../kernel/self-check';
import { isRandomLive } from './visit';
import { pxBox } from './web-page-check';

interface Subject {
  trackId: string;
  likeN: number;
  favN: number;
}

/**
 * Written the way `getComputedStyle` returns an opaque colour, because the check compares texts.
 */
const WHITE = 'rgb(255, 255, 255)';
const ICON_PX = 26;
const NOTCH_PX = 12;

const like = () => neededElement('full-btn-like');
const favourite = () => neededElement('full-btn-favorite');
/**
 * Without an `<i>` the button itself is measured, so a missing icon doesn't throw.
 */
const iconStyle = (button: Element) => getComputedStyle(button.querySelector('i') ?? button);

function places() {
  const [a, b] = [pxBox(like()), pxBox(favourite())];
  return { likeV: a.v, likeT: a.t, likeL: a.l, favT: b.t, favL: b.l };
}

/**
 * Each `find` returns false when all is well, or else the facts to log.
 */
const CHECKS: SelfCheck<Subject>[] = [
  {
    probe: 'player.like',
    key: 'lk-show',
    find: () => !places().likeV && { via: 'overlay', reason: 'hidden', persist: true, ...places() },
  },
  {
    probe: 'player.like',
    key: 'lk-side',
    find({ trackId }) {
      const at = places();
      const count = like().querySelector('.lmr-act-count');
      const [likeC, favC] = [iconStyle(like()).color, iconStyle(favourite()).color];
      // A button without a badge counts as white and so can't be reported as tinted.
      const colours = { likeC, favC, cntC: count ? getComputedStyle(count).color : WHITE };
      const isTinted = isRandomLive() && Object.values(colours).some(colour => colour !== WHITE);
      // The thumb belongs left of the heart: `likeL` 300 with `favL` 260 is a miss. A heart at 0
      // or less isn't compared, and colours matter only in live random listening.
      const isMiss = at.likeV === 1 && ((at.favL > 0 && at.likeL >= at.favL) || isTinted);
      return isMiss && { via: 'click', reason: 'ui-miss', persist: true, trackId, ...colours, ...at };
    },
  },
  {
    probe: 'player.act-count',
    key: 'act-miss',
    find({ likeN, favN }) {
      // Rounded, so that 25.6 px still passes as 26.
      const [likeW, favW] = [like(), favourite()].map(key =>
        Math.round(Number.parseFloat(iconStyle(key).fontSize)),
      );
      const mask = iconStyle(like()).getPropertyValue('-webkit-mask-image');
      // Of the radii looked for, only 9 lies below the notch's 12 and is a miss. If none is found
      // the result is 0, which isn't held against the mask.
      const holeR = [12, 14, 9].find(radius => mask.includes(`${radius}px`)) ?? 0;
      const isOff = likeW !== ICON_PX || favW !== ICON_PX || (holeR > 0 && holeR < NOTCH_PX);
      return (
        likeN + favN > 0 && isOff && { reason: 'ui-miss', persist: true, likeW, favW, holeR, likeN, favN }
      );
    },
  },
];

/** The looks that hide the row of keys are no fault. */
const isShown = () =>
  document.querySelector('#panel-player.is-expanded') !== null &&
  !document.documentElement.classList.contains('lmr-native-player-ui') &&
  pxBox(favourite()).v === 1;

/**
 * `isShown` goes along as the condition for checking: the panel is expanded, the phone's own
 * player page is off and the heart is visible.
 */
export const checkLikeKeys = (subject: Subject) => runChecks(CHECKS, subject, isShown);
