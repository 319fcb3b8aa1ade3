/*
 * Drives the staff pages, and the ranking, preferences and developer switches beside them, through
 * the profile's markup: taps go in, and the page's text, the toasts and the requests sent are
 * checked. Before each test the local storage and the toasts are emptied, an owner is set, the
 * markup is mounted and then the installers run. A test usually puts a `fakeServer` in place, taps
 * an opener and waits with `reads` until the answer is drawn. Where the order of answers matters,
 * `held` keeps one back until the test lets it go.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { becomeUser, setUser } from '../../../test/become-user';
import { type Answer, fakeServer, noNetwork, silence } from '../../../test/fake-server';
import { mountMarkup } from '../../../test/page';
import { installHistorySteps } from '../../kernel/history/history-steps';
import { installPageConfig } from '../../kernel/page-config';
import { installFetchLane } from '../../lanes/fetch-lane';
import { installServerSession } from '../../native/account/server-session';
import { installUserBootstrap } from '../../native/account/user-bootstrap';
import { installLayers } from '../../native/layers/overlay-stack';
import { installNativeConfig } from '../../native/native-config';
import { hideClosedPages } from '../closed-pages';
import { initPlaybackSettings } from '../playback-settings';
import { initUserRankOverlay } from '../statistics/rank-overlay';
import { formatActiveAt } from './app-users';
import { syncAdminVisibility } from './staff-entries';
import { initStaffPages } from './staff-pages';

const $ = (selector: string) => document.querySelector<HTMLButtonElement>(selector)!;
const tap = (selector: string) => $(selector).click();
const texts = (selector: string) => [...document.querySelectorAll(selector)].map(node => node.textContent);
/**
 * The element is looked up anew at each try, so a repainted list, or a selector that matches
 * nothing yet, only costs another try.
 */
const reads = (selector: string, text: string) =>
  vi.waitFor(() => expect($(selector).textContent).toContain(text));
const listOf = (...items: unknown[]) => ({ success: true, items });
const OWED = listOf({ user_id: '7', username: '老周', pending_pay: '12.50' });
const toasts: string[] = [];
document.addEventListener('lmr-toast', event => toasts.push((event as CustomEvent).detail));

function become(level: string, is_promoter = false): void {
  setUser(level ? 1 : 0, { level, is_promoter });
}

/** An answer that the test lets go, and then waits until the page has read it. */
function held(body: object) {
  let letGo = (_: Answer) => {};
  const answer = new Promise<Answer>(resolve => {
    letGo = resolve;
  });
  return {
    route: () => answer,
    async arrive() {
      letGo(body);
      // That something is not drawn can't be waited for. Five rounds, each a body read and a
      // frame, give the page time to draw a late answer wrongly before the test looks.
      for (let turn = 0; turn < 5; turn++)
        await Response.json({})
          .text()
          .then(() => new Promise(requestAnimationFrame));
    },
  };
}

beforeEach(async () => {
  localStorage.clear();
  toasts.length = 0;
  become('站长');
  for (const part of [
    'profile-panel',
    'settings',
    'playback',
    'statistics/preferences',
    'staff/staff',
    'statistics/ranking',
  ]) {
    await mountMarkup(`profile/${part}.html`);
  }
  for (const install of [
    installHistorySteps,
    installLayers,
    installPageConfig,
    installNativeConfig,
    installServerSession,
    installUserBootstrap,
    initStaffPages,
    initUserRankOverlay,
    initPlaybackSettings,
  ]) {
    install();
  }
});
// A clock left standing or a `setItem` left throwing would spoil the tests that follow.
afterEach(() => vi.restoreAllMocks());

// A null menu means that the settings card itself is hidden, whatever rows stand behind it.
test.each([
  ['站长', false, ['受邀人', '推荐官申请', '推荐官', '查看用户', '开发者调试'], true],
  ['管理员', false, ['受邀人'], true],
  ['会员', true, ['受邀人', '我的推广金'], false],
  ['编辑', false, null, false],
  ['', false, null, false],
])('level "%s", promoter %s, has the menu %j', (level, promoter, menu, reviews) => {
  become(level, promoter);
  syncAdminVisibility(level);
  // The last character of each row isn't part of its label.
  const rows = texts('#profile-admin-overlay .lmr-settings-row:not([hidden])').map(row => row!.slice(0, -1));
  expect($('#settings-admin-card').hidden ? null : rows).toEqual(menu);
  expect(!$('#btn-profile-applies').hidden).toBe(reviews);
});

// The running year is left out, so the first case takes its year from the clock, while 2019
// shortens to 19. Text that isn't a time is only trimmed, and null reads as nothing.
test.each([
  [`${new Date().getFullYear()}-03-05 14:07:33`, '03-05 14:07'],
  ['2019-03-05T14:07', '19-03-05 14:07'],
  ['2019-03-05', '19-03-05'],
  [' 从未 ', '从未'],
  [null, ''],
])('the time %s reads "%s"', (raw, read) => expect(formatActiveAt(raw)).toBe(read));

/**
 * Opener, list and the text for no rows. The last two share an opener, as one page holds both
 * lists.
 */
const LISTS = [
  ['#btn-app-users', '#appUsersTableBody', '还没有记录'],
  ['#btn-promoters', '#promotersTableBody', '还没有推荐官'],
  ['#btn-invitees', '#inviteesTableBody', '还没有受邀人'],
  ['#btn-promoter-applies', '#promoterAppliesTableBody', '没有待批准的申请'],
  ['#btn-profile-applies', '#apply-share-list', '没有分享申请'],
  ['#btn-profile-applies', '#apply-promoter-list', '没有待批准的申请'],
];

test.each(LISTS)(
  '%s: %s tells a failure from no rows, and bears ragged ones',
  async (opener, list, empty) => {
    // The tags must show as text. Were they parsed as markup, the list would read 甲 alone and the
    // last round would fail.
    const name = '<b>甲</b>';
    const ragged = { id: '3', nickname: name, username: name, referee_name: name, title: null, device: {} };
    // Neighbouring rounds expect different texts, so what one left behind can't satisfy the next.
    // `success: 1` is not `true` and counts as a refusal, though its items are a proper empty
    // array.
    for (const [answer, text] of [
      [500, '读取失败'],
      [listOf(), empty],
      [{ success: 1, items: [] }, '读取失败'],
      [listOf(null, 7, ragged), name],
    ] as const) {
      fakeServer({ 'api/': answer });
      tap(opener);
      await reads(list, text);
    }
    // A null title or the device object, turned straight into a string, would show as `null` or
    // `[object Object]`.
    expect($(list).textContent).not.toMatch(/null|undefined|object/);
  },
);

test('an overtaken load is not drawn, nor one of the account before', async () => {
  // Two ways to make a load stale: a newer load of the same list, and a change of account, which
  // drops the load under way.
  for (const overtake of [() => tap('#btn-promoters'), () => becomeUser(0)]) {
    const late = held(OWED);
    const sent = fakeServer({ 'api/': late.route });
    tap('#btn-promoters');
    await vi.waitFor(() => expect(sent).toHaveLength(1));
    // From here on new requests get no answer, so 老周 could only come from the held one.
    fakeServer({ 'api/': silence });
    overtake();
    await late.arrive();
    expect($('#promotersTableBody').textContent).not.toContain('老周');
  }
  // The second round changed the account, which also closes the page.
  expect($('#profile-promoters-overlay').hidden).toBe(true);
});

test('the next account does not join a request of the last one', async () => {
  // The lane joins equal requests under way. Without it each tap would send its own request and
  // the test would prove nothing.
  installFetchLane();
  onTestFinished(() => void delete window.LmrFetchLane);
  const late = held(listOf({ referee_name: '甲' }));
  const sent = fakeServer({ 'api/': late.route });
  tap('#btn-invitees');
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  becomeUser(2, { level: '管理员' });
  // A request of its own gets 乙. One that joined the first account's would get 甲.
  fakeServer({ 'api/': listOf({ referee_name: '乙' }) });
  tap('#btn-invitees');
  await late.arrive();
  await reads('#inviteesTableBody', '乙');
});

test('a payout is sent once, also when the list is drawn anew meanwhile, and a refusal is told', async () => {
  const payout = held({ success: false, message: '余额不足' });
  const sent = fakeServer({ 'promoter-list': OWED, 'promoter-payout': payout.route });
  // The first question is answered with no, all later ones with yes.
  vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValue(true);
  const payouts = () => sent.filter(({ method }) => method === 'POST');
  tap('#btn-promoters');
  await reads('#promotersTableBody', '老周');
  tap('.lmr-promoter-payout');
  expect(payouts()).toEqual([]);
  tap('.lmr-promoter-payout');
  tap('.lmr-promoter-payout');
  tap('#btn-promoters');
  await reads('#promotersTableBody', '老周');
  // These are new buttons, drawn enabled. `redraw` puts them to rest again because the id is still
  // in `busy`.
  expect($('.lmr-promoter-payout').disabled).toBe(true);
  await payout.arrive();
  await vi.waitFor(() => expect(toasts).toEqual(['余额不足']));
  // One entry in all: neither the declined question nor the second tap sent a payout.
  expect(payouts().map(({ body }) => (body as FormData).get('user_id'))).toEqual(['7']);
  expect($('.lmr-promoter-payout').disabled).toBe(false);
});

test('a double tap approves one applicant, though the next has moved under the finger', async () => {
  const waiting = [
    { id: 1, username: '甲' },
    { id: 2, username: '乙' },
  ];
  // The list is built from `waiting` at each request, and each approval takes the first applicant
  // out, whichever id was sent. The ids are therefore checked separately at the end.
  const sent = fakeServer({
    'promoter-applies': () => listOf(...waiting),
    'apply-approve': () => ({ success: Boolean(waiting.shift()) }),
  });
  // Requests without a form, such as those for the list, add nothing here.
  const approved = () => sent.flatMap(({ body }) => (body instanceof FormData ? body.get('id') : []));
  // The click carries its place, five pixels into the first button, because the button of 乙 moves
  // to where that of 甲 was.
  const touch = () => {
    const { left, top } = $('.lmr-promoter-approve').getBoundingClientRect();
    const place = { clientX: left + 5, clientY: top + 5, bubbles: true, detail: 1 };
    $('.lmr-promoter-approve').dispatchEvent(new MouseEvent('click', place));
  };
  tap('#btn-promoter-applies');
  await reads('#promoterAppliesTableBody', '甲');
  touch();
  await vi.waitFor(() => expect(texts('#promoterAppliesTableBody td:first-child')).toEqual(['乙']));
  touch();
  // A change under way would have put the button to rest, so the second touch started none.
  expect($('.lmr-promoter-approve').disabled).toBe(false);
  // Long enough that the next touch at the same spot counts as a new tap.
  await new Promise(done => setTimeout(done, 600));
  touch();
  await reads('#promoterAppliesTableBody', '没有待批准的申请');
  expect(approved()).toEqual(['1', '2']);
});

test('after a payout the rows stay, the paid one at rest, until the new ones are here', async () => {
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  const paid = held(listOf({ user_id: 7, pending_pay: '0.00' }));
  // `sent` is declared below, which works because this runs only once a request comes in.
  const isPaid = () => sent.some(({ method }) => method === 'POST');
  const sent = fakeServer({
    'promoter-list': () => (isPaid() ? paid.route() : OWED),
    'promoter-payout': { success: true },
  });
  tap('#btn-promoters');
  await reads('#promotersTableBody', '老周');
  tap('.lmr-promoter-payout');
  // The list, a second look at what is owed before paying, the payout, and the reload whose answer
  // is held.
  await vi.waitFor(() => expect(sent).toHaveLength(4));
  // `act` has already let go of the id, but it wakes no button when a reload follows. The old row
  // can't be paid again while it waits.
  expect($('.lmr-promoter-payout').disabled).toBe(true);
  await paid.arrive();
  await reads('#promotersTableBody', '0.00');
});

test('what the owner has not seen is not paid, and after a refusal or a lost answer they see what is', async () => {
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  let owed = '18.60';
  let payout: Answer = { success: false, message: '没有待发放的金额' };
  const sent = fakeServer({
    'promoter-list': () => listOf({ user_id: 7, pending_pay: owed }),
    'promoter-payout': () => {
      // The debt is gone whatever the answer says, so only a new load can show the owner the true
      // amount.
      owed = '0.00';
      return payout;
    },
  });
  const payouts = () => sent.filter(({ method }) => method === 'POST').length;
  tap('#btn-promoters');
  await reads('#promotersTableBody', '18.60');
  // The page still shows 18.60. The tap must send no payout, tell of the change and draw 58.20.
  owed = '58.20';
  tap('.lmr-promoter-payout');
  await reads('#promotersTableBody', '58.20');
  expect([toasts, payouts()]).toEqual([['金额有变化，请核对'], 0]);

  // The clock stands still within a round: at 1,000,000 ms in the first and 2,000,000 ms in the
  // second.
  const now = vi.spyOn(performance, 'now');
  // The array is built before `payout` is assigned again, so the rounds are the refusal and then a
  // bare 500.
  for (const [at, answer] of [payout, 500].entries()) {
    // Later than a double tap.
    now.mockReturnValue((at + 1) * 1e6);
    payout = answer;
    owed = '66.80';
    tap('#btn-promoters');
    await reads('#promotersTableBody', '66.80');
    tap('.lmr-promoter-payout');
    await reads('#promotersTableBody', '0.00');
  }
  // One payout for each round: a lost answer is not sent again by itself.
  expect(payouts()).toBe(2);
});

test('an applicant whom somebody else has approved leaves the list with the refusal', async () => {
  const waiting = [{ id: 1, username: '甲' }];
  fakeServer({
    'square/applies': listOf(),
    'promoter-applies': () => listOf(...waiting),
    'apply-approve': { success: false, message: '这条申请已处理' },
  });
  for (const [opener, list] of [
    ['#btn-promoter-applies', '#promoterAppliesTableBody'],
    ['#btn-profile-applies', '#apply-promoter-list'],
  ] as const) {
    waiting[0] = { id: 1, username: '甲' };
    tap(opener);
    await reads(list, '甲');
    // Somebody else approves 甲 while the row is still on this page, so the tap below meets the
    // refusal.
    waiting.length = 0;
    tap(`${list} button`);
    await reads(list, '没有待批准的申请');
  }
});

test('a reason is gone with its review, though the answer was lost, and does not come back when the take does', async () => {
  let status = 'pending';
  fakeServer({
    'square/applies': () => listOf({ id: 4, status }),
    review() {
      // The review takes effect although its answer is an error, so the page learns of it only
      // from the reload.
      status = 'rejected';
      return 500;
    },
  });
  tap('#btn-profile-applies');
  await reads('#apply-share-list', '用户');
  // Looked up at each use, since a reload may replace the field. `$` is typed for buttons, hence
  // the cast.
  const field = () => $('#apply-share-list input') as unknown as HTMLInputElement;
  field().value = '有回声';
  // Setting `value` from code fires no event, so the page would not hear of the text.
  field().dispatchEvent(new Event('input', { bubbles: true }));
  tap('[data-act="no"]');
  await reads('#apply-share-list', 'rejected');
  status = 'pending';
  tap('#btn-profile-applies');
  // While the list loads there is no field, so the value is undefined and the wait goes on.
  await vi.waitFor(() => expect(field()?.value).toBe(''));
});

test('a typed reason outlasts a review that did not get through', async () => {
  let label = '';
  const sent = fakeServer({
    'square/applies': () => listOf({ id: 4, status: 'pending', label }),
    review: noNetwork,
  });
  tap('#btn-profile-applies');
  await reads('#apply-share-list', '用户');
  // The new label makes the row differ, so it is replaced. An unchanged row could stay, and its
  // field would keep the text without any help.
  label = '待审';
  const field = $('#apply-share-list input');
  // The quotes would cut the text short if they went into an attribute unescaped.
  field.value = '有"回声"';
  field.dispatchEvent(new Event('input', { bubbles: true }));
  tap('[data-act="no"]');
  await vi.waitFor(() =>
    expect([field.isConnected, $('#apply-share-list input').value]).toEqual([false, '有"回声"']),
  );
  const review = sent.find(({ method }) => method === 'POST')!.body as URLSearchParams;
  expect(Object.fromEntries(review)).toEqual({ share_id: '4', act: 'no', reject_reason: '有"回声"' });
});

test('who writes a reason keeps the field and the keyboard while another take is reviewed', async () => {
  const takes = [4, 5].map(id => ({ id, status: 'pending' }));
  // Take 5 is the very same object in both answers, so its row has no reason to change.
  const reviewed = held(listOf({ id: 4, status: 'approved' }, takes[1]!));
  fakeServer({ 'square/applies': listOf(...takes) });
  tap('#btn-profile-applies');
  await reads('#apply-share-list', '用户');
  // Set up after the first load, so the held answer goes to the reload that follows the review.
  fakeServer({ 'square/applies': reviewed.route, review: { success: true } });
  tap('[data-act="ok"][data-id="4"]');
  const field = $('#apply-share-list input[data-id="5"]');
  field.focus();
  field.value = '有回';
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await reviewed.arrive();
  await reads('#apply-share-list', 'approved');
  // The same node is expected, not an equal one: a field taken out of the page loses focus even
  // when it is put back.
  expect([document.activeElement, field.value]).toEqual([field, '有回']);
});

test('the ranking shows a hundred rows, and Back gives the focus to its badge again', async () => {
  const items = Array.from({ length: 150 }, (_, index) => ({ user_id: index + 1, seconds: '61' }));
  fakeServer({ 'user-ranking': { ok: true, items } });
  $('#panel-profile').hidden = false;
  // An element that isn't displayed can't take the focus, so panel and card must both show.
  $('#userStatsCard').style.display = 'block';
  // This enables the badge for the owner. A disabled button takes neither focus nor click.
  syncAdminVisibility('站长');
  $('#listeningRankBadge').focus();
  tap('#listeningRankBadge');
  expect(document.activeElement).toBe($('#userRankOverlayClose'));
  await vi.waitFor(() => expect(texts('.is-me td')).toEqual(['1', '用户 #1', '1分1秒']));
  expect(texts('.leaderboard-box tbody tr')).toHaveLength(100);
  window.LmrOverlayStack!.closeTop();
  expect([$('#userRankOverlay').hidden, document.body.className]).toEqual([true, '']);
  expect(document.activeElement).toBe($('#listeningRankBadge'));
});

test('the longest preference fills its bar, and a failure leaves none', async () => {
  // Widths are shares of the longest: 300 of 300 is 100%, the text `150` is 50%, and missing
  // seconds are 0%. An entry without a name shows its key.
  fakeServer({
    'listen-pref': listOf({ name: '诗', seconds: 300 }, { key: 'x', seconds: '150' }, { name: '词' }),
  });
  tap('#btn-settings-likes');
  await vi.waitFor(() => expect(texts('.lmr-likes-name')).toEqual(['诗', 'x', '词']));
  const bars = [...document.querySelectorAll<HTMLElement>('.lmr-likes-bar')];
  expect(bars.map(bar => bar.style.width)).toEqual(['100%', '50%', '0%']);
  fakeServer({ 'listen-pref': noNetwork });
  tap('#btn-settings-likes');
  await reads('#lmr-likes-empty', '加载失败');
  expect(texts('.lmr-likes-row')).toEqual([]);
});

test('island switches show what is stored, and say when nothing can be', () => {
  // A stored value reads without （默认）, which tells it from the two switches before it that show
  // their defaults.
  localStorage.setItem('lmr-view-notify', 'legacy');
  tap('#btn-dev-debug');
  const row = '[data-dev-key="lmr-view-player"]';
  expect(texts('[data-dev-val]').slice(2, 5)).toEqual(['关（默认）', '开（默认）', '关']);
  tap(row);
  expect($('#dev-debug-status').textContent).toContain('lmr-view-player = off → 关\n');
  // The method lives on the prototype, so it is replaced there and not on `localStorage`.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  tap(row);
  // The label must keep to what is stored, not to what the failed tap asked for.
  expect([$('#dev-debug-tip').textContent!.slice(0, 4), $(`${row} span`).textContent]).toEqual([
    '写入失败',
    '关',
  ]);
});

test('the start hides what was left showing, but not what the user has opened', () => {
  // Shown by hand, without the tap that opens a page, as if left over from before the start.
  $('#profile-invitees-overlay').hidden = false;
  tap('#btn-settings-admin');
  hideClosedPages();
  const open = [...document.querySelectorAll('.profile-overlay:not([hidden])')];
  expect(open.map(({ id }) => id)).toEqual(['profile-admin-overlay']);
});
