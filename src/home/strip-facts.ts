/*
 * Measures where a strip sits against the category nav and the window, and adds the numbers to its
 * probe fields. A strip that has works and is not marked hidden also gets a reason when it is
 * covered or its title is off centre.
 */
import type { ProbeExtra } from '../kernel/telemetry/probe-channel';
import { isNative } from './category-pager';

const EDGE = 8;
const NEAR_NAV = 48;

/** Adds where a painted strip ended up. One that is covered or crooked is worth hearing of. */
export function stripFacts(wrap: HTMLElement, fields: ProbeExtra & { n: number; hid: 0 | 1 }): ProbeExtra {
  const navB = Math.round(document.getElementById('home-category-nav')?.getBoundingClientRect().bottom ?? 0);
  const { top, bottom, left, right, height } = wrap.getBoundingClientRect();
  const title = wrap.querySelector('.home-work-title');
  const titleAlign = title ? getComputedStyle(title).textAlign : '';
  const tabHome = document.body.classList.contains('lmr-tab-home');
  const wrapY = Math.round(top);

  const isOnScreen = right > EDGE && left < innerWidth - EDGE && bottom > 0;
  // Only a strip that starts between 8 px above and 48 px below the nav's lower edge is judged for
  // being covered.
  const isUnderNav = wrapY >= navB - EDGE && wrapY <= navB + NEAR_NAV;
  // With the nav ending at 100, a strip from 92 to 104 shows 4 of its 12 px, less than half, and
  // counts as covered.
  const visible = Math.min(bottom, innerHeight) - Math.max(top, navB);
  const isCovered = tabHome && isOnScreen && isUnderNav && (height < EDGE || visible < height / 2);
  const isCrooked = titleAlign !== '' && titleAlign !== 'center';
  const isMisplaced = fields.n > 0 && !fields.hid && (isCovered || isCrooked);
  return {
    ...fields,
    ...(isMisplaced && { reason: 'ui-miss' }),
    navB,
    wrapY,
    wrapH: Math.round(height),
    tabHome: tabHome ? 1 : 0,
    native: isNative(),
    titleAlign,
  };
}
