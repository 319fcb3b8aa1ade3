/** From the pager's position to a moving picture. Only the latest load starts one. */

import { listedPlugin } from '../kernel/native-bridge';
import { onReturn } from '../kernel/on-return';
import { flag, probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { sentenceOf } from '../kernel/request/message-of';
import type { WorkId } from '../kernel/work';
import { currentCore } from '../player-shell/core/current-core';
import { part } from './pager-layer';
import { currentId, neighbourOf, type Pager, type Start, type Surface } from './pager-state';
import { UNPLAYABLE } from './play-infos';
import { isWide } from './video-records';

const KEY_S = 10;
const CATCH_UP_MS = 3000;
const LAG_MS = 1000;

/** What was being read stays paused afterwards. */
function pauseListen(): void {
  void currentCore()?.pause('sound');
  // The engine may sound without the page knowing; if it doesn't, there is nothing to pause.
  listedPlugin('LumoraPlayback')
    ?.pause?.()
    .catch(() => {});
  probe('video.mutex', { reason: 'video', key: 'mx', winner: 'video' });
}

export function createPlayback(pager: Pager) {
  const { state, infos, layer, meta, html, native } = pager;
  const latest = createLatest();
  /** Whether the video that loads has been silenced before it could begin. */
  let isHushed = () => false;
  /** When the reading was last silenced. Its engine may tell of its sound for a while yet. */
  let silencedAt = 0;

  const surface = (): Surface => (html.isShown() || !native.isThere() ? html : native);

  function blankSurface(): Promise<void> {
    html.blank();
    return native.blank();
  }

  function fail(error: unknown): void {
    const code = (error as { code?: string } | null)?.code ?? '';
    probe('video.play', { reason: 'fail', key: 'fail', id: currentId(state), code });
    // Its address may have run out, so the next try asks for a new one.
    infos.forget(currentId(state));
    // The video before must not sound on behind the message.
    void blankSurface();
    layer.setPagerChrome(false);
    layer.applyChromeTone('');
    part('title').textContent = sentenceOf(error, UNPLAYABLE);
    pager.slide.releaseGhost();
    layer.enter('broken');
  }

  async function startPicture(start: Start): Promise<string> {
    if (!native.isThere()) return html.start(start);
    html.blank();
    try {
      return await native.start(start);
    } catch {
      if (!start.isWanted()) return '';
      probe('video.play', { reason: 'native-fail', key: 'pf', id: start.id });
      void native.blank();
      return html.start(start);
    }
  }

  /** What a swipe may lead to is asked for now; if that fails, the swipe asks again. */
  function prefetch(id: WorkId | undefined): void {
    if (id) infos.fetchPlay(id, state.land).catch(() => {});
  }

  async function preloadNext({ info, isWanted }: Start): Promise<void> {
    const id = neighbourOf(state, 1)?.id;
    for (const other of [neighbourOf(state, -1)?.id, info.next_id, info.prev_id]) prefetch(other);
    if (!id) return;
    const [target, kind, key] = html.isShown() ? [html, 'html-', 'plh'] : [native, '', 'pl'];
    try {
      const next = await infos.fetchPlay(id, false);
      if (!isWanted() || state.phase === 'moving') return;
      await target.preload(id, next);
      probe('video.preload', { reason: `${kind}ok`, key: `${key}-${id}`, id });
    } catch {
      if (isWanted()) probe('video.preload', { reason: `${kind}fail`, key: `${key}-fail`, id });
    }
  }

  async function loadCurrent(resumeMs = 0): Promise<void> {
    const row = state.feed[state.index]!;
    const { id } = row;
    const isWanted = latest.begin();
    const isAfterMove = state.phase === 'moving';
    const swap = {
      fromId: isAfterMove ? (state.lastMeta?.id ?? 0) : 0,
      toId: id,
      native: flag(native.isThere()),
      land: flag(state.land),
    };
    probe('video.swap', { reason: 'load', key: `sw-${id}`, ...swap });
    native.stopFollowing();
    layer.enter('loading');
    meta.paintMeta(row);
    layer.applyPagerOrient(isWide(infos.known(id) ?? row));
    layer.paintBar(0, 1);
    pauseListen();
    silencedAt = Date.now();
    // The seconds so far belong to what sounded before.
    void window.LumoraAudioAccess?.flushReport();
    window.LumoraAudioAccess?.setReportWorkId(id, 'video');
    prefetch(state.feed[state.index + 1]?.id);
    try {
      // After a swipe the picture before stays until the new one replaces it.
      if (!isAfterMove) await blankSurface();
      const info = await infos.fetchPlay(id, state.land);
      if (!isWanted()) return;
      state.lastMeta = info;
      row.orient = info.orient || row.orient;
      layer.applyPagerOrient(isWide(row));
      layer.applyChromeTone(info.cover);
      meta.paintSocial(info);
      meta.paintMeta(row, info);
      const start = { id, info, resumeMs, isWanted };
      const how = await startPicture(start);
      if (!isWanted()) return;
      pager.slide.releaseGhost();
      layer.enter('showing');
      if (isHushed()) surface().pause();
      if (html.isShown()) html.paintPlayBtn();
      probe('video.uncover', {
        reason: how,
        key: `uc-${id}`,
        rs: html.live().readyState,
        native: swap.native,
      });
      void preloadNext(start);
    } catch (error) {
      if (isWanted()) fail(error);
    }
  }

  function togglePlay(): void {
    if (!state.open) return;
    if (state.phase === 'broken') void loadCurrent();
    if (state.phase !== 'showing') return;
    probe('video.pause.icon', { reason: 'tap', key: 'tap' });
    void currentCore()?.pause('sound');
    surface().togglePlay();
  }

  function pause(): void {
    isHushed = latest.watch();
    surface().pause();
  }

  const keys: Partial<Record<MediaSessionAction, () => void>> = {
    play: togglePlay,
    pause,
    previoustrack: () => pager.nav.move(-1),
    nexttrack: () => pager.nav.move(1),
    seekbackward: () => surface().seekBy(-KEY_S),
    seekforward: () => surface().seekBy(KEY_S),
  };

  // What was started in the dark is told late, on the return.
  let returnedAt = 0;
  onReturn(() => {
    returnedAt = Date.now();
  });
  // On the phone the key of the earphones starts what its engine holds: the reading from before.
  currentCore()?.on('playstate', playing => {
    if (!playing || !state.open) return;
    if (document.hidden || Date.now() - returnedAt < CATCH_UP_MS) return surface().pause();
    const isPress = Date.now() - silencedAt > LAG_MS;
    silencedAt = Date.now();
    queueMicrotask(() => {
      void currentCore()?.pause('sound');
      if (isPress) togglePlay();
    });
  });

  return {
    togglePlay,
    /** What the earphones, the lock screen or the sleep timer ask for. */
    press: (key: MediaSessionAction) => keys[key]?.(),
    loadCurrent,
    surface,
    /** A video that is swiped away while it starts must not end the move by showing up. */
    abandonLoad: () => latest.drop(),
    /** The file doesn't play. */
    reportBroken(): void {
      latest.drop();
      fail(null);
    },
    async turnToLandscape(): Promise<void> {
      const id = currentId(state);
      probe('video.rotate', { reason: 'tap', key: 'rot', from: 'port', to: 'land' });
      const position = await surface().positionMs();
      if (!state.open || state.phase !== 'showing' || id !== currentId(state)) return;
      state.land = true;
      native.setLandscape(true);
      await loadCurrent(position);
    },
    stop(): void {
      latest.drop();
      native.pause();
      void blankSurface();
    },
  };
}
