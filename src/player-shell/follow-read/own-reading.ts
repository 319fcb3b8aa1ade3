/** The key that plays the user's latest recording of a work in place of the reader's. */
import { askToSignIn, isMember, watchAccount } from '../../kernel/account';
import { isOn, type NativeFlag } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { sentenceOf } from '../../kernel/request/message-of';
import { NO_NETWORK } from '../../kernel/request/request';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkId } from '../../kernel/work';
import { onceSounding } from '../core/once-sounding';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';

export interface OwnReading {
  /** The key shows where there is a recording. */
  paint(): void;
  /** Another work is to play, or without one: the recording is new. */
  look(workId?: WorkId): Promise<void>;
  /** Plays the recording, or pauses it. */
  toggle(leaveReading: () => void): Promise<void>;
  /** The key counts the reader's last seconds down; 0 ends that. */
  count(seconds: number): void;
}

interface LatestTake {
  has?: NativeFlag;
  latest_id?: WorkId;
}

const NO_RECORDING = '还没有录音';

/** The user's newest recording of a work, as the server knows it; 0 without one. */
async function latestTake(workId: WorkId): Promise<number> {
  const path = `api/follow-read/has.php?work_id=${encodeURIComponent(workId)}`;
  const answer = await window.LumoraNativeApp!.fetchJson<LatestTake>(path);
  return isOn(answer?.has) ? wholeNumber(answer?.latest_id) : 0;
}

export function createOwnReading(state: PageState, isReading: () => boolean): OwnReading {
  const { core, els, onToast } = state;
  const button = els.btnMyRead;
  const icon = button.querySelector('.lmr-i')!;
  const counter = button.querySelector<HTMLElement>('.full-my-read-count')!;
  const looking = createLatest();
  const pressing = createLatest();
  /** The phone's engine may still hold the work before. */
  let work: WorkId = 0;
  let hasTake = false;
  let counted = 0;
  let told = 'work';

  const isSource = () => core.getPlaybackSource() === 'myRead';
  const isPlaying = () => isSource() && core.getState().playing;

  function paint(): void {
    const isHeard = isPlaying();
    button.hidden = !hasTake && counter.hidden;
    button.classList.toggle('is-on', isSource());
    button.setAttribute('aria-pressed', String(isSource()));
    icon.classList.toggle('lmr-i-pause', isHeard);
    icon.classList.toggle('lmr-i-mic', !isHeard);
    const chrome = { myRead: hasTake && !counted, myReadPlaying: isHeard, myReadLock: false };
    window.LumoraNativeApp?.setNativeActionChrome({ ...chrome, followCount: counted });
    const key = isHeard ? 'my' : 'work';
    if (key !== told)
      probe('follow-read.lock', { reason: 'ok', lock: 0, src: core.getPlaybackSource(), key });
    told = key;
  }

  function report(): void {
    void window.LmrRepairDanRound?.noteFab(button, {
      reason: counted ? 'count' : hasTake ? 'ok' : 'none',
      has: flag(hasTake),
      follow: flag(isReading()),
      hid: flag(button.hidden),
      pressed: flag(isSource()),
      workId: work,
      key: `${work}:fab`,
    });
  }

  return {
    paint,
    async look(id = work || heldId(core)) {
      const current = looking.begin();
      work = id;
      hasTake = false;
      paint();
      if (!id || !isMember()) return;
      await onceSounding();
      if (!current()) return;
      const take = await latestTake(id).catch(() => 0);
      if (!current()) return;
      hasTake = Boolean(take);
      paint();
      report();
    },
    async toggle(leaveReading) {
      if (!counter.hidden) return;
      const current = pressing.begin();
      // Silence needs no server.
      if (isPlaying()) return core.toggle();
      work ||= heldId(core);
      const id = work;
      const sameAccount = watchAccount();
      const isWanted = () => current() && id === work && sameAccount();
      try {
        const takeId = await latestTake(id);
        if (!isWanted()) return;
        if (!takeId) {
          // Whose session has ended has none there.
          await askToSignIn(current);
          if (isWanted()) onToast(NO_RECORDING);
          return;
        }
        if (isSource() && String(core._heldTakeId) === String(takeId)) {
          if (!isPlaying()) core.toggle();
        } else {
          leaveReading();
          // The player tells itself what kept it silent.
          await core.setPlaybackSource('myRead', { takeId });
        }
      } catch (error) {
        if (!isWanted()) return;
        // What the player holds goes on without the server.
        if (!isSource()) onToast(sentenceOf(error, NO_NETWORK));
        else if (!isPlaying()) core.toggle();
      }
      paint();
    },
    count(seconds) {
      if (seconds === counted) return;
      const isFirst = !counted;
      counted = seconds;
      counter.hidden = seconds <= 0;
      counter.textContent = String(seconds);
      icon.toggleAttribute('hidden', seconds > 0);
      button.setAttribute('aria-label', seconds > 0 ? `跟读倒计时 ${seconds}` : '我的跟读');
      paint();
      if (isFirst) report();
    },
  };
}
