/** Asks whether a recording is to be kept, and keeps it: on the server, or on the phone until it can be uploaded. */
import { accountId } from '../../kernel/account';
import { isNativeApp, isOn } from '../../kernel/native-bridge';
import { onAccountChange } from '../../kernel/page-events';
import { pause } from '../../kernel/pause';
import { flag, probe } from '../../kernel/probe';
import { TAKE_UPLOAD_PATH } from '../../kernel/request/address';
import { messageOf } from '../../kernel/request/message-of';
import { within } from '../../kernel/request/within';
import { wholeNumber } from '../../kernel/text/whole-number';
import { sameWork, type WorkId, type WorkTrack } from '../../kernel/work';
import type { MyReadRow } from '../../sync/user-lists';
import type { PageState } from '../full/page-state';
import { type ChoiceSheet, createPageSheet } from '../sheets/page-sheet';
import { reportPhoneGaps } from './gap-report';
import { COUNT_TIMEOUT, type Recorder, type SavedTake } from './recorder';

export interface Take {
  kind: 'follow' | 'aloud';
  /** What was read, whatever plays by now. */
  track: WorkTrack;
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
  /** Brings the player to the front, with nothing over it, for a question. */
  showPage(): Promise<void>;
  /** Something was said that the reader has not been asked about yet. */
  holdsVoice(): boolean;
}

/** A take whose fate is open. */
interface Waiting extends Take {
  userId: number;
  onDecided(): void;
  /** Also one that takes longer than anybody waits: a second one would save the take twice. */
  upload?: { outcome: Promise<Outcome>; lostAt: number };
  /** What arrives from now on is deleted: the reader has said no to it, or another upload has brought it. */
  isUnwanted?: boolean;
  /** The phone has it, but had no room for the row by which it would be found again. */
  file?: { clientKey: string; wavPath?: string };
}

interface Outcome {
  /** What the reader is told. */
  text: string;
  /** The phone has it, but not yet the server. */
  isKept: boolean;
  compareFail?: string;
}

const SAVE_MS = 30_000;
/** An upload that is silent for so long, and for as long again as its take lasts, counts as lost. */
const LOST_MS = 60_000;
/** A sign-in has a word of its own to say, which would cover any other. */
const GREETING_MS = 3000;
const SAVE_TIMEOUT = 'save-timeout';
export const STILL_SAVING = '正在保存录音';

/** What went well. */
function praise(parts: number, { heard, hasGap }: Recorder): string {
  if (!heard()) return '这一遍没有听到声音，靠近一点再读一次吧。';
  if (hasGap()) return '中间有一段没录上声音，再来一遍会更好。';
  if (parts === 1) return '读得真好，声音都录上了。';
  if (heard() < parts) return `读了 ${parts} 句，听清了 ${heard()} 句，再来一遍会更好。`;
  return `读得真好，${parts} 句都录上了。`;
}

const durationOf = ({ lengths }: Take) => lengths.reduce((sum, length) => sum + length, 0);

export function reportNothingToSave(reason: string, facts: object = {}): void {
  const wall = Date.now();
  const about = { pendingRec: flag(reason !== 'no-pending'), hasPlug: 1, wall };
  probe('follow-read.stitch', { reason, ...about, ...facts, key: `save-skip:${reason}:${wall}` });
}

function reportFailure(reason: string, workId: WorkId, err?: string): void {
  probe('follow-read.rec', { phase: 'fail', reason, workId, err, key: `fail:${workId}` });
}

/** A session may have run out long before the page hears of it. */
async function isSessionOver(): Promise<boolean> {
  await window.LumoraNativeApp!.bootstrap(true);
  return !accountId();
}

export function createTakeSaver(
  state: PageState,
  recorder: Recorder,
  { onSaved, showPage, holdsVoice }: Host,
): TakeSaver {
  const { core, els, onToast } = state;
  const note = els.followSaveSheet.querySelector('.full-follow-praise')!;
  const asked = els.followSaveSheet.querySelector('.full-follow-ask')!;
  let waiting: Waiting | null = null;
  let isSaving = false;
  /** The reader has chosen to keep it, and has to sign in first. */
  let unsigned: Waiting | null = null;
  let greeting: Promise<void> = Promise.resolve();

  /** What became of somebody's voice they must not miss. */
  const tell = (text: string) => void greeting.then(() => onToast(text));

  const question = createPageSheet(state, {
    name: 'follow-save',
    element: els.followSaveSheet,
    onDismiss: drop,
  });
  const isAsking = () => !els.followSaveSheet.hidden;

  async function openQuestion(take: Waiting): Promise<void> {
    await showPage();
    if (waiting !== take) return;
    nameWork();
    question.open();
  }

  /** Another one may come under the question. */
  function nameWork(): void {
    if (!waiting) return;
    const { track } = waiting;
    const isShown = sameWork(core.getState().track, track);
    asked.textContent = `是否保存${isShown ? '这首' : `《${track.title}》`}的录音？`;
  }

  function decide(): void {
    const take = waiting;
    waiting = null;
    isSaving = false;
    question.settle();
    take?.onDecided();
  }

  function drop(): void {
    const file = waiting?.file;
    if (file) window.LumoraUserWorks?.deleteMyRead(0, file.clientKey).catch(() => {});
    recorder.discard();
    unsigned = null;
    decide();
  }

  /** Another account has come, and must not get their voice. A page can't keep it for them, but the phone can. */
  async function partFrom(take: Waiting): Promise<void> {
    const sending = take.upload?.outcome ?? (recorder.keepsTakes() ? send(take) : null);
    if (!sending) recorder.discard();
    unsigned = sending && take;
    decide();
    const isKept = await sending?.then(
      () => true,
      () => false,
    );
    tell(isKept ? '刚才的录音已留给原来的账号' : '账号换了，刚才的录音没有保存');
  }

  /** Rejects unless the server or the phone has the take. Its row is written however late that is. */
  async function upload(take: Waiting): Promise<Outcome> {
    const { track, kind, lengths, file } = take;
    const workId = track.id;
    const playedAt = Date.now();
    const clientKey = file?.clientKey ?? `fr-${playedAt}`;
    const durationMs = durationOf(take);
    const about = { cueCount: lengths.length, durationMs, cueMs: lengths.join(','), kind, clientKey };
    const app = window.LumoraNativeApp!;
    const url = `${app.apiBase()}/${TAKE_UPLOAD_PATH}`;
    const arrived = recorder.hasSound() ? '录音已保存' : '已上传，但这一遍没有录到声音';
    const n = lengths.length;
    probe('follow-read.rec', { phase: 'save', reason: 'save', workId, cueI: n, key: `save:${workId}` });
    const cues = { n, cueMs: about.cueMs.slice(0, 120), how: 'before-save-promise', wall: playedAt };
    probe('follow-read.stitch', { reason: 'save-start', ...cues, key: `stitch-start:${playedAt}` });

    const session = take.userId === accountId() ? app.readNativeSession() : recorder.session();
    const request = { url, session, workId, ...about, ...file };
    const saved: SavedTake = await (file
      ? app.followReadRec!.uploadPending(request)
      : recorder.save(request));
    const isKept = saved.ok === 0 || saved.ok === false || isOn(saved.pending);
    const id = isKept ? 0 : wholeNumber(saved.takeId ?? saved.take_id);
    if (isKept ? !saved.wavPath : !id && !isOn(saved.ok)) throw new Error('no-take');
    if (isKept) reportFailure('save-pending', workId);
    else reportPhoneGaps(saved, n);

    const place = isKept ? { pending: 1, wavPath: saved.wavPath } : { pending: 0, id, take_id: id };
    const title = track.title || track.full_title || '录音';
    enlist(take, { ...about, ...place, work_id: workId, title, played_at: playedAt });
    const text = isKept ? '没保存成功，下次打开我的录音会再试' : arrived;
    return { text, isKept, compareFail: saved.compare_fail };
  }

  /** Among the recordings of whoever spoke it, whoever is signed in by now. */
  function enlist(take: Waiting, row: MyReadRow & { clientKey: string }): void {
    const { clientKey, wavPath } = row;
    const id = wholeNumber(row.take_id);
    const library = window.LumoraUserWorks!;
    const owner = take.userId;
    if (take.isUnwanted) {
      library.deleteMyRead(id, clientKey, owner).catch(() => {});
      return;
    }
    const isListed = library.stageRead(row, owner);
    take.file = row.pending && !isListed ? { clientKey, wavPath } : undefined;
    if (take.file) throw new Error('storage-full');
    take.isUnwanted = true;
    if (take.userId !== accountId()) return;
    if (id) core.chooseTake(take.track.id, id);
    onSaved();
  }

  function send(take: Waiting): Promise<Outcome> {
    if (take.upload && Date.now() < take.upload.lostAt) return take.upload.outcome;
    const outcome: Promise<Outcome> = upload(take)
      .then(arrived => {
        if (waiting === take) finish(arrived, take);
        return arrived;
      })
      .finally(() => {
        if (take.upload?.outcome === outcome) take.upload = undefined;
      });
    take.upload = { outcome, lostAt: Date.now() + LOST_MS + durationOf(take) };
    return outcome;
  }

  function finish({ text, isKept, compareFail }: Outcome, take: Waiting): void {
    tell(text);
    if (compareFail) {
      tell('对照生成失败');
      const workId = take.track.id;
      const key = `compare-fail:${workId}`;
      probe('follow-read.stitch', { reason: String(compareFail), kind: 'compare', workId, key });
    }
    decide();
    if (isKept) void offerSignIn(take);
  }

  /** After a failure, if that was why. Whoever has signed out themselves is asked when they press again. */
  async function offerSignIn(take: Waiting): Promise<void> {
    if (accountId() && (await isSessionOver()) && !isSaving) needSignIn(take);
  }

  function needSignIn(take: Waiting): void {
    unsigned = take;
    onToast('请先登录');
    state.onNeedLogin();
  }

  async function save(take: Waiting): Promise<void> {
    question.settle();
    isSaving = true;
    onToast(STILL_SAVING);
    try {
      await within(SAVE_MS, send(take), SAVE_TIMEOUT);
    } catch (error) {
      if (waiting !== take) return;
      isSaving = false;
      const err = messageOf(error);
      reportFailure(err === SAVE_TIMEOUT ? err : 'save', take.track.id, err);
      if (err === SAVE_TIMEOUT) {
        const wall = Date.now();
        probe('follow-read.stitch', {
          reason: err,
          workId: take.track.id,
          wall,
          key: `stitch-timeout:${wall}`,
        });
      }
      tell('没保存成功');
      // What was read is still there, and can be saved again.
      await openQuestion(take);
      if (waiting === take) void offerSignIn(take);
    }
  }

  async function sendKept(): Promise<void> {
    if (await window.LumoraUserWorks!.flushPendingReads()) tell('录音已保存');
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
      reportNothingToSave(reason, { err, via: 'hasParts' });
      onToast('没问到录音，已退出');
      return 0;
    }
  }

  // A reader who has signed out may sign in again.
  onAccountChange(() => {
    if (!accountId()) return;
    greeting = pause(GREETING_MS);
    if (waiting && accountId() !== waiting.userId) void partFrom(waiting);
    if (accountId() !== unsigned?.userId) return;
    if (waiting && waiting === unsigned) void save(waiting);
    else void sendKept();
    unsigned = null;
  });
  core.on('trackchange', nameWork);
  core.on('engine-track', nameWork);
  // In a browser the page holds the only copy.
  window.addEventListener('beforeunload', event => {
    if (!(waiting || holdsVoice()) || isNativeApp()) return;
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
      const take = { ...given, userId: recorder.speaker(), onDecided: then };
      waiting = take;
      const parts = await countParts();
      if (waiting !== take) return reportNothingToSave('stale-gen', { via: 'hasParts' });
      if (!parts) return drop();
      if (accountId() && accountId() !== take.userId) return partFrom(take);
      probe('follow-read.close-save', { reason: 'ok', n: parts, key: 'close-save' });
      note.textContent = praise(parts, recorder);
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
        } else if (take.userId && !accountId()) needSignIn(take);
        else void save(take);
      },
    },
  };
}
