/** What people say about a work, and the field in which the user joins in. */
import { isMember, watchAccount } from '../../kernel/account';
import { keepDraft } from '../../kernel/drafts';
import { neededElement } from '../../kernel/element';
import { html, type Markup, paint, toElement } from '../../kernel/html';
import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { sentenceOf } from '../../kernel/request/message-of';
import { retryLine } from '../../kernel/retry-line';
import { numberOf, rowsOf } from '../../kernel/text/ragged';
import type { WorkId } from '../../kernel/work';
import { addComment, askComments, type ThreadAnswer, type WorkComment } from './comments-api';

interface CommentedWork {
  id: WorkId;
  title: string;
}

interface ThreadHost {
  list: HTMLElement;
  onCount(id: WorkId, count: number): void;
  onToast(text: string): void;
  onNeedLogin(): void;
}

/**
 * `turnTo` loads by itself; `load` reads the current work's thread again.
 */
export interface CommentThread {
  /** Whatever plays meanwhile, the comments stay with this work. */
  turnTo(work: CommentedWork): void;
  load(): Promise<void>;
}

const LOAD_FAILED = '加载失败';
/**
 * Counted by `length` on the trimmed text: 1000 passes, 1001 is refused.
 */
const MOST = 1000;

/**
 * For display only. `||` also replaces an empty nickname; what is sent to the server keeps the
 * empty one.
 */
const nameOf = ({ nicheng }: { nicheng?: string }) => nicheng || '用户';

/**
 * The row has exactly one button, which `show` looks up to attach its handler. Replies get none,
 * so a user answers the top comment and not a reply to it.
 */
function commentMarkup({ replies, ...comment }: WorkComment): Markup {
  return html`
    <div class="full-cmt-item">
      <div class="full-cmt-user">${nameOf(comment)} · ${comment.time}</div>
      <div class="full-cmt-body">${comment.neirong}</div>
      <button class="full-cmt-reply-btn" type="button">回复</button>
      ${rowsOf(replies).map(
        reply => html`
          <div class="full-cmt-reply">
            <div class="full-cmt-user">${nameOf(reply)}${reply.re_name && ` → @${reply.re_name}`}</div>
            <div class="full-cmt-body">${reply.neirong}</div>
          </div>`,
      )}
    </div>`;
}

/**
 * Finds its field and buttons by id, so the page's markup must be in the document before this
 * runs. `work`, `answered` and `shown` are the state that loading, sending and drafting share, and
 * all three can change while a request is on its way.
 */
export function createCommentThread(host: ThreadHost): CommentThread {
  const { list, onToast } = host;
  const field = neededElement<HTMLTextAreaElement>('full-cmt-textarea');
  const cancel = neededElement('full-cmt-cancel');
  const send = neededElement<HTMLButtonElement>('full-cmt-send');
  const newest = createLatest();
  let work: CommentedWork = { id: 0, title: '' };
  let answered: WorkComment | undefined;
  /** Of this work. */
  let shown: ThreadAnswer | null = null;
  // Each draft keeps the comment being answered beside the text, so turning back to a work
  // restores both. The painting callback reads `draft` itself and therefore can't run before
  // `keepDraft` has returned.
  const draft = keepDraft<{ to: WorkComment }>(
    field,
    ({ to }) => {
      paintAnswered(to);
      send.disabled = draft.isUnderWay();
      send.textContent = send.disabled ? '发送中' : '发送';
    },
    () => ({ to: answered }),
  );

  function paintAnswered(comment?: WorkComment): void {
    answered = comment;
    field.placeholder = comment ? `回复 @${nameOf(comment)}` : '写下你的评论…';
    cancel.hidden = !comment;
  }

  // Called without a comment by the cancel button, which makes the next send a comment on the work
  // itself. The choice is stored in the draft at once, even if no text follows.
  function answer(comment?: WorkComment): void {
    // Without the replies to it.
    paintAnswered(comment && { ...comment, replies: undefined });
    draft.keep();
    if (comment) field.focus();
  }

  function show(thread: ThreadAnswer): void {
    shown = thread;
    const comments = rowsOf(thread.comments);
    // The count is reported under the current work, so callers must have made sure that `thread`
    // belongs to it.
    host.onCount(work.id, numberOf(thread.count));
    list.replaceChildren(
      ...comments.map(comment => {
        const row = toElement(commentMarkup(comment));
        row.querySelector('button')!.addEventListener('click', () => answer(comment));
        return row;
      }),
    );
    if (!comments.length) paint(list, html`<div class="lmr-empty">暂无评论，快来抢沙发~</div>`);
  }

  async function load(): Promise<void> {
    // Each load outdates the one before. If the user turns from work 7 to work 8 while 7 is
    // loading, the late answer for 7, or its failure, finds `current()` false and paints nothing.
    const current = newest.begin();
    const started = performance.now();
    paint(list, html`<div class="lmr-empty">加载中…</div>`);
    const report = (reason: string, facts: object) =>
      probe('work-comment.open', { reason, ms: Math.round(performance.now() - started), ...facts });
    try {
      const thread = await askComments(work.id);
      // An empty answer and a refusal by the server take the same path as a network failure: a
      // line with a retry.
      if (thread?.success !== true) throw new Error(thread?.message);
      if (!current()) return;
      show(thread);
      const n = thread.comments?.length ?? 0;
      report(n ? 'ok' : 'empty', { n, key: 'cmt-load' });
    } catch (error) {
      if (!current()) return;
      const reason = sentenceOf(error, LOAD_FAILED);
      list.replaceChildren(retryLine(reason, () => load()));
      report('load-fail', { err: reason, key: 'cmt-load-fail' });
    }
  }

  async function post(text: string, writtenAt: number): Promise<void> {
    // Taken before the first wait, since the user may turn to another work or choose another
    // comment to answer while this one is on its way.
    const [about, to] = [work, answered];
    const sameAccount = watchAccount();
    const thread = await addComment({ work: about, text, to, writtenAt }, shown);
    if (thread.success !== true) throw new Error(thread.message);
    probe('work-comment.send', { reason: 'ok', key: 'cmt-send' });
    // The comment has been stored, but the account that wrote it is no longer the one in use, so
    // neither toast nor thread is shown. Returning normally still counts as a successful send.
    if (!sameAccount()) return;
    onToast('已发送');
    // Ids are compared as text, so 7 and '7' are the same work. After a turn to another work the
    // answer must not be painted over that work's thread.
    if (String(about.id) !== String(work.id)) return;
    // This answer is newer than any that is still on its way.
    newest.drop();
    show(thread);
  }

  // All refusals come before `draft.send`, so the field keeps what the user wrote after a login
  // prompt or a text that is too long.
  async function submit(): Promise<void> {
    if (!isMember()) {
      onToast('请先登录');
      probe('work-comment.send', { via: 'click', reason: 'need-login', key: 'cmt-login' });
      return host.onNeedLogin();
    }
    const text = field.value.trim();
    if (!text) return;
    if (text.length > MOST) return onToast(`评论内容不能超过${MOST}字`);
    await draft.send(
      (_, writtenAt) => post(text, writtenAt),
      error => {
        const reason = sentenceOf(error, '提交失败');
        onToast(reason);
        probe('work-comment.send', { reason: 'fail', err: reason, key: 'cmt-send-fail' });
      },
    );
  }

  cancel.addEventListener('click', () => answer());
  send.addEventListener('click', () => void submit());
  return {
    load,
    turnTo(about) {
      // Coming back to the same work keeps the thread on screen as the known one for the next
      // send. A thread of another work would give `addComment` a wrong count to compare with.
      if (String(about.id) !== String(work.id)) shown = null;
      work = about;
      // `work` must be set by now: the load that follows reads its id.
      draft.turnTo(`work ${about.id}`);
      void load();
    },
  };
}
