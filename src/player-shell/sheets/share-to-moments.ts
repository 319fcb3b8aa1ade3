/** Puts a work into the user's moments. */

import { isMember } from '../../kernel/account';
import { probe } from '../../kernel/probe';
import { mendAnswer } from '../../kernel/request/mend-answer';
import { messageOf, sentenceOf } from '../../kernel/request/message-of';
import type { WorkId } from '../../kernel/work';

interface PublishAnswer {
  success?: boolean;
  error?: string;
  message?: string;
}

const FAILED = '发布失败';
const HEAD_LENGTH = 80;

/** The JSON decides, whatever the status. Without any there is no answer. */
async function publish(
  workId: WorkId,
): Promise<{ answer: PublishAnswer | null; http: number; bodyHead: string }> {
  const app = window.LumoraNativeApp!;
  const body = new FormData();
  body.set('track_id', String(workId));
  const request = {
    method: 'POST',
    body,
    credentials: 'include',
    headers: app.nativeRequestHeaders(),
  } as const;
  const response = await window.fetch(window.lmrAbsApi!('api/moments.php?action=publish'), request);
  const text = await response.text();
  const facts = { http: response.status, bodyHead: text.slice(0, HEAD_LENGTH) };
  try {
    return { answer: mendAnswer(JSON.parse(text)) || null, ...facts };
  } catch {
    return { answer: null, ...facts };
  }
}

export async function shareToMoments(workId: WorkId, toast: (text: string) => void): Promise<void> {
  const report = (reason: string, facts = {}) =>
    probe('share.square', { kind: 'work', workId, reason, key: `work:${workId || 'none'}`, ...facts });

  if (!workId) {
    report('no-work');
    return toast('暂无作品');
  }
  if (!isMember()) {
    report('guest');
    return window.UserHeader!.showLoginModal();
  }
  try {
    const { answer, ...facts } = await publish(workId);
    const refusal = String(answer?.error || answer?.message || '');
    if (answer?.success === true) {
      report('ok');
      toast('已发到动态');
    } else if (refusal.includes('登录')) {
      report('guest', { key: `work:${workId}:guest` });
      window.UserHeader!.showLoginModal();
    } else {
      const reason = answer ? 'fail' : 'bad-json';
      report(reason, { ...(!answer && facts), key: `work:${workId}:${reason}` });
      toast(sentenceOf(refusal, FAILED));
    }
  } catch (error) {
    report('fail', { err: messageOf(error) });
    toast(FAILED);
  }
}
