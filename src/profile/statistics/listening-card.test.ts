/*
 * Checks the listening card against a fake server that answers by range: which range it opens
 * with, which answers it draws and which kept numbers it may show. Both storages are emptied
 * before each test, so whatever is kept comes from the test itself. The tests read the card's
 * text, at once for kept numbers and after a wait for those still to come.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setUser } from '../../../test/become-user';
import { fakeServer, noNetwork, type SentRequest } from '../../../test/fake-server';
import { mountMarkup } from '../../../test/page';
import { installPageConfig } from '../../kernel/page-config';
import { durationText } from '../../kernel/text/duration-text';
import { installServerSession } from '../../native/account/server-session';
import { installUserBootstrap } from '../../native/account/user-bootstrap';
import { installNativeConfig } from '../../native/native-config';
import {
  bindListeningCard,
  openListeningCard,
  paintKeptDurations,
  refreshListeningCard,
} from './listening-card';

const text = (id: string) => document.getElementById(id)!.textContent;
const listening = () => text('listeningDurationText');
const tapRange = (range: string) => document.querySelector<HTMLElement>(`[data-range="${range}"]`)!.click();

/** Hours heard in each range; the place among all comes with the answer that asks for it. */
function serve(hours: Record<string, number | (() => Promise<object>)>): SentRequest[] {
  return fakeServer({
    'user-stats.php': ({ url }) => {
      const range = new URL(url).searchParams.get('range')!;
      const found = hours[range];
      // A function lets the test decide when its range is answered.
      if (typeof found === 'function') return found();
      // A place of 7 reads 第7名, but 0 means no place and reads `--`.
      return { ok: true, listening_seconds: found! * 3600, online_seconds: 60, rank: 7, online_rank: 0 };
    },
  });
}

beforeEach(async () => {
  localStorage.clear();
  sessionStorage.clear();
  setUser(1);
  await mountMarkup('profile/profile-panel.html');
  for (const install of [
    installPageConfig,
    installNativeConfig,
    installServerSession,
    installUserBootstrap,
  ]) {
    install();
  }
  bindListeningCard();
});

// Parts that are zero are left out, and from an hour on the seconds are too: 3661 is 1 hour, 1
// minute and 1 second, and reads 1小时1分.
test.each([
  [0, '0秒'],
  [61, '1分1秒'],
  [120, '2分'],
  [3599, '59分59秒'],
  [3661, '1小时1分'],
  [7200, '2小时'],
])('%i seconds read %s', (seconds, read) => expect(durationText(seconds)).toBe(read));

test('the first visit shows all time, the next one today', async () => {
  serve({ all: 9, today: 1 });
  await openListeningCard();
  expect(listening()).toBe('9小时');
  await vi.waitFor(() => expect(text('listeningRankTitle')).toBe('累计收听第7名'));
  expect(text('onlineRankTitle')).toBe('累计在线第--名');
  await openListeningCard();
  expect(listening()).toBe('1小时');
  expect(text('listeningDurationLabel')).toBe('今日收听');
});

test('a late answer for another range is dropped', async () => {
  let answerLate = () => {};
  const late = new Promise<object>(resolve => {
    answerLate = () => resolve({ ok: true, listening_seconds: 7 * 3600 });
  });
  serve({ '7d': () => late, '30d': 30 });
  tapRange('7d');
  tapRange('30d');
  await vi.waitFor(() => expect(listening()).toBe('30小时'));
  answerLate();
  await late;
  // Gives the dropped answer time to be drawn by mistake, or the check would come too early to
  // notice.
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(listening()).toBe('30小时');
});

test('a range keeps its own numbers after a failure, but not borrowed ones', async () => {
  serve({ all: 9 });
  await openListeningCard();
  await vi.waitFor(() => expect(text('listeningRankTitle')).toBe('累计收听第7名'));
  fakeServer({ 'user-stats.php': noNetwork });
  // Not awaited yet: today has no numbers of its own, so the card borrows the 9 hours of all time
  // until the request fails.
  const opening = openListeningCard();
  expect(listening()).toBe('9小时');
  await opening;
  expect(listening()).toBe('--');
  await vi.waitFor(() => expect(text('listeningRankTitle')).toBe('今日收听第--名'));
  expect(text('onlineRankTitle')).toBe('今日在线第--名');
  tapRange('all');
  await refreshListeningCard();
  expect(listening()).toBe('9小时');
});

test('kept numbers never pass to another account, also without a sign-in on this page', async () => {
  serve({ all: 9 });
  await openListeningCard();
  // Only the user is changed, with no new load, so `paintKeptDurations` has to notice by itself
  // that the numbers belong to user 1.
  setUser(2);
  paintKeptDurations();
  expect([listening(), text('listeningRankTitle')]).toEqual(['--', '累计收听第--名']);
});
