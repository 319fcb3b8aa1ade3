/** Follows the player, and answers the keys that steer it. */
import { probe } from '../../kernel/probe';
import { idOf, sameWork, type WorkTrack } from '../../kernel/work';
import { divineManager } from './page-gates';
import type { PageParts, PageState } from './page-state';
import { seekRatioOf } from './seek-bar';

const NO_RECORDING = '还没有录音';

export function followPlayer(state: PageState, parts: PageParts): void {
  const { core, els } = state;
  let lastId = '';
  let wantsOwnReading = /[?&]myRead=1(&|$)/.test(location.search);

  function leaveFollowRead(): void {
    state.followRead?.reset();
    if (state.pendingRec) void parts.follow.followRecPlug()?.discard();
    state.pendingRec = false;
  }

  core.on('trackchange', track => {
    state.lastTime = 0;
    const id = idOf(track);
    if (id && lastId && id !== lastId) {
      leaveFollowRead();
      // The bar waits for the new work's length, but not where the last one was.
      if (!state.seekDragging) els.seek.value = '0';
    }
    lastId = id || lastId;
    parts.follow.syncFollowReadHint();
    if (track) void window.LmrLyricsPanel!.prefetchSplit(track, 'overlay');
    if (state.isOpen) parts.view.syncUi();
    parts.study.syncStudyFab();
    parts.follow.syncMyReadFab();
    if (wantsOwnReading && track && id) {
      wantsOwnReading = false;
      void playOwnReading(state, track);
    }
  });

  core.on('engine-track', () => {
    state.lastTime = 0;
    if (state.isOpen) parts.view.syncUi();
  });

  core.on('timeupdate', seconds => {
    const held = state.followRead?.onTime(seconds);
    state.lastTime = Number.isFinite(held) ? held! : seconds;
    if (!state.isOpen) return;
    state.lyrics.updateTime(state.lastTime);
    state.modeRegistry.onTimeUpdate(state.lastTime);
    parts.view.paintTimes();
  });

  core.on('ended', () => {
    if (!state.followRead) return;
    state.followRead.onEnded();
    if (state.pendingRec) parts.follow.acceptFollowRec('end', { cueI: -1, last: 1 });
  });

  core.on('playstate', playing => {
    state.vinyl.setPlaying(playing);
    if (!state.isOpen) return;
    parts.playKey.paintMainPlayBtn();
    parts.follow.syncFollowReadHint();
    if (parts.viewport.isImmersiveMode()) divineManager()?.handlePlaybackStateChange?.(playing);
  });

  core.on('loopchange', parts.view.syncLoopBtn);
  // A turned phone may want the other layout.
  window.addEventListener('resize', () => {
    if (state.isOpen) parts.view.applyViewMode();
  });
}

/** The page's address asked for the user's own reading of its work. */
async function playOwnReading(state: PageState, track: WorkTrack): Promise<void> {
  const { core, onToast } = state;
  const path = `api/follow-read/list.php?work_id=${encodeURIComponent(track.id)}`;
  const answer = await window
    .LumoraNativeApp!.fetchJson<{ items?: { id: number }[] }>(path)
    .catch(() => null);
  if (!sameWork(core.track, track)) return;
  const takeId = answer?.items?.[0]?.id;
  const plays = takeId ? await core.setPlaybackSource('myRead', { takeId }).catch(() => false) : false;
  if (plays) return;
  probe('player.bind.myread', { reason: 'no-rec', via: 'query', key: 'bind-myread' });
  onToast(NO_RECORDING);
}

export function bindTransport(state: PageState, parts: PageParts): void {
  const { core, els, onToast } = state;
  const isReadingAlong = () => Boolean(state.followRead?.isOn());

  els.btnPlay.addEventListener('click', parts.playKey.toggleWorkPlay);
  els.btnPrev.addEventListener('click', () => {
    if (!isReadingAlong()) void core.prev();
  });
  els.btnNext.addEventListener('click', () => {
    if (!isReadingAlong()) void window.LmrNextLane!.onNext(core);
  });
  els.btnLoop.addEventListener('click', () => {
    core.cycleLoopMode();
    onToast(`播放模式：${core.getLoopMeta().shortLabel}`);
  });
  for (const exit of [els.btnFollowExit, els.btnFollowExitLong, els.btnFollowExitLand]) {
    exit.addEventListener('click', event => {
      event.stopPropagation();
      parts.follow.exitFollowRead();
    });
  }
  els.btnClose.addEventListener('click', () => parts.layer.close());
  bindSeekBar(state, isReadingAlong);
}

/** The sound follows the finger, and once more where it lets go. */
function bindSeekBar(state: PageState, isLocked: () => boolean): void {
  const { core, els } = state;
  const drag = () => {
    if (!isLocked()) state.seekDragging = true;
  };
  const drop = () => {
    state.seekDragging = false;
    if (!isLocked()) core.seekRatio(seekRatioOf(els.seek));
  };
  els.seek.addEventListener('pointerdown', event => {
    if (isLocked()) event.preventDefault();
    drag();
  });
  els.seek.addEventListener('input', () => {
    drag();
    if (state.seekDragging) core.seekRatio(seekRatioOf(els.seek));
  });
  els.seek.addEventListener('change', drop);
  els.seek.addEventListener('pointerup', drop);
  els.seek.addEventListener('pointercancel', () => {
    state.seekDragging = false;
  });
}
