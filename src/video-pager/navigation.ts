/** Opening the pager, leaving it, and the way from one video to its neighbour. */

import { leaveLink } from '../kernel/history/leave-link';
import { probe } from '../kernel/probe';
import { wholeNumber } from '../kernel/text/whole-number';
import { PAGER_KEY } from './pager-layer';
import { currentId, type Direction, neighbourOf, type Pager } from './pager-state';
import type { VideoFeedItem } from './video-records';

export function createNavigation(pager: Pager) {
  const { state, infos, layer, meta, native, playback, slide } = pager;

  function leaveLandscape(): void {
    if (state.land) native.setLandscape(false);
    state.land = false;
  }

  function open(items: VideoFeedItem[], start: number | string = 0, fromShare = false): void {
    const feed = items.filter(item => item?.id);
    if (!feed.length) return;
    const index = wholeNumber(start);
    const wasOpen = state.open;
    if (wasOpen) playback.stop();
    Object.assign(state, { feed, index: feed[index] ? index : 0, open: true });
    leaveLandscape();
    slide.releaseGhost();
    layer.enter('loading');
    layer.root.hidden = false;
    layer.setPagerChrome(false);
    window.LmrLayers!.open({ key: PAGER_KEY, kind: 'stage', element: layer.root, hide: leave });
    void playback.loadCurrent();
    probe('video.play', { reason: fromShare ? 'share' : 'open', key: 'open', id: currentId(state) });
  }

  const close = () => void window.LmrLayers!.close(PAGER_KEY);

  function leave(): void {
    state.open = false;
    state.lastMeta = null;
    void window.LumoraAudioAccess?.flushReport();
    playback.stop();
    leaveLandscape();
    slide.releaseGhost();
    // Until the next opening, the same works can be liked and commented on in the player.
    infos.forgetAll();
    layer.root.hidden = true;
    layer.setPagerChrome(false);
    leaveLink('video');
    window.LumoraAudioAccess?.setReportWorkId(0, 'audio');
  }

  /** What is tapped from now on is meant for the video that slides in. */
  function turnTo(direction: Direction, incoming: VideoFeedItem): void {
    // Beyond either end the feed grows by the neighbour that the server has named.
    if (!state.feed.includes(incoming)) state.feed.splice(direction > 0 ? state.feed.length : 0, 0, incoming);
    state.index = Math.max(0, state.index + direction);
    meta.paintMeta(incoming);
    meta.paintSocial(infos.known(incoming.id) ?? {});
  }

  async function slideTo(direction: Direction, incoming: VideoFeedItem): Promise<void> {
    playback.abandonLoad();
    if (!(await slide.run(direction, incoming, () => turnTo(direction, incoming)))) return;
    leaveLandscape();
    await playback.loadCurrent();
  }

  function move(direction: Direction): void {
    const incoming = neighbourOf(state, direction);
    // Whoever reads or writes over the video finds it there afterwards.
    const isSeen = window.LmrLayers!.top()?.key === PAGER_KEY;
    if (incoming && isSeen && state.phase !== 'moving') void slideTo(direction, incoming);
  }

  return { open, close, move };
}
