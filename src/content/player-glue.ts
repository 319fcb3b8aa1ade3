/** What the events of the player change on screen, and the way into the full player and out of it. */
import { isMember } from '../kernel/account';
import { leaveLink } from '../kernel/history/leave-link';
import { probe } from '../kernel/probe';
import { toast } from '../kernel/toast';
import { idOf, sameWork, type WorkTrack } from '../kernel/work';
import { queueOwner } from '../player-shell/core/current-core';
import { onceSounding } from '../player-shell/core/once-sounding';
import type { QueueOwner } from '../player-shell/core/player-types';
import type { PlayerShell } from '../player-shell/player-shell';
import { byId, contentApi, type Hub } from './hub-box';
import { keepPlaces } from './listening-place';

export interface PlayerGlue {
  /** The mini player and the full player, once they stand. */
  shell?: PlayerShell;
  initPlayerShell(): void;
  openFullPlayer(): void;
  /** With `skipNav` the caller takes care of what shows next. */
  closeFullPlayer(skipNav?: boolean): void;
  getCurrentTrack(): WorkTrack | null;
  /** Marks the work that plays on the home page. */
  notifyHomePlaying(playing?: boolean, track?: WorkTrack | null): void;
  fillTrackLyrics(track: WorkTrack, index: number): void;
}

declare module '../kernel/work' {
  interface WorkTrack {
    /** Whose queue the work came from. */
    _lmrSlotOwner?: QueueOwner;
  }
}

/** As the style sheet draws the mini player's play button. */
const MINI_BUTTON_PX = 46;

export function playerGlue(hub: Hub): PlayerGlue {
  const native = () => window.LumoraNativeApp;
  let hasPlayed = false;

  function initPlayerShell(): void {
    const audioEl = byId<HTMLAudioElement>('audio-el')!;
    hub.player = window.LmrPlayerCore!.getCore(audioEl);
    hub.shell = window.LmrPlayerShell?.init({
      audioEl,
      onExpandFull: openFullPlayer,
      onCloseFull,
      onToast: text => hub.playerOverlayToast(text),
      onPlayQueue: (items, index = 0, source = { keepTingdan: true }) => hub.playQueue(items, index, source),
      onNeedLogin: hub.openLogin,
    });
    // The log of listening hears of everything before the hub does.
    window.LmrBehaviorLogger?.attach(hub.player);
    hub.player.on('trackchange', onTrackChange);
    hub.player.on('playstate', onPlayState);
    hub.player.on('ended', () => hub.maybeOpenWxGuestLogin('ended'));
    hub.player.on('error', tellFailure);
    keepPlaces(hub);
    bindLockScreen();
  }

  /**
   * The work that waits since the page opened may fail in silence: the press that plays it tries again. To a
   * recording only the user turns.
   */
  function tellFailure(message: string): void {
    hasPlayed ||= hub.player.wantsPlaying() || hub.player.playbackSource !== 'work';
    if (hasPlayed) toast(message);
  }

  function bindLockScreen(): void {
    const { player } = hub;
    if (window.LmrPlayerCore!.isNativeEngineFlagOn()) window.LumoraMediaSession?.detach();
    else {
      const hooks = { onPrev: () => void player.prev(), onNext: () => void player.next() };
      window.LumoraMediaSession?.init({ player, ...hooks });
    }
  }

  const isPlayerPlaying = () => hub.player.getState().playing;

  function notifyHomePlaying(playing = isPlayerPlaying(), track = hub.player.track): void {
    window.LmrHomeShell?.syncPlaying?.(track, playing);
  }

  function onTrackChange(track: WorkTrack | null): void {
    const { player } = hub;
    const owner = track?._lmrSlotOwner ?? queueOwner();
    // While one work takes over from another, the mark follows what was asked for.
    const playing = track !== null && (player._cutPending ? player._wantPlaying : isPlayerPlaying());
    if (owner === 'play') notifyHomePlaying(Boolean(playing), track);
    if (!track) return;

    const wanted = window.LmrNextLane?.pushWantCue(player, track) ?? track;
    hub.fillTrackLyrics(wanted, player.index);
    const sounding = player.getState();
    if (sounding.playing && sounding.track) {
      window.LumoraMediaSession?.updateTrack(player.track, true, player.audio);
    }
    hub.updateDownloadButton(wanted);
    hub.updateFavoriteButton(wanted);
    pushToNativePage(wanted);
  }

  /** During a switch the phone's own page gets the new title and the first lines, the rest later. */
  function pushToNativePage(track: WorkTrack): void {
    const { _cutPending, _loadWantId } = hub.player;
    const isWanted = sameWork(track, { id: _loadWantId });
    if (_cutPending && isWanted) native()?.updateNativePlayerUi(track, { cutHead: true, lite: true });
    if (!_cutPending && (isWanted || !_loadWantId)) native()?.updateNativePlayerUi(track);
  }

  function onPlayState(playing: boolean): void {
    const { player } = hub;
    hasPlayed ||= playing;
    if (player.track && playing) window.LumoraMediaSession?.updateTrack(player.track, true, player.audio);
    else if (player.track) window.LumoraMediaSession?.setPlaying(false, player.audio);
    notifyHomePlaying(playing || Boolean(player._cutPending && player._wantPlaying));
    if (playing) window.LmrMiniSyncTrack?.hide();
    void reportMiniLoading(playing);
  }

  /** A mini player that goes on looking busy while a work sounds is a fault worth hearing of. */
  async function reportMiniLoading(playing: boolean): Promise<void> {
    const mini = byId('mini-player');
    if (!mini?.classList.contains('is-cut-loading')) return;
    const wantId = String(hub.player._loadWantId ?? '');
    const wish = { loadingOn: true, wantPlaying: hub.player._wantPlaying, wantId };
    // Measuring lays the page out, and the sound is due.
    await onceSounding();
    const { width: playW = 0, height: playH = 0 } = byId('mini-play')?.getBoundingClientRect() ?? {};
    const title = byId('mini-title');
    const titleC = title ? getComputedStyle(title).color : '';
    const isOff = (size: number) => Math.abs(size - MINI_BUTTON_PX) > 8;
    const isMissing = !mini.hidden && (isOff(playW) || isOff(playH));
    const reason = playing ? 'stuck' : isMissing ? 'ui-miss' : 'ok';
    if (window.LumoraCrashLog?.acceptSampleSkip('mini-bar.loading', reason)) return;
    const key = `mini-bar.loading:${wantId}`;
    probe('mini-bar.loading', { reason, playing, ...wish, titleC, playW, playH, key });
  }

  function fillTrackLyrics(track: WorkTrack, index: number): void {
    const { player, mergeWorkDetail } = hub;
    const { fetchJson } = window.LumoraNativeApp!;
    window.LmrFillTrackLyrics?.run({ track, index, player, api: contentApi(), fetchJson, mergeWorkDetail });
  }

  function openFullPlayer(): void {
    const hasTrack = idOf(hub.player.track) !== '';
    if (hasTrack) {
      hub.markWxGuestPlayerUsed();
      hub.shell?.miniBar.closeQueue(true);
      hub.state.tabBeforePlayer = hub.state.tab;
      if (hub.shell?.fullView?.open()) return;
    }
    const tap = window.__lmrMiniExpandPending;
    window.__lmrMiniExpandPending = null;
    if (tap)
      probe('mini-bar.expand', { ...tap, reason: hasTrack ? 'open-false' : 'no-track', key: 'expand' });
  }

  function closeFullPlayer(skipNav = false): void {
    native()?.closeNativePlayerUi();
    if (hub.shell?.fullView?.isOpen()) hub.shell.fullView.close(skipNav);
    hub.maybeOpenWxGuestLogin('close');
  }

  function onCloseFull(): void {
    // The address is what lets a guest hear the work.
    if (isMember()) leaveLink('id');
    hub.maybeOpenWxGuestLogin('close');
  }

  return {
    initPlayerShell,
    openFullPlayer,
    closeFullPlayer,
    getCurrentTrack: () => hub.player.track,
    notifyHomePlaying,
    fillTrackLyrics,
  };
}
