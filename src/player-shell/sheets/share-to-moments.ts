/** Puts a work into the user's moments. */
import { messageOf } from '../../kernel/message-of';
import { probe } from '../../kernel/probe';
import type { WorkId } from '../../kernel/work';

interface PublishAnswer {
  success?: boolean;
  error?: string;
  message?: string;
}

const FAILED = '发布失败';

export async function shareToMoments(workId: WorkId, toast: (text: string) => void): Promise<void> {
  const report = (reason: string, facts = {}) =>
    probe('share.square', { kind: 'work', workId, reason, key: `work:${workId || 'none'}`, ...facts });

  if (!workId) {
    report('no-work');
    return toast('暂无作品');
  }
  if (!window.UserHeader!.isLoggedIn()) {
    report('guest');
    return window.UserHeader!.showLoginModal();
  }
  const body = new FormData();
  body.set('track_id', String(workId));
  try {
    const request = { method: 'POST', body };
    const answer = await window.LumoraNativeApp!.fetchJson<PublishAnswer>(
      'api/moments.php?action=publish',
      request,
    );
    const refusal = answer?.error || answer?.message || '';
    if (answer?.success === true) {
      report('ok');
      toast('已发到动态');
    } else if (refusal.includes('登录')) {
      report('guest');
      window.UserHeader!.showLoginModal();
    } else {
      report('fail');
      toast(refusal || FAILED);
    }
  } catch (error) {
    report('fail', { err: messageOf(error) });
    toast(FAILED);
  }
}
