/** Asks whether a recording is to be kept, and keeps it: on the server, or on the phone until it can be uploaded. */
import { accountId } from '../../kernel/account';
import { isNativeApp } from '../../kernel/native-bridge';
import { onAccountChange } from '../../kernel/page-events';
import { pause } from '../../kernel/pause';
import { flag, probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { sameWork, type WorkId, type WorkTrack } from '../../kernel/work';
import type { SpokenRow } from '../../sync/own-recordings';
import type { PageState } from '../full/page-state';
import { type ChoiceSheet, createPageSheet } from '../sheets/page-sheet';
import { reportPhoneGaps } from './gap-report';
import { COUNT_TIMEOUT, type Recorder } from './recorder';

export interface Take {
  kind: 'follow' | 'aloud';
  /** What was read, whatever plays by now. */
  track: WorkTrack;
  /** Of its parts, in ms. */
  lengths: number[];
}

export interface TakeSaver {
  /** `then` runs once it is decided, also when there is nothing to decide. */
  ask(take: Take, then: () => void): void;
  /** Something else is to follow the decision that is open, and its question comes to the front. */
  redirect(then: () => void): void;
  /** A take is on its way to the server, which goes on without the page. */
  isSaving(): boolean;
  /** The reader is asked about a take, or it is being saved: nothing new may be recorded. */
  isBusy(): boolean;
  /** Drops what has been recorded, but no take that the reader is asked about or has chosen to keep. */
  discard(): void;
  readonly question: ChoiceSheet;
}

interface Host {
  /** Brings the player to the front, with nothing over it, for a question. */
  showPage(): Promise<void>;
  /** Something was said that the reader has not been asked about yet. */
  holdsVoice(): boolean;
}

type Stage =
  /** The recorder is asked what it holds. */
  | 'counted'
  /** The question is open. */
  | 'asked'
  /** To be kept as soon as its reader has signed in. The question is still open. */
  | 'unsigned'
  | 'sent'
  /** The server has it, or the phone, whose list of recordings takes care of it from now on. */
  | 'kept'
  /** Another account has come: it goes to the recordings of its reader, where the phone can keep it for them. */
  | 'left'
  | 'dropped';

type Turn =
  | 'sound'
  | 'silence'
  /** 保存, by a member or by somebody who has to sign in first. */
  | 'save'
  | 'saveUnsigned'
  /** 丢弃 or ×. */
  | 'drop'
  /** Its reader has signed in, or somebody else. */
  | 'owner'
  | 'stranger'
  | 'done'
  /** The phone's recorder keeps its reader waiting. It goes on by itself. */
  | 'late'
  | 'failed';

/**
 * The roads of a take. What isn't named leaves it where it is: Back, a closing player, another work, a sign-out. An
 * app that ends takes along what is not yet `sent`; the rest stands among the recordings, which the next start sends.
 */
const ROADS: Record<Stage, Partial<Record<Turn, Stage>>> = {
  counted: { sound: 'asked', silence: 'dropped', stranger: 'left' },
  asked: { save: 'sent', saveUnsigned: 'unsigned', drop: 'dropped', stranger: 'left' },
  unsigned: { save: 'sent', saveUnsigned: 'unsigned', owner: 'sent', drop: 'dropped', stranger: 'left' },
  sent: { done: 'kept', late: 'kept', failed: 'asked', stranger: 'kept' },
  kept: {},
  left: {},
  dropped: {},
};

interface Waiting extends Take {
  stage: Stage;
  userId: number;
  onDecided(): void;
  /** How it stands among the recordings, once it was sent. */
  row?: SpokenRow;
}

const PATIENCE_MS = 30_000;
/** A sign-in has a word of its own to say, which would cover any other. */
const GREETING_MS = 3000;
const FAILED = '没保存成功';
const GONE = '账号换了，刚才的录音没有保存';
const LATER = '没保存成功，下次打开我的录音会再试';
export const STILL_SAVING = '正在保存录音';

/** Whoever has only signed out may come back. */
const isStranger = ({ userId }: Waiting) => accountId() !== 0 && accountId() !== userId;

/** What went well. */
function praise(parts: number, { heard, hasGap }: Recorder): string {
  if (!heard()) return '这一遍没有听到声音，靠近一点再读一次吧。';
  if (hasGap()) return '中间有一段没录上声音，再来一遍会更好。';
  if (parts === 1) return '读得真好，声音都录上了。';
  if (heard() < parts) return `读了 ${parts} 句，听清了 ${heard()} 句，再来一遍会更好。`;
  return `读得真好，${parts} 句都录上了。`;
}

export function reportNothingToSave(reason: string, facts: object = {}): void {
  const wall = Date.now();
  const about = { pendingRec: flag(reason !== 'no-pending'), hasPlug: 1, wall };
  probe('follow-read.stitch', { reason, ...about, ...facts, key: `save-skip:${reason}:${wall}` });
}

function reportFailure(reason: string, workId: WorkId, err?: string): void {
  probe('follow-read.rec', { phase: 'fail', reason, workId, err, key: `fail:${workId}` });
}

function reportSlow(workId: WorkId): void {
  const reason = 'save-timeout';
  reportFailure(reason, workId, reason);
  const wall = Date.now();
  probe('follow-read.stitch', { reason, workId, wall, key: `stitch-timeout:${wall}` });
}

/** A session may have run out long before the page hears of it. */
async function isSessionOver(): Promise<boolean> {
  await window.LumoraNativeApp!.bootstrap(true);
  return !accountId();
}

export function createTakeSaver(
  state: PageState,
  recorder: Recorder,
  { showPage, holdsVoice }: Host,
): TakeSaver {
  const { core, els, onToast } = state;
  const note = els.followSaveSheet.querySelector('.full-follow-praise')!;
  const asked = els.followSaveSheet.querySelector('.full-follow-ask')!;
  const library = () => window.LumoraUserWorks!;
  /** The take whose fate is open. */
  let waiting: Waiting | null = null;
  let greeting: Promise<void> = Promise.resolve();

  /** What became of somebody's voice they must not miss. */
  const tell = (text: string) => void greeting.then(() => onToast(text));

  const question = createPageSheet(state, {
    name: 'follow-save',
    element: els.followSaveSheet,
    // Back is for those who want to leave, not to lose what they have said.
    kind: 'demand',
    onShow: on => on || queueMicrotask(raise),
    onDismiss: () => waiting && go(waiting, 'drop'),
  });
  const isOpen = () => waiting?.stage === 'asked' || waiting?.stage === 'unsigned';

  const enter: Record<Stage, (take: Waiting) => void> = {
    counted: take => void count(take),
    asked: take => void openQuestion(take),
    unsigned: needSignIn,
    sent(take) {
      question.settle();
      onToast(STILL_SAVING);
      void send(take);
    },
    kept: decide,
    left(take) {
      decide(take);
      if (recorder.keepsTakes()) return void send(take);
      recorder.discard();
      tell(GONE);
    },
    dropped(take) {
      recorder.discard();
      const { row, userId } = take;
      decide(take);
      const deleting = row && library().deleteMyRead(0, row.clientKey, userId);
      deleting?.catch(() => {});
    },
  };

  /** False when the take doesn't go that way. */
  function go(take: Waiting, turn: Turn): boolean {
    const next = ROADS[take.stage][turn];
    if (!next) return false;
    take.stage = next;
    enter[next](take);
    return true;
  }

  function decide(take: Waiting): void {
    waiting = null;
    question.settle();
    take.onDecided();
  }

  async function openQuestion(take: Waiting): Promise<void> {
    await showPage();
    if (waiting !== take || !isOpen()) return;
    nameWork();
    question.open();
  }

  /** Whatever has taken its place, the question is still open. */
  function raise(): void {
    if (waiting && isOpen() && els.followSaveSheet.hidden) void openQuestion(waiting);
  }

  /** Another one may come under the question. */
  function nameWork(): void {
    if (!waiting) return;
    const { track } = waiting;
    const isShown = sameWork(core.getState().track, track);
    asked.textContent = `是否保存${isShown ? '这首' : `《${track.title}》`}的录音？`;
  }

  async function count(take: Waiting): Promise<void> {
    const parts = await countParts();
    if (!parts) return void go(take, 'silence');
    // It ends with what was read last.
    take.lengths = take.lengths.slice(0, recorder.lastPart() + 1);
    if (isStranger(take)) return void go(take, 'stranger');
    probe('follow-read.close-save', { reason: 'ok', n: parts, key: 'close-save' });
    note.textContent = praise(parts, recorder);
    go(take, 'sound');
  }

  async function countParts(): Promise<number> {
    try {
      return await recorder.count();
    } catch (error) {
      const err = messageOf(error).slice(0, 80);
      const reason = err === COUNT_TIMEOUT ? err : 'hasParts-throw';
      reportNothingToSave(reason, { err, via: 'hasParts' });
      // A busy phone must not cost what somebody has said.
      if (recorder.hasSound()) return recorder.lastPart() + 1;
      onToast('没问到录音，已退出');
      return 0;
    }
  }

  function rowOf({ track, kind, lengths, userId }: Waiting): SpokenRow {
    const playedAt = Date.now();
    const cueMs = lengths.join(',');
    const n = lengths.length;
    const cues = { n, cueMs: cueMs.slice(0, 120), how: 'before-save-promise', wall: playedAt };
    probe('follow-read.stitch', { reason: 'save-start', ...cues, key: `stitch-start:${playedAt}` });
    return {
      clientKey: `fr-${playedAt}`,
      pending: 1,
      work_id: track.id,
      title: track.title || track.full_title || '录音',
      played_at: playedAt,
      cueCount: n,
      durationMs: lengths.reduce((sum, length) => sum + length, 0),
      cueMs,
      kind,
      newestId: library().newestKnown(userId),
    };
  }

  async function send(take: Waiting): Promise<void> {
    const { track, lengths, userId: owner } = take;
    const workId = track.id;
    const isAgain = take.row !== undefined;
    take.row ??= rowOf(take);
    const key = `save:${workId}`;
    probe('follow-read.rec', { phase: 'save', reason: 'save', workId, cueI: lengths.length, key });
    const arrived = recorder.hasSound() ? '录音已保存' : '已上传，但这一遍没有录到声音';
    const session = owner === accountId() ? window.LumoraNativeApp!.readNativeSession() : recorder.session();
    if (recorder.keepsTakes()) {
      // First of all, so that the take is found whatever ends the app.
      library().stageRead(take.row, owner);
      void pause(PATIENCE_MS).then(() => go(take, 'late') && reportSlow(workId));
    }
    try {
      const saved = await library().sendRead(take.row, {
        owner,
        session,
        isAgain,
        send: request => recorder.save(request, isAgain),
      });
      const hasArrived = saved.ok === 1;
      if (hasArrived) reportPhoneGaps(saved, lengths.length);
      else reportFailure('save-pending', workId);
      if (isStranger(take)) return tell('刚才的录音已留给原来的账号');
      tell(hasArrived ? arrived : LATER);
      if (saved.takeId && owner === accountId()) core.chooseTake(workId, Number(saved.takeId));
      if (saved.compare_fail) reportComparison(workId, String(saved.compare_fail));
      go(take, 'done');
      if (!hasArrived) void offerSignIn(take);
    } catch (error) {
      reportFailure('save', workId, messageOf(error));
      if (isStranger(take)) return tell(GONE);
      // What was read is still there, and can be saved again.
      tell(go(take, 'failed') ? FAILED : await fateOf(take, arrived));
      void offerSignIn(take);
    }
  }

  /** Its reader has gone on, and only another try shows whether the phone has written it before it failed. */
  async function fateOf({ row: sent, userId }: Waiting, arrived: string): Promise<string> {
    await library().flushPendingReads();
    const row = library().stagedRead(sent!.clientKey, userId);
    if (!row) return FAILED;
    return row.pending ? LATER : arrived;
  }

  function reportComparison(workId: WorkId, reason: string): void {
    tell('对照生成失败');
    probe('follow-read.stitch', { reason, kind: 'compare', workId, key: `compare-fail:${workId}` });
  }

  /** After a failure, if that was why. Whoever has signed out themselves is asked when they press again. */
  async function offerSignIn(take: Waiting): Promise<void> {
    if (!accountId() || !(await isSessionOver())) return;
    if (take.stage === 'kept') needSignIn();
    else go(take, 'saveUnsigned');
  }

  function needSignIn(): void {
    onToast('请先登录');
    state.onNeedLogin();
  }

  async function sendKept(): Promise<void> {
    if (await library().flushPendingReads()) tell('录音已保存');
  }

  function redirect(then: () => void): void {
    waiting!.onDecided = then;
    if (isOpen()) void openQuestion(waiting!);
  }

  onAccountChange(() => {
    if (!accountId()) return;
    greeting = pause(GREETING_MS);
    if (!waiting) void sendKept();
    else if (waiting.stage !== 'counted') go(waiting, isStranger(waiting) ? 'stranger' : 'owner');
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
    isSaving: () => waiting?.stage === 'sent',
    isBusy: () => waiting !== null,
    discard() {
      if (!waiting) recorder.discard();
    },
    ask(given, then) {
      if (waiting) return redirect(then);
      waiting = { ...given, stage: 'counted', userId: recorder.speaker(), onDecided: then };
      enter.counted(waiting);
    },
    redirect,
    question: {
      ...question,
      pick(act) {
        if (!waiting) return;
        if (act !== 'save') go(waiting, 'drop');
        else go(waiting, waiting.userId && !accountId() ? 'saveUnsigned' : 'save');
      },
    },
  };
}
