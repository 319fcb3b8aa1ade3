/*
 * Plays tracks for the page and decides what follows when the page can't. Calls from the page
 * choose the current item of a playlist or switch to a second, preloaded item; whichever of the
 * two counts is the heard one, and its events alone move playback on. The wish to play is kept
 * apart from actual sound, because starting takes time and may be overtaken by a pause or another
 * track. At an end or a skip, either the page is asked to act or the engine takes the next track
 * itself, and both ways are reported as events.
 */
import type {
  EngineEnded,
  EngineState,
  EngineTrack,
  NativeEvents,
  PlaybackPlugin,
} from '../../../src/kernel/native-bridge';
import { keepNatives, type Natives } from '../natives';
import { Item, type ItemFailure } from './item';
import { Meter } from './meter';
import { Playlist } from './playlist';
import { isExpired, neighbour, type Queue, readQueue } from './queue';

/** How long the page has to take a skip before the engine makes it itself. */
const SKIP_WAIT_MS = 500;

export type Skip = 'next' | 'prev';
type Chrome = Parameters<PlaybackPlugin['setChrome']>[0];
type Events = NativeEvents['LumoraPlayback'];

/**
 * What the engine needs from the phone around it: sleep and page settle who chooses the next
 * track, and the two methods carry news out.
 */
export interface Surroundings {
  readonly state: { readonly asleep: boolean };
  readonly page: object | null;
  tell<Event extends keyof Events>(plugin: 'LumoraPlayback', event: Event, payload: Events[Event]): void;
  /** Something that the lock screen shows has changed. */
  change(changed: object): void;
}

/**
 * The phone's audio engine: a playlist keyed by track, of which one item sounds, and a second
 * player beside it. While the page listens it decides what follows; while it sleeps, the engine
 * goes on by itself through the queue that the page has left with it.
 */
export class Engine {
  chrome: Chrome = {};
  private readonly natives: Natives;
  private readonly meter: Meter;
  private readonly playlist = new Playlist(track => this.newItem(track));
  /** The item of the second player. It sounds only after it has been taken. */
  private other: Item | null = null;
  private otherTaken = false;
  /**
   * What was asked for, not what sounds. It stays true after a track has ended, which lets seek
   * start it again.
   */
  private wantsPlay = false;
  private gain = 1;
  private queue: Queue | null = null;
  private queueLive = false;
  /**
   * A skip that found nothing to play. It stays in the state until the page acknowledges it or the
   * engine stops.
   */
  private pendingSkip: '' | Skip = '';
  private skipTimer = 0;

  constructor(
    host: Window & typeof globalThis,
    private readonly phone: Surroundings,
  ) {
    this.natives = keepNatives(host);
    this.meter = new Meter(this.natives, pcm => this.tell('enginePcm', pcm));
  }

  // What the page calls

  prepare(track: EngineTrack): void {
    // Comes first because it resets the wish to play and the chrome, which the lines below and
    // moveTo then set anew.
    this.leaveOther();
    const item = this.playlist.hold(track);
    this.wantsPlay = false;
    item.audio.pause();
    item.audio.currentTime = 0;
    this.moveTo(item);
  }

  addNext(track: EngineTrack): void {
    const item = this.playlist.hold(track);
    // Only the track directly after the current one is loaded ahead; others are just held.
    if (item === this.playlist.beside(1)) void item.load();
  }

  /**
   * The default for play is read on entry, before leaveOther drops the wish, so a change away from
   * the second player keeps playing.
   */
  seekToTrack(trackId: string, play = this.wantsPlay): boolean {
    const item = this.playlist.find(trackId);
    if (!item) return false;
    this.leaveOther();
    const goesOn = item === this.playlist.current && item.sounding;
    // Another track starts from its beginning, while the current one keeps its position.
    if (item !== this.playlist.current) item.audio.currentTime = 0;
    this.moveTo(item);
    if (!play) this.pause();
    else if (goesOn) this.onPlaying(item);
    else void this.play();
    return true;
  }

  async play(): Promise<boolean> {
    const item = this.heard;
    if (!item) return false;
    this.wantsPlay = true;
    const started = await item.play(() => this.wantsPlay && item === this.heard);
    // Only for the item still heard: a late failure of a track already left must not stop its
    // successor.
    if (!started && item === this.heard) this.wantsPlay = false;
    return started;
  }

  pause(): void {
    // Read before the pause changes it, so that the page hears only of sound that really stopped.
    const sounded = this.heard?.sounding;
    this.wantsPlay = false;
    this.heard?.audio.pause();
    this.meter.rest();
    if (sounded) this.tellPlaying(false);
  }

  seek(seconds: number): void {
    const audio = this.heard?.audio;
    if (!audio) return;
    // Read before the position is set, since that takes back the ended state. An ended player
    // doesn't go on by itself and has to be started again.
    const goesOn = audio.ended && this.wantsPlay;
    audio.currentTime = seconds;
    if (goesOn) void this.play();
  }

  setGain(gain: number): void {
    // An audio element throws on a volume outside 0 to 1.
    this.gain = Math.min(1, Math.max(0, gain));
    if (this.heard) this.heard.audio.volume = this.gain;
  }

  setQueue(json: string): void {
    this.queue = readQueue(json);
  }

  setQueueLive(live: boolean): void {
    this.queueLive = live;
  }

  setChrome(chrome: Chrome): void {
    // Merged, so fields that are left out keep their value.
    this.chrome = { ...this.chrome, ...chrome };
    this.phone.change({});
  }

  ackSkip(): void {
    this.natives.clearTimeout(this.skipTimer);
  }

  ackPendingSkip(): void {
    this.pendingSkip = '';
  }

  stop(): void {
    // First of all, so that a skip still waiting can't start a track after the stop.
    this.ackSkip();
    this.leaveOther();
    // leaveOther releases the second item only when it was taken; one that was merely warmed is
    // released here.
    this.other?.release();
    this.other = null;
    this.meter.rest();
    this.playlist.clear();
    this.wantsPlay = false;
    this.queue = null;
    this.pendingSkip = '';
    this.chrome = {};
    this.phone.change({});
  }

  state(): EngineState {
    const item = this.heard;
    const audio = item?.audio;
    const ended = item?.ended ?? false;
    // After the end the wish may still stand, but the page is to see a player that has finished.
    const intends = this.wantsPlay && !ended;
    return {
      trackId: item?.id ?? '',
      url: item?.track.url ?? '',
      ready: item?.ready ?? false,
      playing: intends,
      playWhenReady: intends,
      isPlaying: item?.sounding ?? false,
      currentTime: audio?.currentTime ?? 0,
      duration: audio && Number.isFinite(audio.duration) ? audio.duration : 0,
      buffered: item?.buffered ?? 0,
      buffering: Boolean(item && !item.ready && !item.audio.error),
      ended,
      itemN: this.playlist.size,
      nextId: this.playlist.beside(1)?.id ?? '',
      pendingSkip: this.pendingSkip,
      http: item?.http ?? 0,
    };
  }

  // The second player

  async warmOther(track: EngineTrack): Promise<void> {
    // Warming releases the previous item, which would cut off what is being heard.
    if (this.otherTaken) throw new Error('The second player sounds');
    this.other?.release();
    this.other = this.newItem(track);
    await this.other.whenReady();
  }

  takeOther(trackId: string) {
    const sameId = this.other?.id === String(trackId);
    const ready = this.other?.ready ?? false;
    // The flags tell the caller which condition failed: another track was warmed, or this one
    // isn't ready yet.
    if (!sameId || !ready) return { ok: false, ready, sameId };
    // Paused, not released, so that restoreKept can go on from the same position.
    this.playlist.current?.audio.pause();
    // Has to precede play, which starts whatever item is heard at that moment.
    this.otherTaken = true;
    this.chrome = this.other!.track;
    void this.play();
    return { ok: true, ready, sameId };
  }

  restoreKept(play = true): void {
    if (!this.otherTaken) return;
    this.leaveOther();
    if (play) void this.play();
  }

  /**
   * Returns to the playlist's current item without starting it. Callers that want sound must set
   * the wish again; without a taken second player nothing changes.
   */
  private leaveOther(): void {
    if (!this.otherTaken) return;
    this.other?.release();
    this.other = null;
    this.otherTaken = false;
    this.wantsPlay = false;
    this.chrome = this.playlist.current?.track ?? {};
  }

  // What the user does on the lock screen or a headset

  toggle(): void {
    if (this.heard?.sounding) this.pause();
    else void this.play();
  }

  /** The page has the first word; when it keeps silent, the engine skips by itself. */
  skip(dir: Skip): void {
    if (!this.heard) return;
    if (!this.pageDecides) {
      this.skipAlone(dir);
      return;
    }
    // A second press within the wait replaces the first timer, so the engine makes one skip at
    // most for both.
    this.ackSkip();
    this.skipTimer = this.natives.setTimeout(() => this.skipAlone(dir), SKIP_WAIT_MS);
    // Here nativeAdvanced 0 asks the page to skip; skipAlone sends 1 once the engine has done it.
    this.tell('engineSkip', { dir, nativeAdvanced: 0, trackId: this.heard.id });
  }

  favorite(): void {
    this.tell('engineFavorite', undefined);
  }

  private skipAlone(dir: Skip): void {
    const beside = this.beside(dir === 'prev' ? -1 : 1);
    if (!beside || !playable(beside)) {
      this.pendingSkip = dir;
      return;
    }
    this.goTo(beside);
    this.tell('engineSkip', { dir, nativeAdvanced: 1, trackId: beside.trackId });
  }

  // Going on

  private get heard(): Item | null {
    return this.otherTaken ? this.other : this.playlist.current;
  }

  private get pageDecides(): boolean {
    // All three must hold; if the page is gone, asleep or has not declared its queue live, the
    // engine chooses.
    return this.queueLive && this.phone.page !== null && !this.phone.state.asleep;
  }

  private newItem(track: EngineTrack): Item {
    return new Item(
      this.natives,
      { ...track, trackId: String(track.trackId) },
      {
        playing: item => this.onPlaying(item),
        ended: item => this.onEnded(item),
        failed: (item, why) => this.onFailed(item, why),
      },
    );
  }

  private moveTo(item: Item): void {
    this.playlist.moveTo(item);
    item.audio.volume = this.gain;
    this.chrome = item.track;
    this.phone.change({});
  }

  private goTo(track: EngineTrack): void {
    this.leaveOther();
    const item = this.playlist.hold(track);
    // A held item may have been played before and would go on from its old position.
    item.audio.currentTime = 0;
    this.moveTo(item);
    void this.play();
  }

  /** What stands beside the heard track in the page's queue, else in the playlist. */
  private beside(step: 1 | -1): EngineTrack | null {
    if (!this.queue) return this.playlist.beside(step)?.track ?? null;
    const row = neighbour(this.queue, this.heard?.id ?? '', step);
    const held = row && this.playlist.find(row.trackId);
    // The held copy wins while it is still valid; once expired, the row from the queue is used,
    // which may carry a newer address.
    return held && !isExpired(held.track) ? held.track : row;
  }

  private onPlaying(item: Item): void {
    // A start can come through after a pause or a change of track. It is silenced here, so that
    // two items don't sound together.
    if (item !== this.heard || !this.wantsPlay) {
      item.audio.pause();
      return;
    }
    this.meter.measure(item.audio);
    this.tellPlaying(true);
  }

  private onEnded(item: Item): void {
    if (item !== this.heard) return;
    this.meter.rest();
    // A pause at the last moment is still one.
    if (!this.wantsPlay) return;
    // Random play overrides the loop setting, and without a queue the engine simply goes on.
    const loop = this.queue?.randomLive ? 'keep' : (this.queue?.loop ?? 'keep');
    const mayGoOn = !this.pageDecides && loop !== 'once';
    // Repeating a single track returns early, so no engineEnded is told.
    if (mayGoOn && loop === 'single') {
      void this.play();
      return;
    }
    const next = mayGoOn ? this.beside(1) : null;
    // Filled in as if nothing follows: trackId is the ended track and last is 1. If the engine
    // goes on, trackId becomes the new track, last 0 and javaNext 1. An expired next track leaves
    // last at 1 but sets stale to 1.
    const ended: EngineEnded = {
      trackId: item.id,
      last: 1,
      javaNext: 0,
      stale: next && isExpired(next) ? 1 : 0,
      sameTrack: 0,
      hasUrl: next?.url ? 1 : 0,
      itemN: this.playlist.size,
      randomLive: this.queue?.randomLive ? 1 : 0,
      queueLive: this.queueLive ? 1 : 0,
    };
    if (next && playable(next)) {
      this.goTo(next);
      Object.assign(ended, { trackId: next.trackId, last: 0, javaNext: 1 });
    }
    this.tell('engineEnded', ended);
    this.phone.change({});
  }

  private onFailed(item: Item, { errorCode, message, cause, http }: ItemFailure): void {
    // Reported failures of an item that isn't heard carry stale 1, so the page can tell them from
    // a failure of what is playing.
    const heard = item === this.heard;
    // What only waits its turn is tried again when it comes.
    if (!heard && (item === this.other || item === this.playlist.beside(1))) return;
    this.tell('engineError', {
      errorCode,
      message,
      cause,
      http,
      url: item.track.url,
      title: item.track.title ?? '',
      expiresAt: Number(item.track.expiresAt) || 0,
      trackId: item.id,
      stale: heard ? 0 : 1,
      standbyFail: heard && this.otherTaken ? 1 : 0,
    });
  }

  private tellPlaying(playing: boolean): void {
    this.tell('enginePlaying', { playing, trackId: this.heard?.id ?? '', at: Date.now() });
    this.phone.change({});
  }

  private tell<Event extends keyof Events>(event: Event, payload: Events[Event]): void {
    this.phone.tell('LumoraPlayback', event, payload);
  }
}

function playable(track: EngineTrack): boolean {
  // An expired address counts as none, so the engine doesn't start a track with it.
  return Boolean(track.url) && !isExpired(track);
}
