/** Out of the random page: the user's own queue, the mini player and the player's look come back. */
import { flag } from '../kernel/probe';
import { heldBy } from '../player-shell/core/held-track';
import type { PlayerCore } from '../player-shell/core/player-core';
import { ownsPlayer, playerCore, slots } from './play-slots';
import { accept, MODE_CLASS, visit } from './visit';

/** The player's page, or what changes its looks. */
export interface ModeSwitch {
  getModeId(): string;
  setMode(id: string, silent?: boolean, force?: boolean): Promise<boolean>;
}

type Modes = ModeSwitch | null | undefined;

const isOnRandom = (modes: Modes): modes is ModeSwitch => modes?.getModeId() === 'random';

export function releaseMiniBar(): void {
  window.__lmrHoldMiniBar = 0;
  window.__lmrMiniBar?.setVisible(playerCore().track !== null);
}

function releaseLanes(): void {
  window.LmrFetchLane!.release('random');
  window.LmrAheadBuffer?.releaseLane();
}

/** A call or a headset silences the audio element without a word to the player. */
const stillSounds = (core: PlayerCore) =>
  core.wantsPlaying() && (core.getState().playing || heldBy(core, core.track) === 'no');

/** Without a second player to give back it is through in the same turn: the page's close counts on that. */
async function leaveRun(): Promise<void> {
  if (visit.hasLeft) return;
  visit.hasLeft = true;
  const core = playerCore();
  const standby = window.LmrAudioStandby!;
  const handed = standby.holding();
  const maySound = stillSounds(core);
  window.LmrPlayResume!.markLeave();
  if (handed) await standby.drop();
  else void core.pause();
  const playing = flag(core.wantsPlaying());
  releaseLanes();
  document.body.classList.remove(MODE_CLASS);
  slots().resumePlaySlot(maySound);
  window.__lmrForceMiniBar = 1;
  window.__lmrMiniBar?.syncNow();
  releaseMiniBar();
  const facts = { playing, miniV: 1, playSlot: 0, modeId: visit.restoreId, handed: flag(handed) };
  const verdict = { reason: playing ? 'ui-miss' : 'ok', persist: playing === 1, copy: '关页后保持暂停' };
  accept('random.page', { ...verdict, ...facts, key: 'random-leave' });
}

/** The first call gives the player back; the look changes later, when the page is out of sight. */
export async function leave(modes: Modes): Promise<void> {
  if (!isOnRandom(modes)) return;
  visit.live = false;
  if (ownsPlayer()) return leaveRun();
  releaseMiniBar();
  if (!visit.hasLeft) {
    releaseLanes();
    accept('random.page', { reason: 'ok', key: 'random-leave' });
  }
  await paintLeaveMode(modes);
}

/** Every close of the player comes by here, also those that have nothing to do with random listening. */
export async function paintLeaveMode(modes: Modes): Promise<void> {
  // A tap on 随机 while the page sinks has begun the next visit.
  if (ownsPlayer() && !visit.hasLeft) return;
  if (isOnRandom(modes)) await modes.setMode(visit.restoreId, true, true);
}

/** The account has changed under the page. */
export function leaveUnasked(): void {
  if (ownsPlayer()) window.LmrContentApp!.closeFullPlayer(true);
  if (!ownsPlayer()) return;
  slots().resumePlaySlot();
  releaseMiniBar();
}
