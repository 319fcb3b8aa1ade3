/**
 * The move from one video to the next. The page's own elements slide as a strip. The phone's picture
 * can't be moved, so a cover, the ghost, slides over it and stays until the next video shows.
 */

import { pause } from '../kernel/pause';
import { flag, probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { withinOrNull } from '../kernel/request/within';
import { part, posterOf } from './pager-layer';
import type { Direction, Pager } from './pager-state';
import { isWide, type VideoFeedItem } from './video-records';

const MOVE = { duration: 320, easing: 'cubic-bezier(0.25, 0.46, 0.45, 0.94)', fill: 'forwards' } as const;
const GHOST_MOVE = { duration: 280, easing: 'ease', fill: 'forwards' } as const;

/** So long a swipe waits for what it leads to. The load after the move goes on waiting. */
const INFO_MS = 1000;

/** From and to are shares of the element's height. */
function glide(element: Element, from: number, to: number, how: KeyframeAnimationOptions): void {
  const still = matchMedia('(prefers-reduced-motion: reduce)').matches;
  const transform = [from, to].map(share => `translateY(${share * 100}%)`);
  element.animate({ transform }, still ? { ...how, duration: 0 } : how);
}

export function createSlide(pager: Pager) {
  const { state, infos, layer, html, native } = pager;
  const [ghost, strip] = [part('ghost'), part('strip')];
  const latest = createLatest();

  function report(direction: Direction, incoming: VideoFeedItem, more: object = {}): void {
    const info = infos.known(incoming.id);
    const landIn = isWide(info ?? incoming);
    const around = { feedN: state.feed[state.index + 1]?.id ?? 0, apiN: state.lastMeta?.next_id ?? 0 };
    const told = { inId: incoming.id, poster: flag(!landIn && info?.cover), landIn: flag(landIn), ...around };
    probe('video.slide', { reason: direction > 0 ? 'next' : 'prev', key: 'sl', ...told, ...more });
  }

  /** Each move gives the step that ends it. */
  function moveGhost(direction: Direction, incoming: VideoFeedItem): () => void {
    const info = infos.known(incoming.id);
    report(direction, incoming);
    native.pause();
    html.pause();
    // The ghost still stands for a video that never showed; beneath it is the picture before that.
    if (ghost.classList.contains('is-held')) void native.blank();
    ghost.style.backgroundImage =
      (info?.orient || incoming.orient) === 'portrait' ? posterOf(info?.cover) : '';
    ghost.classList.add('is-held');
    glide(ghost, direction, 0, GHOST_MOVE);
    glide(part('stage'), 0, -direction, GHOST_MOVE);
    return () => {};
  }

  function moveStrip(direction: Direction, incoming: VideoFeedItem): () => void {
    html.startIncoming(incoming.id, infos.known(incoming.id));
    const { readyState, hidden } = html.standby();
    report(direction, incoming, { inRs: readyState, hid: flag(hidden) });
    strip.classList.toggle('is-backwards', direction < 0);
    if (direction > 0) glide(strip, 0, -0.5, MOVE);
    else glide(strip, -0.5, 0, MOVE);
    return html.swapPanes;
  }

  function rest(): void {
    for (const animation of part('slide').getAnimations({ subtree: true })) animation.cancel();
    strip.classList.remove('is-backwards');
  }

  return {
    /** True when the move is through, false when the pager has closed meanwhile. */
    async run(direction: Direction, incoming: VideoFeedItem, onSeen: () => void): Promise<boolean> {
      const current = latest.begin();
      layer.enter('moving');
      // A failure shows when the video is loaded, after the move.
      if (!infos.known(incoming.id)) await withinOrNull(INFO_MS, infos.fetchPlay(incoming.id, false));
      if (!current()) return false;
      const finish = (native.isThere() ? moveGhost : moveStrip)(direction, incoming);
      onSeen();
      // By the clock, since an animation of a hidden page never ends.
      await pause(MOVE.duration);
      if (!current()) return false;
      finish();
      rest();
      return true;
    },

    releaseGhost(): void {
      latest.drop();
      rest();
      ghost.classList.remove('is-held');
    },
  };
}
