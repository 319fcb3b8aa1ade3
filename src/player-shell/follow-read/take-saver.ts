/** Asks whether a recording is to be kept, and keeps it: on the server, or on the phone until it can be uploaded. */
import { messageOf } from '../../kernel/message-of';
import { isNativeApp, isOn } from '../../kernel/native-bridge';
import { onAccountChange } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import { userIdOf } from '../../kernel/user';
import { wholeNumber } from '../../kernel/whole-number';
import { within } from '../../kernel/within';
import type { WorkId, WorkTrack } from '../../kernel/work';
import type { PageState } from '../full/page-state';
import { type ChoiceSheet, createPageSheet, openOverNative } from '../sheets/page-sheet';
import { reportPhoneGaps } from './gap-report';
import { COUNT_TIMEOUT, type Recorder } from './recorder';

export interface Take {
  kind: 'follow' | 'aloud';
  /** Of its parts, in ms. */
  lengths: number[];
}

export interface TakeSaver {
  /** `then` runs once it is decided, also when there is nothing to decide. */
  ask(take: Take, then: () => void): Promise<void>;
  /** Something else is to follow the decision that is open, and its question comes to the front. */
  redirect(then: () => void): void;
  /** A take is on its way to the server, which goes on without the page. */
  isSaving(): boolean;
  /** The reader is asked about a take, or it is being saved: nothing new may be recorded. */
  isBusy(): boolean;
  /** Drops what has been recorded, but no take that the reader is asked about or has chosen to keep. */
  discard(): void;
  /** Closed without an answer it keeps nothing. */
  readonly question: ChoiceSheet;
}

interface Host {
  onSaved(): void;
  /** Opens the player again, for a question. */
  showPage(): Promise<void>;
}

/** A take whose fate is open. */
interface Waiting extends Take {
  track: WorkTrack;
  userId: number;
  onDecided(): void;
  /** Also one that takes longer than anybody waits: a second one would save the take twice. */
  upload?: Promise<Outcome>;
  /** The reader has said no to it while it was still going up. */
  isUnwanted?: boolean;
}

interface Outcome {
  /** What the reader is told. */
  text: string;
  compareFail?: string;
}

const SAVE_MS = 30_000;
const SAVE_TIMEOUT = 'save-timeout';
export const STILL_SAVING = '正在保存录音';

/** What went well. */
function praise(parts: number, heard: number): string {
  if (!heard) return '这一遍没有听到声音，靠近一点再读一次吧。';
  if (parts === 1) return '读得真好，声音都录上了。';
  if (heard < parts) return `读了 ${parts} 句，听清了 ${heard} 句，再来一遍会更好。`;
  return `读得真好，${parts} 句都录上了。`;
}

const currentUserId = () => userIdOf(window.LumoraNativeApp!.currentUser().id);

function reportFailure(reason: string, workId: WorkId, err?: string): void {
  probe('follow-read.rec', { phase: 'fail', reason, workId, err, key: `fail:${workId}` });
}

export function createTakeSaver(
  state: PageState,
  recorder: Recorder,
  { onSaved, showPage }: Host,
): TakeSaver {
  const { core, els, onToast } = state;
  const note = els.followSaveSheet.querySelector('.full-follow-praise')!;
  let waiting: Waiting | null = null;
  let isSaving = false;

  const question = createPageSheet(state, {
    name: 'follow-save',
    element: els.followSaveSheet,
    onDismiss: drop,
  });
  const isAsking = () => !els.followSaveSheet.hidden;

  function closeQuestion(): void {
    if (!isAsking()) return;
    question.settle();
    window.LumoraNativeApp!.scheduleReleaseNativePlayerSheet?.();
  }

  async function openQuestion(take: Waiting): Promise<void> {
    if (!state.isOpen) await showPage();
    if (waiting === take) openOverNative('follow-rec', question.open);
  }

  function decide(): void {
    const take = waiting;
    waiting = null;
    isSaving = false;
    closeQuestion();
    take?.onDecided();
  }

  function drop(): void {
    recorder.discard();
    decide();
  }

  /** Rejects unless the server or the phone has the take. Its row is written however late that is. */
  async function upload(take: Waiting): Promise<Outcome> {
    const { track, kind, lengths } = take;
    const playedAt = Date.now();
    const clientKey = `fr-${playedAt}`;
    const durationMs = lengths.reduce((sum, length) => sum + length, 0);
    const about = { cueCount: lengths.length, durationMs, cueMs: lengths.join(','), kind, clientKey };
    const app = window.LumoraNativeApp!;
    const url = `${app.apiBase()}/api/follow-read/upload.php`;
    const arrived = recorder.hasSound() ? '录音已保存' : '已上传，但这一遍没有录到声音';
    probe('follow-read.rec', { phase: 'save', reason: 'save', workId: track.id, key: `save:${track.id}` });
    const cues = { n: lengths.length, cueMs: about.cueMs.slice(0, 120) };
    probe('follow-read.stitch', { reason: 'save-start', ...cues, key: `stitch-start:${playedAt}` });

    const saved = await recorder.save({ url, session: app.readNativeSession(), workId: track.id, ...about });
    const isKept = saved.ok === 0 || saved.ok === false || isOn(saved.pending);
    const id = isKept ? 0 : wholeNumber(saved.takeId ?? saved.take_id);
    if (isKept ? !saved.wavPath : !id && !isOn(saved.ok)) throw new Error('no-take');
    if (isKept) reportFailure('save-pending', track.id);
    else reportPhoneGaps(saved, lengths.length);

    // The lists are those of whoever is signed in by now.
    if (take.userId === currentUserId()) {
      const library = window.LumoraUserWorks;
      const place = isKept ? { wavPath: saved.wavPath } : { id, take_id: id };
      const title = track.title || track.full_title || '录音';
      const row = { ...about, ...place, work_id: track.id, title, played_at: playedAt };
      library?.stageRead({ ...row, pending: Number(isKept) });
      if (take.isUnwanted) await library?.deleteMyRead(id, clientKey).catch(() => {});
      else if (id) {
        core._myReadTakeId = id;
        core._myReadTakeByWork[track.id] = id;
      }
      onSaved();
    }
    return { text: isKept ? '没保存成功，下次打开我的录音会再试' : arrived, compareFail: saved.compare_fail };
  }

  async function send(take: Waiting): Promise<Outcome> {
    try {
      const outcome = await upload(take);
      if (waiting === take) finish(outcome, take.track.id);
      return outcome;
    } finally {
      take.upload = undefined;
    }
  }

  function finish({ text, compareFail }: Outcome, workId: WorkId): void {
    onToast(text);
    if (compareFail) {
      onToast('对照生成失败');
      const key = `compare-fail:${workId}`;
      probe('follow-read.stitch', { reason: String(compareFail), kind: 'compare', workId, key });
    }
    decide();
  }

  async function save(take: Waiting): Promise<void> {
    isSaving = true;
    onToast(STILL_SAVING);
    try {
      take.upload ??= send(take);
      await within(SAVE_MS, take.upload, SAVE_TIMEOUT);
    } catch (error) {
      if (waiting !== take) return;
      isSaving = false;
      const err = messageOf(error);
      reportFailure(err === SAVE_TIMEOUT ? err : 'save', take.track.id, err);
      onToast('没保存成功');
      // What was read is still there, and can be saved again.
      await openQuestion(take);
    }
  }

  function redirect(then: () => void): void {
    const take = waiting!;
    take.onDecided = then;
    if (isAsking()) void openQuestion(take);
  }

  async function countParts(): Promise<number> {
    try {
      return await recorder.count();
    } catch (error) {
      const err = messageOf(error).slice(0, 80);
      const reason = err === COUNT_TIMEOUT ? err : 'hasParts-throw';
      probe('follow-read.stitch', { reason, err, via: 'hasParts', key: `save-skip:${reason}:${Date.now()}` });
      onToast('没问到录音，已退出');
      return 0;
    }
  }

  // A reader who has signed out may sign in again. Another account must not get their voice.
  onAccountChange(() => {
    if (waiting && currentUserId() && currentUserId() !== waiting.userId) drop();
  });
  // In a browser the page holds the only copy.
  window.addEventListener('beforeunload', event => {
    if (!waiting || isNativeApp()) return;
    event.preventDefault();
    event.returnValue = STILL_SAVING;
  });

  return {
    isSaving: () => isSaving,
    isBusy: () => waiting !== null,
    discard() {
      if (!waiting) recorder.discard();
    },
    async ask(given, then) {
      if (waiting) return redirect(then);
      const take = { ...given, track: core.getState().track!, userId: currentUserId(), onDecided: then };
      waiting = take;
      const parts = await countParts();
      if (waiting !== take) return;
      if (!parts) return drop();
      note.textContent = praise(parts, recorder.heard());
      await openQuestion(take);
    },
    redirect,
    question: {
      ...question,
      pick(act) {
        const take = waiting;
        if (!take) return;
        if (act !== 'save') {
          take.isUnwanted = true;
          drop();
        } else if (take.userId && !currentUserId()) {
          onToast('请先登录');
          state.onNeedLogin();
        } else {
          closeQuestion();
          void save(take);
        }
      },
    },
  };
}
