/*
 * Reads a work's comments and adds new ones without sending the same one twice after a lost
 * answer. Before posting, `addComment` counts how often the user has already said the same in the
 * same place, and gives that number to `sendOnce`. A later reading with a higher number shows that
 * the comment did arrive. Readings and posts use the same path and the same time limit.
 */
import { accountId, viewerName, watchAccount } from '../../kernel/account';
import { encodeFields } from '../../kernel/request/request';
import { sendOnce } from '../../kernel/request/send-once';
import { within } from '../../kernel/request/within';
import { rowsOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkId } from '../../kernel/work';
import type { JsonRequest } from '../../native/account/user-bootstrap';

export interface WorkComment {
  sjid: number;
  uid: number;
  nicheng?: string;
  time: string;
  neirong: string;
  replies?: { nicheng?: string; re_name?: string; neirong: string }[];
}

export interface ThreadAnswer {
  success?: boolean;
  message?: string;
  count?: number;
  comments?: WorkComment[];
}

const PATH = 'api/library/comments.php';

/** Generous: a comment that is given up may still arrive. */
const LIMIT_MS = 30_000;

/**
 * A reading passes a query and no request; a post passes an empty query and puts its fields in the
 * body.
 */
const commentsApi = (query: string, request?: JsonRequest) =>
  within(LIMIT_MS, window.LumoraNativeApp!.fetchJson<ThreadAnswer>(PATH + query, request));

export const askComments = (id: WorkId) => commentsApi(`?id=${encodeURIComponent(id)}`);

interface NewComment {
  work: { id: WorkId; title: string };
  text: string;
  /** The comment that it answers. */
  to?: WorkComment;
  writtenAt?: number;
}

/** How often the user has said the same there. An answer names its writer, and has no id. */
function countSame({ comments }: ThreadAnswer, { text, to }: NewComment): number {
  // An answer is looked for only among the replies to the comment it answers, found by `sjid`. The
  // same words elsewhere in the thread don't count.
  const answered = to && rowsOf(comments).find(({ sjid }) => sjid === to.sjid);
  const own = to
    ? rowsOf(answered?.replies).filter(({ nicheng }) => nicheng === viewerName())
    : rowsOf(comments).filter(({ uid }) => wholeNumber(uid) === accountId());
  // Exact comparison, so the text has to be passed in the form in which it is sent.
  return own.filter(({ neirong }) => neirong === text).length;
}

/** `known` is the thread that the user sees; without one it is asked for first. Nobody can delete a comment. */
export async function addComment(comment: NewComment, known: ThreadAnswer | null): Promise<ThreadAnswer> {
  const { work, text, to } = comment;
  const ask = async () => {
    const thread = await askComments(work.id);
    if (thread?.success !== true) throw new Error(thread?.message);
    return thread;
  };
  // Watched from before the first wait. A change of account during the reading would make the
  // count belong to one user and the post to another.
  const sameAccount = watchAccount();
  const heard = countSame(known ?? (await ask()), comment);
  if (!sameAccount()) throw new Error('account changed');
  // `parent` is the number of the comment and `parent_id` the uid of its writer: for sjid 5 by uid
  // 9 they are 5 and 9. For a comment on the work itself this is undefined, and spreading it adds
  // no fields.
  const target = to && { parent: to.sjid, re_name: to.nicheng ?? '', parent_id: to.uid };
  const body = encodeFields({ action: 'add', id: work.id, neirong: text, title: work.title, ...target });
  return sendOnce({
    what: ['work comment', work.id, to?.sjid ?? 0, text],
    known: heard,
    writtenAt: comment.writtenAt,
    // Holds only for a thread the caller already had, not for one just fetched here. With 0
    // counted before the earlier send and 1 now, the user has seen that comment arrive.
    isSeen: before => known !== null && heard > before.known,
    async post() {
      const thread = await commentsApi('', { method: 'POST', body });
      // An empty answer doesn't tell whether the comment was stored, so it is treated as a
      // failure. An answer with `success` false is returned, and the caller has to check it.
      if (!thread) throw new Error();
      return thread;
    },
    // Returns the thread itself, so that a comment found again gives the caller the same kind of
    // result as a post that was answered.
    async find(before) {
      const thread = await ask();
      return countSame(thread, comment) > before.known ? thread : null;
    },
  });
}
