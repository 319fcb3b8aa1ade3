/** Follows the player, and answers the keys that steer it. */

import { probe } from '../../kernel/probe';
import { messageOf, sentenceOf } from '../../kernel/request/message-of';
import { NO_NETWORK } from '../../kernel/request/request';
import { idOf, sameWork, type WorkTrack } from '../../kernel/work';
import { divineManager } from './page-gates';
import type { PageParts, PageState } from './page-state';
import { seekRatioOf } from './seek-bar';

const NO_RECORDING = '还没有录音';

export function followPlayer(state: PageState, parts: PageParts): void {
  const { core, els } = state;
  const workKeys = state.panel.querySelectorAll<HTMLElement>('.full-player-jiaohu, .full-player-foot');
  let lastId = '';
  let hasEnded = false;
  const address = new URLSearchParams(location.search);
  let wantsOwnReading = address.get('myRead') === '1';

  /** A tap on its way to the heart of a work that ends isn't meant for the next one. */
  function turnKeys(id: string): void {
    if (hasEnded && state.isOpen && !window.LmrLayers!.coversPlayer()) window.LmrTaps?.rowsMove(state.panel);
    for (const { dataset } of workKeys) dataset['id'] = id;
    hasEnded = false;
  }

  core.on('trackchange', track => {
    state.lastTime = 0;
    const id = idOf(track);
    // The bar waits for the new work's length, but not where the last one was.
    if (id && lastId && id !== lastId && !state.seeking) els.seek.value = '0';
    if (id !== lastId) turnKeys(id);
    lastId = id || lastId;
    parts.follow.onTrack(track);
    if (track) void window.LmrLyricsPanel!.prefetchSplit(track, 'overlay');
    if (state.isOpen) parts.view.syncUi();
    parts.study.syncStudyFab();
    // The work that waits in the mini player may come before the one that the address names.
    if (wantsOwnReading && track && id && id === (address.get('id') || id)) {
      wantsOwnReading = false;
      void playOwnReading(state, track);
    }
  });

  core.on('engine-track', () => {
    state.lastTime = 0;
    if (state.isOpen) parts.view.syncUi();
  });

  core.on('timeupdate', seconds => {
    state.lastTime = parts.follow.onTime(seconds);
    if (!state.isOpen) return;
    state.lyrics.updateTime(state.lastTime);
    // The immersive looks would fade the line that the learner is about to say.
    if (!parts.follow.isOn()) state.modeRegistry.onTimeUpdate(state.lastTime);
    parts.view.paintTimes();
  });

  // The phone's own screen shows only what its engine does.
  core.on('html-fallback', async () => {
    if (!state.isOpen || !window.LumoraNativeApp?.isNativePlayerUiOpen()) return;
    await window.LumoraNativeApp.leaveNativeSurface();
    await state.modeRegistry.setMode(state.modeRegistry.getModeId(), true, true);
    if (state.isOpen) parts.view.syncUi();
  });

  core.on('ended', () => {
    hasEnded = true;
    parts.follow.onEnded();
  });

  core.on('playstate', playing => {
    state.vinyl.setPlaying(playing);
    if (!state.isOpen) return;
    parts.playKey.paintMainPlayBtn();
    parts.follow.sync();
    if (parts.viewport.isImmersiveMode()) divineManager()?.handlePlaybackStateChange(playing);
  });

  core.on('loopchange', parts.view.syncLoopBtn);
  // A turned phone may want the other layout.
  window.addEventListener('resize', () => {
    if (state.isOpen) parts.view.applyViewMode();
  });
}

/** The page's address asked for the user's own reading of its work. */
async function playOwnReading({ core, onToast }: PageState, track: WorkTrack): Promise<void> {
  const path = `api/follow-read/list.php?work_id=${encodeURIComponent(track.id)}`;
  try {
    const answer = await window.LumoraNativeApp!.fetchJson<{ items?: { id: number }[] }>(path);
    if (!sameWork(core.track, track)) return;
    const takeId = answer?.items?.[0]?.id;
    // The player tells itself what kept a recording silent.
    if (takeId) return void (await core.setPlaybackSource('myRead', { takeId }));
    probe('player.bind.myread', { reason: 'no-rec', via: 'query', key: 'bind-myread' });
    onToast(NO_RECORDING);
  } catch (error) {
    probe('player.bind.myread', { reason: messageOf(error) || 'fail', via: 'query', key: 'bind-myread-err' });
    if (sameWork(core.track, track)) onToast(sentenceOf(error, NO_NETWORK));
  }
}

export function bindTransport(state: PageState, parts: PageParts): void {
  const { core, els, onToast } = state;
  els.btnPlay.addEventListener('click', parts.playKey.toggleWorkPlay);
  els.btnPrev.addEventListener('click', () => void core.prev());
  els.btnNext.addEventListener('click', () => void window.LmrNextLane!.onNext(core));
  els.btnLoop.addEventListener('click', () => {
    core.cycleLoopMode();
    onToast(`播放模式：${core.getLoopMeta().shortLabel}`);
  });
  for (const exit of [els.btnFollowExit, els.btnFollowExitLong, els.btnFollowExitLand]) {
    exit.addEventListener('click', event => {
      event.stopPropagation();
      parts.follow.exit();
    });
  }
  els.btnClose.addEventListener('click', () => parts.layer.close());
  bindSeekBar(state);
}

/** The sound follows the finger, and once more where it lets go, in the work on which it came down. */
function bindSeekBar(state: PageState): void {
  const { core, els } = state;

  function hold(): void {
    state.seeking ??= { track: core.track, letEnd: core.end.wait() };
  }

  function follow(): void {
    if (!sameWork(state.seeking?.track, core.track)) return;
    core.seekRatio(seekRatioOf(els.seek));
    // The finger may come back from beyond the end.
    if (core.end.isDue) core.resumeIfWanted();
  }

  function letGo(): void {
    const held = state.seeking;
    state.seeking = null;
    held?.letEnd();
  }

  els.seek.addEventListener('pointerdown', hold);
  els.seek.addEventListener('input', () => {
    hold();
    follow();
  });
  for (const event of ['pointerup', 'change']) {
    els.seek.addEventListener(event, () => {
      follow();
      letGo();
    });
  }
  // A mouse may have left the bar by then.
  for (const event of ['pointerup', 'pointercancel']) window.addEventListener(event, letGo);
}
