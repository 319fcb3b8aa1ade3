/** Puts a work into the user's moments. */

import { accountId, isMember, watchAccount } from '../../kernel/account';
import { probe } from '../../kernel/probe';
import { mendAnswer } from '../../kernel/request/mend-answer';
import { messageOf, sentenceOf } from '../../kernel/request/message-of';
import { sendOnce } from '../../kernel/request/send-once';
import { rowsOf } from '../../kernel/text/ragged';
import { parseTime } from '../../kernel/text/relative-time';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkId } from '../../kernel/work';

/**
 * All fields are optional and the row values `unknown`, because nothing here checks their shape
 * before they are read.
 */
interface MomentsAnswer {
  success?: boolean;
  error?: string;
  message?: string;
  moments?: { track_id?: unknown; content?: unknown; created_at?: unknown }[];
}

const FAILED = '发布失败';
const HEAD_LENGTH = 80;
/** The server's time may be that of another zone. */
const RECENT_MS = 6 * 3_600_000;

/**
 * Carries the status and the first 80 characters of the body to the probe, and lets the `catch`
 * below tell an unreadable answer from a failed request.
 */
class NoJson extends Error {
  constructor(readonly facts: { http: number; bodyHead: string }) {
    super();
  }
}

/** The JSON decides, whatever the status. */
async function ask(query: string, body?: FormData): Promise<MomentsAnswer> {
  // A body makes it a POST. No content type is set here for the form: `fetch` adds it with the
  // boundary, which only it knows.
  const request = {
    method: body ? 'POST' : 'GET',
    body,
    credentials: 'include',
    headers: window.LumoraNativeApp!.nativeRequestHeaders(),
  } as const;
  const response = await window.fetch(window.lmrAbsApi!(`api/moments.php?${query}`), request);
  const text = await response.text();
  let answer: MomentsAnswer | null = null;
  try {
    answer = mendAnswer(JSON.parse(text));
  } catch {
    // Told below.
  }
  // Reached by text that doesn't parse and by an answer that is mended to null. A parsed answer
  // with status 500 is returned like any other.
  if (!answer) throw new NoJson({ http: response.status, bodyHead: text.slice(0, HEAD_LENGTH) });
  return answer;
}

function publish(workId: WorkId): Promise<MomentsAnswer> {
  const body = new FormData();
  body.set('track_id', String(workId));
  return sendOnce({
    what: ['share', workId],
    known: null,
    post: () => ask('action=publish', body),
    // Looks for the post in the first ten rows of the user's own list. A failure in `ask` is
    // thrown from here too.
    async find({ at }) {
      const { moments } = await ask(`action=list&page=1&limit=10&user_id=${accountId()}`);
      // A row counts if it has the same work, no text, as `publish` sends none, and a time less
      // than six hours before `at`: for 12:00, anything after 06:00. Ids go through `wholeNumber`
      // on both sides, so "7" and 7 match.
      const isThere = rowsOf(moments).some(
        ({ track_id, content, created_at }) =>
          wholeNumber(track_id) === wholeNumber(workId) &&
          !content &&
          Number(parseTime(created_at)) > at - RECENT_MS,
      );
      return isThere ? { success: true } : null;
    },
  });
}

export async function shareToMoments(workId: WorkId, toast: (text: string) => void): Promise<void> {
  const report = (reason: string, facts = {}) =>
    probe('share.square', { kind: 'work', workId, reason, key: `work:${workId || 'none'}`, ...facts });

  // A missing work is settled before membership, so a guest without a work sees the toast and not
  // the login.
  if (!workId) {
    report('no-work');
    return toast('暂无作品');
  }
  if (!isMember()) {
    report('guest');
    return window.UserHeader!.showLoginModal();
  }
  // Has to be taken before the first wait. If the account changes meanwhile, the outcome is
  // dropped without a toast or a report, on success and on failure.
  const sameAccount = watchAccount();
  toast('正在发到动态…');
  try {
    const answer = await publish(workId);
    if (!sameAccount()) return;
    const refusal = String(answer.error || answer.message || '');
    // Success is looked at before the refusal, and must be exactly `true`; a text like "true"
    // doesn't do.
    if (answer.success === true) {
      report('ok');
      toast('已发到动态');
    } else if (refusal.includes('登录')) {
      report('guest', { key: `work:${workId}:guest` });
      window.UserHeader!.showLoginModal();
    } else {
      report('fail', { key: `work:${workId}:fail` });
      // Not every refusal is shown as it came: one with an SQLSTATE text ends as `FAILED`.
      toast(sentenceOf(refusal, FAILED));
    }
  } catch (error) {
    if (!sameAccount()) return;
    if (error instanceof NoJson) report('bad-json', { ...error.facts, key: `work:${workId}:bad-json` });
    else report('fail', { err: messageOf(error) });
    toast(FAILED);
  }
}
