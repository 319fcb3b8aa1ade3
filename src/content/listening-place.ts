/**
 * Where the listener is in each work. A place is written for one of two reasons: the work sounds for its
 * listener, or the user has moved it. Nobody else writes one.
 */
import { accountId } from '../kernel/account';
import { onAccountChange, onPageEvent } from '../kernel/page-events';
import { ENDING_S, idOf, sameWork, WORTH_SEEKING_S } from '../kernel/work';
import { randomOwnsPlayer } from '../player-shell/core/current-core';
import { goesOnAt } from '../player-shell/core/left-at';
import type { Hub } from './hub-box';

type Stage =
  /** Silent, and wanted where it was left: its listener has picked it, or stopped it after a moment. */
  | 'waits'
  /** Silent, after it has come along by itself, or was heard for long. */
  | 'rests'
  /** Its listener has gone on with it a moment ago. Its place is written as it sounds. */
  | 'goesOn'
  /** It has sounded for a minute, or came along by itself and is heard from its start. Written as it sounds. */
  | 'sounds'
  /** The user has moved it. That is written at once, and holds against what the cloud is about to answer. */
  | 'moved';

type Turn =
  /** It begins to sound, at its start or further on. */
  | 'begin'
  | 'resume'
  | 'minute'
  | 'silence'
  | 'move'
  | 'written'
  /** Another phone or tab has gone on with it. */
  | 'overtaken';

/**
 * What isn't named changes nothing. A work that can be overtaken is taken to the new place. One that can't
 * stays where it is, but behind that place it has to sound for a minute before its own is written.
 */
const ROADS: Record<Stage, Partial<Record<Turn, Stage>>> = {
  waits: { begin: 'goesOn', resume: 'goesOn', move: 'moved', overtaken: 'waits' },
  rests: { begin: 'sounds', resume: 'goesOn', move: 'moved', overtaken: 'rests' },
  goesOn: { minute: 'sounds', silence: 'waits', move: 'moved', overtaken: 'goesOn' },
  sounds: { silence: 'rests', move: 'moved' },
  moved: { written: 'sounds', silence: 'rests' },
};

const SAVED_FROM_S = 3;
/** Who drags a silent work to a place has arrived; and whoever begins to read goes to its start first. */
const SETTLED_MS = 300;
const MINUTE_S = 60;

export function keepPlaces(hub: Hub): void {
  const { player } = hub;
  let workId = '';
  /** Whose work it is. It stays theirs while they add an account, as a guest. */
  let owner = 0;
  let stage: Stage = 'rests';
  /** The place that is kept for it, as far as this page has looked. */
  let kept = 0;
  /** Where it last began to sound. */
  let from = 0;
  /** Where it began to sound behind the place that is kept. */
  let behindFrom: number | null = null;
  /** When it was stopped soon after it had come along. The cloud may still answer with a place from before. */
  let stoppedAt = 0;
  /** Something has sounded on this page, or the user has moved it. */
  let isTouched = false;

  /** Nothing when the phone knows none. */
  const keptFor = (id: string) => window.LumoraSync?.knownPlace(id);
  const isSilent = () => stage === 'waits' || stage === 'rests';

  /** False when the work doesn't go that way. */
  function go(turn: Turn): boolean {
    const next = ROADS[stage][turn];
    if (next) stage = next;
    return next !== undefined;
  }

  /** True for another work than before. */
  function meetWork(): boolean {
    const id = idOf(player.track);
    if (id === workId) return false;
    workId = id;
    owner = id ? accountId() || owner : 0;
    stage = !isTouched || sameWork(player.lastPick, player.track) ? 'waits' : 'rests';
    kept = keptFor(id)?.t ?? 0;
    stoppedAt = 0;
    behindFrom = null;
    return true;
  }

  /** Recordings have a time of their own, and whoever reads a work themselves isn't listening. */
  const isHeard = () => workId !== '' && player._playUrlKind === 'work' && !player.end.isHeld;

  function write(seconds: number, duration: number): void {
    const place = duration > 0 && duration - seconds < ENDING_S ? 0 : seconds;
    const isOwnerAway = owner > 0 && !accountId();
    if (isOwnerAway || !hub.saveProgress(player.track!.id, place, stage === 'moved')) return;
    kept = place;
    isTouched = true;
    go('written');
  }

  function noteSound(seconds: number, duration: number): void {
    if (!isHeard() || !(duration > 0)) return;
    isTouched = true;
    if (go(seconds > WORTH_SEEKING_S ? 'resume' : 'begin')) {
      from = seconds;
      // Short poems follow one another all day, and nobody looks for a place in them.
      if (duration > MINUTE_S) void window.LumoraSync?.askForNews();
      if (lookUp()) return;
    }
    if (seconds - from > MINUTE_S) go('minute');
    if (seconds > kept - SAVED_FROM_S) behindFrom = null;
    else {
      behindFrom = Math.min(behindFrom ?? seconds, seconds);
      if (seconds - behindFrom < MINUTE_S) return;
    }
    if (seconds > SAVED_FROM_S) write(seconds, duration);
  }

  function noteSilence(duration: number): void {
    // Too near to the start, or to the last place, to be told of by the sound.
    if (stage === 'moved' && isHeard()) write(kept, duration);
    if (stage === 'moved') kept = keptFor(workId)?.t ?? 0;
    go('silence');
  }

  /** The phone may know of a later place: from the cloud, or from another tab. True: the work goes there. */
  function lookUp(): boolean {
    const known = keptFor(workId);
    if (!known || known.t === kept || stage === 'moved' || !isHeard()) return false;
    // One that is about to sound looks again as it does.
    if (isSilent() && player.wantsPlaying()) return false;
    kept = known.t;
    if (known.at < stoppedAt || randomOwnsPlayer() || !go('overtaken')) return false;
    return takeTo(goesOnAt(player.track!, kept));
  }

  /** False: it is there already. */
  function takeTo(goal: number): boolean {
    const { track } = player;
    const { currentTime, duration } = player.getState();
    // The cloud may only repeat, a little rounded, what this phone has told. One that was only opened has told nothing.
    if (Math.abs(goal - (isSilent() ? currentTime : from)) < (isTouched ? WORTH_SEEKING_S : 1)) return false;
    const before = { stage, kept };
    if (duration > 0 && !player.dueStart) player.seek(goal);
    else void player.load(track, { autoplay: player.wantsPlaying(), force: true, from: goal });
    // The player has told of a move, which wasn't the user's.
    ({ stage, kept } = before);
    from = goal;
    return true;
  }

  player.on('trackchange', meetWork);
  player.on('timeupdate', (seconds, duration) => {
    meetWork();
    if (player.getState().playing) noteSound(seconds, duration);
  });
  player.on('playstate', playing => {
    meetWork();
    if (playing || isSilent()) return;
    const { currentTime, duration } = player.getState();
    noteSound(currentTime, duration);
    if (stage === 'sounds' && currentTime - from <= MINUTE_S) stoppedAt = Date.now();
    noteSilence(duration);
    // Who pauses in the dark may go on with another phone.
    if (document.hidden) void window.LumoraSync?.flushOutbox();
  });
  player.on('seek', (seconds, duration) => {
    meetWork();
    if (!isHeard()) return;
    go('move');
    kept = seconds;
    // A work that sounds tells of it by itself.
    if (player.getState().playing) return;
    const { track } = player;
    setTimeout(() => {
      const isThere = stage === 'moved' && kept === seconds && player.track === track;
      if (isThere && !player.getState().playing) noteSilence(duration);
    }, SETTLED_MS);
  });
  onPageEvent('lmr-positions-pulled', () => {
    // One that has only just come may have been told its place before.
    if (meetWork()) kept = 0;
    lookUp();
  });
  // The next member has a place of their own in it. A guest's stays with who signs in.
  onAccountChange(({ to }) => {
    if (!workId || to === owner || (!to && isTouched)) return;
    if (!owner) return void (owner = to);
    hub.closeFullPlayer(true);
    void player.load(null);
  });
}
