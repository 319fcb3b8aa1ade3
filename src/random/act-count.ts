/** How many like a work and how many keep it, on their two keys and on the phone's own player page. */

import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { labelWithCount } from '../kernel/text/counted-label';

interface ActCounts {
  show(likes: number | undefined, favourites: number | undefined): void;
}

declare global {
  interface Window {
    LmrRandomActCount?: ActCounts;
  }
}

/**
 * The highest count written out: 99 shows as "99", 100 as "99+".
 */
const MOST = 99;

function paintCount(buttonId: string, name: string, given: unknown): number {
  // Whatever isn't a number counts as 0, as does a negative one; 5.7 becomes 5.
  const count = Math.max(0, Math.trunc(Number(given)) || 0);
  const button = neededElement(buttonId);
  // The badge is made at the first paint and used again afterwards, so repeated calls don't add a
  // second one.
  let badge = button.querySelector<HTMLElement>('.lmr-act-count');
  if (!badge) {
    badge = toElement(html`<span class="lmr-random-count lmr-act-count"></span>`);
    button.append(badge);
  }
  badge.hidden = !count;
  badge.textContent = count > MOST ? `${MOST}+` : String(count || '');
  button.classList.toggle('has-count', count > 0);
  labelWithCount(button, name, badge.textContent);
  return count;
}

export function installActCounts(): void {
  window.LmrRandomActCount = {
    show(likes, favourites) {
      const likeN = paintCount('full-btn-like', '点赞', likes);
      const favN = paintCount('full-btn-favorite', '收藏', favourites);
      // The phone gets the whole numbers, not the capped text: for 120 likes it receives 120 while
      // the badge here reads "99+".
      window.LumoraNativeApp?.setNativeActionChrome({ likeN, favN });
    },
  };
}
