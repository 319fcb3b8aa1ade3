/*
 * Plays one work out of the content app's list: it puts the work in its slot, hands the list to
 * the player as the queue and starts that slot. The source is stated and the click stamped before
 * the queue is handed over. For the user's own recording the player is first turned to that
 * recording, and only then told to play. The outcome goes to the history, if it started, and to
 * the reports either way.
 */
import { idOf, type WorkId, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../core/player-core';
import { reportStart } from './start-report';

/** What the content app gives when it attaches the play of single works. */
export interface PlayWorkContext {
  player: PlayerCore;
  /** `items`: the list that becomes the queue. */
  state: { items: WorkTrack[] };
  fillTrackLyrics(track: WorkTrack, index: number): unknown;
  guestMustLogin(track: WorkTrack): boolean;
  openLoginForOtherWork(track: WorkTrack): Promise<boolean>;
  markWxGuestPlayerUsed(): void;
  userWorks?: { recordPlay?(track: WorkTrack): unknown };
}

export interface PlayWorkApi {
  /** Plays one work of the present list. True: it has started. */
  playWork(track: WorkTrack, index?: number, from?: 'myread'): Promise<boolean>;
}

interface PlayWork {
  attach(context: PlayWorkContext): PlayWorkApi;
}

declare global {
  interface Window {
    LmrPlayWork?: PlayWork;
  }
}

/** Turns to the user's own recording of a work, without starting it. */
async function turnToOwnRecording(player: PlayerCore, workId: WorkId): Promise<boolean> {
  const takeId = player._myReadTakeId || undefined;
  return (await player.setPlaybackSource('myRead', { takeId, workId, autoplay: false })) === true;
}

function attach(context: PlayWorkContext): PlayWorkApi {
  const { player, state } = context;

  async function start(track: WorkTrack, index: number, own: boolean): Promise<boolean> {
    // If the recording can't be had, nothing is started in its place.
    if (own && !(await turnToOwnRecording(player, track.id))) return false;
    return player.playAt(index);
  }

  async function playWork(track: WorkTrack, index = 0, from?: 'myread'): Promise<boolean> {
    const clicked = Date.now();
    if (context.guestMustLogin(track)) return context.openLoginForOtherWork(track);
    // Read before the start, which changes the player's track.
    const previousId = idOf(player.track);
    // A row that wasn't found (-1) goes into slot 0.
    const slot = Math.max(0, index);
    if (window.LumoraAudioAccess?.isWechatSharePlay(track.id)) {
      context.markWxGuestPlayerUsed();
      const shared = { reason: 'ok', workId: track.id, key: 'wxshare' };
      window.LumoraCrashLog?.accept('player-wxshare.play', shared);
    }

    player.stateSource(from === 'myread' ? 'myRead' : track.square_share_id ? 'square' : 'work');
    player.stampClick(track);
    // Writes into the caller's own array, so whoever must keep a list unchanged hands over a copy.
    state.items[slot] = track;
    window.LmrLyricRetry?.warm(track);
    player.submitQueue(state.items, slot, 'play');
    const began = Date.now();
    // Not awaited yet, so the lyrics are filled in while the sound is still on its way.
    const starting = start(track, slot, from === 'myread');
    context.fillTrackLyrics(track, slot);
    const started = await starting;
    if (started) context.userWorks?.recordPlay?.(track);
    window.LmrNativePlayDiag?.cut(player, previousId, idOf(track));
    // Clicked at 1000, began at 1012, started at 1300: `clickMs` is 12 and `totalMs` 288.
    reportStart(player, track, started, { totalMs: Date.now() - began, clickMs: began - clicked });
    return started;
  }

  return { playWork };
}

export function installPlayWork(): void {
  window.LmrPlayWork = { attach };
}
