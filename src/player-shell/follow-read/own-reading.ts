/** The key that plays the user's latest recording of a work in place of the reader's. */
import { messageOf } from '../../kernel/message-of';
import { isOn, type NativeFlag } from '../../kernel/native-bridge';
import type { WorkId } from '../../kernel/work';
import { onceSounding } from '../core/once-sounding';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';

export interface OwnReading {
  /** The key shows where there is a recording. */
  paint(): void;
  /** Another work plays, or its recording is new. */
  look(): Promise<void>;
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

export function createOwnReading(state: PageState): OwnReading {
  const { core, els, onToast } = state;
  const button = els.btnMyRead;
  const icon = button.querySelector('.lmr-i')!;
  const counter = button.querySelector<HTMLElement>('.full-my-read-count')!;
  let asked: WorkId = 0;
  let hasTake = false;
  let counted = 0;

  async function latest(): Promise<WorkId> {
    const path = `api/follow-read/has.php?work_id=${encodeURIComponent(heldId(core))}`;
    const answer = await window.LumoraNativeApp!.fetchJson<LatestTake>(path);
    return isOn(answer?.has) ? (answer?.latest_id ?? 0) : 0;
  }

  function paint(): void {
    const isSource = core.getPlaybackSource() === 'myRead';
    const isHeard = isSource && core.getState().playing;
    button.hidden = !hasTake && counter.hidden;
    button.classList.toggle('is-on', isSource);
    button.setAttribute('aria-pressed', String(isSource));
    icon.classList.toggle('lmr-i-pause', isHeard);
    icon.classList.toggle('lmr-i-mic', !isHeard);
    const chrome = { myRead: hasTake, myReadPlaying: isHeard, myReadLock: false };
    window.LumoraNativeApp?.setNativeActionChrome?.(chrome);
  }

  return {
    paint,
    async look() {
      const id = heldId(core);
      asked = id;
      hasTake = false;
      paint();
      if (!id || !window.LumoraNativeApp!.currentUser().logged_in) return;
      await onceSounding();
      if (asked !== id) return;
      const take = await latest().catch(() => 0);
      if (asked !== id) return;
      hasTake = Boolean(take);
      paint();
    },
    async toggle(leaveReading) {
      if (!counter.hidden) return;
      try {
        const takeId = await latest();
        if (!takeId) return onToast(NO_RECORDING);
        if (core.getPlaybackSource() === 'myRead' && String(core._myReadTakeId) === String(takeId)) {
          core.toggle();
        } else {
          leaveReading();
          if ((await core.setPlaybackSource('myRead', { takeId })) === false) onToast(NO_RECORDING);
        }
      } catch (error) {
        onToast(messageOf(error) || NO_RECORDING);
      }
      paint();
    },
    count(seconds) {
      if (seconds === counted) return;
      counted = seconds;
      counter.hidden = seconds <= 0;
      counter.textContent = String(seconds);
      icon.toggleAttribute('hidden', seconds > 0);
      button.setAttribute('aria-label', seconds > 0 ? `跟读倒计时 ${seconds}` : '我的跟读');
      button.hidden = !hasTake && counter.hidden;
      window.LumoraNativeApp?.setNativeActionChrome?.({ followCount: seconds });
    },
  };
}
