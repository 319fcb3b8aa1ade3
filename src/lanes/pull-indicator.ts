import { clamp } from '../kernel/clamp';
import { html, toElement } from '../kernel/html';

const SPIN = 'lmr-ptr-spin 0.7s linear infinite';
/** The part of the longest pull after which the ball is fully there, and below which it is not. */
const SHOWN_FROM = 0.04;
const SHOWN_FULLY = 0.25;

/** The ball with its ring, which follows the finger and turns while the page reloads. */
export interface PullIndicator {
  show(distance: number, top: number): void;
  /** Glides to the distance; a later call of anything here drops what was to follow. */
  glide(to: 'rest' | 'away', top: number, then: () => void): void;
  spin(): void;
  hide(): void;
  isGliding(): boolean;
}

export function createPullIndicator(longestPull: () => number, restPull: () => number): PullIndicator {
  const host = toElement(html`
    <div id="lmr-ptr-host" aria-hidden="true">
      <div id="lmr-ptr-ball">
        <svg id="lmr-ptr-arc" viewBox="0 0 48 48"><circle cx="24" cy="24" r="14" transform="rotate(-90 24 24)" /></svg>
      </div>
    </div>`);
  const arc = host.querySelector<SVGElement>('#lmr-ptr-arc')!;
  document.body.append(host);
  let distance = 0;
  let frame = 0;

  function show(pull: number, top: number): void {
    const longest = longestPull();
    distance = clamp(pull, 0, longest);
    const share = longest ? distance / longest : 0;
    host.style.top = `${top}px`;
    host.style.opacity = String(share <= SHOWN_FROM ? 0 : Math.min(1, share / SHOWN_FULLY));
    host.style.transform = `translateY(${distance}px)`;
    arc.style.transform = `rotate(${Math.round(270 * share)}deg)`;
  }

  function stop(): void {
    cancelAnimationFrame(frame);
    frame = 0;
    arc.style.animation = '';
  }

  return {
    show,
    glide(to, top, then) {
      stop();
      const start = distance;
      const way = (to === 'rest' ? restPull() : 0) - start;
      const duration = clamp(Math.abs(way) * 1.35, 220, 420);
      let began = 0;
      const step = (now: number) => {
        began ||= now;
        const progress = Math.min((now - began) / duration, 1);
        show(start + way * (1 - (1 - progress) ** 3), top);
        if (progress < 1) {
          frame = requestAnimationFrame(step);
          return;
        }
        frame = 0;
        then();
      };
      frame = requestAnimationFrame(step);
    },
    spin() {
      const angle = Math.round((270 * distance) / (longestPull() || 1));
      arc.style.setProperty('--lmr-ptr-from', `${angle}deg`);
      arc.style.animation = SPIN;
    },
    hide() {
      stop();
      show(0, 8);
    },
    isGliding: () => frame !== 0,
  };
}
