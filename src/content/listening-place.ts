/**
 * Where the listener is in each work. A place is written for one of two reasons: the work sounds for its
 * listener, or the user has moved it. Nobody else writes one.
 */
import { accountId } from '../kernel/account';
import { onAccountChange, onPageEvent } from '../kernel/page-events';
import { ENDING_S, idOf, WORTH_SEEKING_S } from '../kernel/work';
import { randomOwnsPlayer } from '../player-shell/core/current-core';
import { leftAt } from '../player-shell/core/left-at';
import type { Hub } from './hub-box';

const SAVED_FROM_S = 3;
/** Who drags a silent work to a place has arrived; and whoever begins to read goes to its start first. */
const SETTLED_MS = 300;
/** A work that begins anew by itself takes the old place only after so long. */
const LASTING_S = 60;

export function keepPlaces(hub: Hub): void {
  const { player } = hub;
  let workId = '';
  /** Whose work it is. It stays theirs while they add an account, as a guest. */
  let owner = 0;
  /** The place that is kept for it. */
  let kept = 0;
  /** Where it began to sound, while it does. */
  let soundsFrom: number | null = null;
  /** Where it began anew behind its place. */
  let anewFrom: number | null = null;
  /** The user has chosen the place, and it has yet to be written. */
  let isChosen = false;
  let settling = 0;
  /** Another phone or tab has gone on with it, and this one has yet to follow. */
  let isBehind = false;
  let isFollowing = false;
  /** Something has sounded on this page, or the user has moved it. */
  let isTouched = false;
  /** Nothing had, before this work came. */
  let isFirst = true;

  /** Nothing when the phone knows none. */
  const keptFor = (id: string) => window.LumoraSync?.knownPlace(id);

  function meetWork(): void {
    const id = idOf(player.track);
    if (id === workId) return;
    workId = id;
    owner = id ? accountId() || owner : 0;
    kept = keptFor(id) ?? 0;
    soundsFrom = null;
    anewFrom = null;
    isBehind = false;
    isChosen = false;
    isFirst = !isTouched;
  }

  /** Recordings have a time of their own, and whoever reads a work themselves isn't listening. */
  const isHeard = () => workId !== '' && player._playUrlKind === 'work' && !player.end.isHeld;

  function write(seconds: number, duration: number): void {
    const place = duration > 0 && duration - seconds < ENDING_S ? 0 : seconds;
    const isOwnerAway = owner > 0 && !accountId();
    if (isOwnerAway || !hub.saveProgress(player.track!.id, place, isChosen)) return;
    kept = place;
    isChosen = false;
    isBehind = false;
  }

  function noteSound(seconds: number, duration: number): void {
    if (!isHeard() || !(duration > 0)) return;
    isTouched = true;
    if (soundsFrom === null) {
      soundsFrom = seconds;
      lookUp();
      // Short poems follow one another all day, and nobody looks for a place in them.
      if (duration > LASTING_S) void window.LumoraSync?.askForNews();
    }
    if (isBehind && mayFollow()) return void follow();
    if (seconds > kept - SAVED_FROM_S) anewFrom = null;
    else {
      anewFrom = Math.min(anewFrom ?? seconds, seconds);
      if (seconds - anewFrom < LASTING_S) return;
    }
    if (seconds > SAVED_FROM_S) write(seconds, duration);
  }

  /** Who has only just gone on, or is about to, means the place at which they stopped elsewhere. */
  function mayFollow(): boolean {
    if (!isHeard() || randomOwnsPlayer()) return false;
    if (!player.wantsPlaying()) return true;
    const { currentTime } = player.getState();
    if (soundsFrom === null || currentTime - soundsFrom > LASTING_S) return false;
    return soundsFrom > WORTH_SEEKING_S || isFirst;
  }

  async function follow(): Promise<void> {
    const { track } = player;
    if (!track || !mayFollow()) return;
    const place = await leftAt(player, track);
    // Who has pressed play meanwhile is taken there once it sounds.
    if (player.track !== track || !isBehind || !mayFollow()) return;
    isBehind = false;
    const { currentTime, duration } = player.getState();
    // The cloud may only repeat, a little rounded, what this phone has told.
    if (Math.abs(place - (soundsFrom ?? currentTime)) < (isTouched ? WORTH_SEEKING_S : 1)) return;
    isFollowing = true;
    if (duration > 0 && !player.dueStart) player.seek(place);
    else void player.load(track, { autoplay: player.wantsPlaying(), force: true, from: place });
    isFollowing = false;
  }

  /** The phone may know of a later place: from the cloud, or from another tab. */
  function lookUp(): void {
    // One that has only just come may have been told its place before.
    const isKnown = workId === idOf(player.track);
    meetWork();
    const place = keptFor(workId);
    if (isChosen || place === undefined || (isKnown && place === kept)) return;
    kept = place;
    isBehind = true;
    void follow();
  }

  player.on('trackchange', meetWork);
  player.on('timeupdate', (seconds, duration) => {
    meetWork();
    if (player.getState().playing) noteSound(seconds, duration);
  });
  player.on('playstate', playing => {
    meetWork();
    if (playing || soundsFrom === null) return;
    const { currentTime, duration } = player.getState();
    noteSound(currentTime, duration);
    soundsFrom = null;
    // Too near to the start, or to the last place, to be told of by the sound.
    if (isChosen && isHeard()) {
      write(kept, duration);
      isChosen = false;
    }
    // Who pauses in the dark may go on with another phone.
    if (document.hidden) void window.LumoraSync?.flushOutbox();
  });
  player.on('seek', (seconds, duration) => {
    meetWork();
    if (isFollowing || !isHeard()) return;
    isBehind = false;
    isTouched = true;
    isChosen = true;
    kept = seconds;
    clearTimeout(settling);
    // A work that sounds tells of it by itself.
    if (player.getState().playing) return;
    const { track } = player;
    settling = window.setTimeout(() => {
      if (player.track !== track || player.getState().playing) return;
      if (isHeard()) write(seconds, duration);
      isChosen = false;
    }, SETTLED_MS);
  });
  onPageEvent('lmr-positions-pulled', lookUp);
  // The next member has a place of their own in it. A guest's stays with who signs in.
  onAccountChange(({ to }) => {
    if (!workId || to === owner || (!to && isTouched)) return;
    if (!owner) return void (owner = to);
    hub.closeFullPlayer(true);
    void player.load(null);
  });
}
