/*
 * Polls the unread count against a faked server and reads the badge from the real header markup.
 * Each row gives one answer and the text that the badge must show after it.
 */
import { expect, test } from 'vitest';
import { setUser } from '../../test/become-user';
import { fakeServer, noNetwork } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { installNativeConfig } from '../native/native-config';
import { pollUnread, updateUnreadBadge } from './unread-badge';

test.each([
  ['no network', noNetwork, '3'],
  ['a refusal', Response.json({ success: false, unread_count: 0 }, { status: 500 }), '3'],
  ['an empty count beside a total', { success: true, unread_count: 0, total_unread: 4 }, '4'],
  ['a count as text', { success: true, unread_count: '5' }, '5'],
])('the badge after %s', async (_name, answer, shown) => {
  await mountMarkup('content/header.html');
  installNativeConfig();
  setUser(1);
  fakeServer({ api: answer });
  // Starting from 3 tells a badge left alone from one set anew: the failed rows must still show 3.
  updateUnreadBadge(3);
  await pollUnread();
  const { textContent, hidden } = document.getElementById('message-badge')!;
  expect([textContent, hidden]).toEqual([shown, false]);
});
