import { expect, test, vi } from 'vitest';
import { mountMarkup } from '../../../test/page';
import { QUIET_APP } from '../../../test/quiet-app';
import type { NativeApp } from '../../native/native-app';
import { createCommentThread } from './comment-thread';

test('an answer to somebody without a nickname makes none up', async () => {
  const posts: string[] = [];
  window.LumoraNativeApp = {
    ...QUIET_APP,
    currentUser: () => ({ logged_in: true, id: 1 }),
    async fetchJson(_: string, request?: { body?: unknown }) {
      if (request?.body) posts.push(String(request.body));
      return { success: true, comments: [{ sjid: 5, uid: 9, nicheng: '', time: '', neirong: '好' }] };
    },
  } as unknown as NativeApp;
  const page = await mountMarkup('player-shell/sheets/work-comments.html');
  const list = page.querySelector<HTMLElement>('#full-comment-list')!;
  const quiet = () => {};
  createCommentThread({ list, onCount: quiet, onToast: quiet, onNeedLogin: quiet }).turnTo({
    id: 7,
    title: '',
  });
  await vi.waitFor(() => list.querySelector('button')!.click());
  page.querySelector('textarea')!.value = '是啊';
  page.querySelector<HTMLElement>('#full-cmt-send')!.click();
  await vi.waitFor(() => expect(posts).toHaveLength(1));
  const sent = new URLSearchParams(posts[0]);
  expect([sent.get('re_name'), sent.get('parent_id')]).toEqual(['', '9']);
});
