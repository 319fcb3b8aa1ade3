/** Asks whether a recording is to be kept, and keeps it: on the server, or on the phone until it can be uploaded. */
import { createLatest } from '../../kernel/latest';
import { messageOf } from '../../kernel/message-of';
import { isOn } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/whole-number';
import { within } from '../../kernel/within';
import type { WorkId, WorkTrack } from '../../kernel/work';
import type { PageState } from '../full/page-state';
import { type ChoiceSheet, createPageSheet, openOverNative } from '../sheets/page-sheet';
import type { Recorder } from './recorder';

export interface Take {
  kind: 'follow' | 'aloud';
  /** Of its parts, in ms. */
  lengths: number[];
}

export interface TakeSaver {
  /** `then` runs once it is decided, also when there is nothing to decide. */
  ask(take: Take, then: () => void): Promise<void>;
  /** A take is on its way to the server, which goes on without the page. */
  isSaving(): boolean;
  /** Drops what has been recorded, but no take that the reader is asked about or has chosen to keep. */
  discard(): void;
  /** Closed without an answer it keeps nothing. */
  readonly question: ChoiceSheet;
}

const SAVE_MS = 30_000;
export const STILL_SAVING = '正在保存录音';

/** What went well. */
function praise(parts: number, heard: number): string {
  if (!heard) return '这一遍没有听到声音，靠近一点再读一次吧。';
  if (parts === 1) return '读得真好，声音都录上了。';
  if (heard < parts) return `读了 ${parts} 句，听清了 ${heard} 句，再来一遍会更好。`;
  return `读得真好，${parts} 句都录上了。`;
}

export function createTakeSaver(state: PageState, recorder: Recorder, onSaved: () => void): TakeSaver {
  const { core, els, onToast } = state;
  const note = els.followSaveSheet.querySelector('.full-follow-praise')!;
  const newest = createLatest();
  let asked: (Take & { track: WorkTrack; then(): void }) | null = null;
  let isSaving = false;

  const question = createPageSheet(state, {
    name: 'follow-save',
    element: els.followSaveSheet,
    onDismiss: drop,
  });

  function reportFailure(reason: string, workId: WorkId, err?: string): void {
    probe('follow-read.rec', { phase: 'fail', reason, workId, err, key: `fail:${workId}` });
  }

  function drop(): void {
    recorder.discard();
    asked?.then();
  }

  async function save(): Promise<void> {
    const { track, kind, lengths } = asked!;
    const playedAt = Date.now();
    const clientKey = `fr-${playedAt}`;
    const durationMs = lengths.reduce((sum, length) => sum + length, 0);
    const about = { cueCount: lengths.length, durationMs, cueMs: lengths.join(','), kind, clientKey };
    const app = window.LumoraNativeApp!;
    const url = `${app.apiBase()}/api/follow-read/upload.php`;
    isSaving = true;
    onToast(STILL_SAVING);
    try {
      const take = { url, session: app.readNativeSession(), workId: track.id, ...about };
      const saved = await within(SAVE_MS, recorder.save(take));
      const isKept = saved.ok === 0 || saved.ok === false || isOn(saved.pending);
      const id = isKept ? 0 : wholeNumber(saved.takeId ?? saved.take_id);
      const waiting = isKept ? { wavPath: saved.wavPath ?? '' } : { id, take_id: id };
      const title = track.title || track.full_title || '录音';
      const row = { ...about, ...waiting, work_id: track.id, title, played_at: playedAt };
      window.LumoraUserWorks?.stageRead({ ...row, pending: Number(isKept) });
      if (id) {
        core._myReadTakeId = id;
        core._myReadTakeByWork[track.id] = id;
      }
      onToast(isKept ? '没保存成功，下次打开我的录音会再试' : '录音已保存');
      if (isKept) reportFailure('save-pending', track.id);
      if (saved.compare_fail) {
        onToast('对照生成失败');
        const reason = String(saved.compare_fail);
        const key = `compare-fail:${track.id}`;
        probe('follow-read.stitch', { reason, kind: 'compare', workId: track.id, key });
      }
      isSaving = false;
      onSaved();
      asked!.then();
    } catch (error) {
      isSaving = false;
      reportFailure('save', track.id, messageOf(error));
      onToast('没保存成功');
      // What was read is still there, and can be saved again.
      if (state.isOpen) question.open();
      else drop();
    }
  }

  return {
    isSaving: () => isSaving,
    discard() {
      if (!isSaving && els.followSaveSheet.hidden) recorder.discard();
    },
    async ask(take, then) {
      if (isSaving) {
        asked = { ...asked!, then };
        return;
      }
      const current = newest.begin();
      const { track } = core.getState();
      const parts = await recorder.count().catch(() => {
        onToast('没问到录音，已退出');
        return 0;
      });
      if (!current()) return;
      asked = { ...take, track: track!, then };
      note.textContent = praise(parts, recorder.heard());
      if (parts) openOverNative('follow-rec', question.open);
      else drop();
    },
    question: {
      ...question,
      pick(act) {
        question.settle();
        window.LumoraNativeApp!.scheduleReleaseNativePlayerSheet?.();
        if (act === 'save') void save();
        else drop();
      },
    },
  };
}
