/*
 * Plays the account pages of the profile through in their real markup, with a fake server that can
 * answer, refuse, stay silent or answer late. Before each test the storage, the toasts and the
 * page's globals are cleared, the markup is mounted and the parts are installed; after it a new
 * generation begins, so late answers miss the next test. Many tests hold an answer back, let the
 * user leave, switch accounts or tap again, and only then release it. Others lose the answer to a
 * change and check that the state on the server decides.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { fakeServer, noNetwork, type SentRequest } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { installHistorySteps } from '../kernel/history/history-steps';
import { installPageConfig } from '../kernel/page-config';
import { installDeviceAccounts } from '../native/account/device-accounts';
import { installServerSession } from '../native/account/server-session';
import { installSignIn } from '../native/account/sign-in';
import { installUserBootstrap } from '../native/account/user-bootstrap';
import { nextGeneration } from '../native/account/user-record';
import { installLayers } from '../native/layers/overlay-stack';
import { installNativeConfig } from '../native/native-config';
import { installProfileCenter } from './profile-center';
import { installProfilePages } from './profile-pages';
import { installWechatEntry } from './wechat-entry';

/**
 * The phone number has spaces on purpose: the pages must cope with a number that isn't bare
 * digits. Tests that need an account in another state override single fields.
 */
const BOUND = { username: 'demo', phone: '138 0000 0001', email: 'old@lumora.example', dm_allow: 'system' };
const OK = { success: true };

const $ = <T extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as T;
const shown = (name: string) => !$(`${name}-overlay`).hidden;
const profilePages = async () => window.__lmrProfilePages!;
const toasts: string[] = [];
// Bound once for the whole file. The list is therefore emptied in place before each test rather
// than replaced.
document.addEventListener('lmr-toast', event => toasts.push((event as CustomEvent).detail));

/** What was sent to the address, as fields. */
function asked(sent: SentRequest[], path: string): object[] {
  const bodies = sent.filter(({ url }) => url.includes(path)).map(({ body }) => body as object);
  // Forms become plain objects so that they compare with toEqual; a body of another kind is passed
  // on as it was sent.
  return bodies.map(body => (body instanceof FormData ? Object.fromEntries(body) : body));
}

// The markup is mounted before the installers run, so that the elements they bind are there.
// Storage and boot data go first, since a part might read them while it is installed.
beforeEach(async () => {
  localStorage.clear();
  toasts.length = 0;
  window.LMR_BOOTSTRAP = undefined;
  window.LMR_SERVER_BOOT = undefined;
  window.LumoraBridge = undefined;
  for (const part of [
    'profile-panel',
    'settings',
    'notifications',
    'playback',
    'statistics/preferences',
    'account',
    'wechat-bind',
    'about-and-privacy',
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
    installDeviceAccounts,
    installSignIn,
    () => installWechatEntry(profilePages),
    () => installProfileCenter(profilePages),
    installProfilePages,
  ]) {
    install();
  }
});

// Answers that are still on their way find no page.
afterEach(nextGeneration);

/** Each page tells in its hint when it knows the account. */
const HINTS: Record<string, string> = {
  'btn-change-email': 'change-email-old-hint',
  'btn-change-phone': 'change-phone-old-hint',
  'change-password-link': 'pwd-sms-phone-hint',
  'btn-delete-account': 'delete-account-phone-hint',
};

/**
 * Opens a page with the given profile and returns the list of requests, which goes on growing
 * while the test runs. The profile's address stands before "api/", which would match it too.
 */
async function open(opener: string, profile: object): Promise<SentRequest[]> {
  const sent = fakeServer({ 'get-profile.php': { data: profile }, 'api/': OK });
  $(opener).click();
  const hint = HINTS[opener];
  // The asterisks are part of a masked address or number and appear only once the profile has
  // arrived. Without this wait a test could submit before the page knows the account.
  if (hint) await vi.waitFor(() => expect($(hint).textContent).toContain('****'));
  return sent;
}

// Each row leaves one thing wrong and names the message for it. "a@b" has no dot and is refused as
// a new address; as the stored old address it can't receive a code, so the phone's code is asked
// for instead.
test.each([
  [
    'btn-edit-nickname',
    BOUND,
    { 'edit-nickname-input': ' 甲 ' },
    'edit-nickname',
    '昵称长度需在2-20个字符之间',
  ],
  ['btn-change-email', BOUND, { 'change-email-input': 'a@b' }, 'change-email', '邮箱不规范'],
  ['btn-change-email', BOUND, { 'change-email-input': 'a@b.c' }, 'change-email', '请输入旧邮箱验证码'],
  [
    'btn-change-email',
    { ...BOUND, email: 'a@b' },
    { 'change-email-input': 'a@b.c' },
    'change-email',
    '请输入手机验证码',
  ],
  ['btn-change-phone', BOUND, { 'change-phone-input': '12800000001' }, 'change-phone', '号码不规范'],
  [
    'btn-change-phone',
    BOUND,
    { 'change-phone-input': '13800000002', 'change-phone-sms': '123456' },
    'change-phone',
    '请输入旧号验证码',
  ],
  ['btn-delete-account', BOUND, { 'delete-account-sms': '12345' }, 'delete-account', '请输入6位短信验证码'],
])('%s: what is not right is not sent', async (opener, profile, fields, form, message) => {
  const sent = await open(opener, profile);
  for (const [id, value] of Object.entries(fields)) $(id).value = value;
  $(`${form}-submit`).click();
  // The one request is the reading of the profile, so nothing went out with the submit.
  expect([$(`${form}-msg`).textContent, sent.length]).toEqual([message, 1]);
});

test('the next user of the phone finds nothing of the last, though the server keeps silent', async () => {
  setUser(1);
  await open('btn-settings-account', BOUND);
  await vi.waitFor(() => expect($('account-nickname-value').textContent).toBe('demo'));
  becomeUser(2);
  // With the server silent no new text can cover the old one. The check follows the click without
  // waiting, because not even a moment of the last user's data may show.
  fakeServer({ api: noNetwork });
  $('btn-settings-account').click();
  expect($('profile-account-overlay').textContent).not.toMatch(/demo|138|lumora\.example/);
  setUser(0);
});

test('a saved nickname is the name at once, also for pages that read the copies', async () => {
  window.LMR_SERVER_BOOT = { isLoggedIn: true, userId: 1, username: 'demo', nickname: '旧名' };
  await open('btn-edit-nickname', BOUND);
  // The state of the app can't be read again here, so the new name can come only from the saving
  // itself. The global copies are checked too, as other pages take the name from there.
  fakeServer({ 'app-state.php': noNetwork, 'api/': OK });
  $('edit-nickname-input').value = '新名';
  $('edit-nickname-submit').click();
  await vi.waitFor(() => expect($('profile-name').textContent).toBe('新名'));
  expect([window.UserInfo?.username, window.LMR_BOOTSTRAP?.unknown]).toEqual(['新名', undefined]);
});

// The same code is typed in both rounds and must land in a different field: old_email_code for the
// account with an address, old_sms_code for the one that has just a phone. The spaces around the
// new address must be gone in the request.
test('the old e-mail is asked where there is one, else the phone', async () => {
  for (const [profile, codes] of [
    [BOUND, { old_email_code: '111111', old_sms_code: '' }],
    [{ phone: BOUND.phone }, { old_email_code: '', old_sms_code: '111111' }],
  ] as const) {
    const sent = await open('btn-change-email', profile);
    $('change-email-old-code').value = '111111';
    $('change-email-input').value = ' new@lumora.example ';
    $('change-email-new-code').value = '222222';
    $('change-email-submit').click();
    await vi.waitFor(() => expect(shown('profile-change-email')).toBe(false));
    const [fields] = asked(sent, 'change-email.php');
    expect(fields).toEqual({ email: 'new@lumora.example', email_code: '222222', ...codes });
  }
});

test('an account without a password proves itself by SMS alone', async () => {
  const sent = await open('change-password-link', { phone: '13800000001', password_empty: true });
  expect([$('old-password-group').hidden, $('password-alt-old').hidden]).toEqual([true, true]);
  // The spaces belong to the password and must reach the server untouched, which the request at
  // the end confirms. The first submit lacks the SMS code and is refused on the page, so just one
  // request is found.
  $('new-password').value = $('confirm-password').value = ' 1234 ';
  $('submit-password').click();
  expect($('password-message').textContent).toBe('请输入6位短信验证码');
  $('pwd-sms-code').value = '123456';
  $('submit-password').click();
  await vi.waitFor(() => expect($('password-message').textContent).toBe('密码修改成功'));
  expect(asked(sent, 'change_password.php')).toEqual([
    { old_password: '', new_password: ' 1234 ', via: 'sms', sms_code: '123456' },
  ]);
});

test('a code that was refused can be asked for again at once, one on its way not for a minute', async () => {
  await open('btn-delete-account', BOUND);
  const button = $<HTMLButtonElement>('delete-account-sms-btn');
  fakeServer({ 'send-sms.php': { success: false, message: '太频繁' } });
  button.click();
  // Locked at once while the request runs, before the server has said anything. The refusal
  // unlocks it, whereas the accepted request below starts the count at 60 s.
  expect(button.disabled).toBe(true);
  await vi.waitFor(() => expect($('delete-account-msg').textContent).toBe('太频繁'));
  expect(button.disabled).toBe(false);
  fakeServer({ 'send-sms.php': OK });
  button.click();
  await vi.waitFor(() => expect(button.textContent).toBe('60s'));
  expect([button.disabled, $('delete-account-msg').hidden]).toEqual([true, true]);
  // The next account has not asked for any.
  becomeUser(2);
  // The count belongs to the account that asked, so a change of user ends it and gives the button
  // its first label back.
  expect([button.disabled, button.textContent]).toEqual([false, '获取验证码']);
  setUser(0);
});

test('who may write is shown as the server has it, and stays when saving fails', async () => {
  await open('btn-settings-privacy', BOUND);
  await vi.waitFor(() => expect($('dm-allow-state').textContent).toBe('仅系统消息'));
  // The answer to the change is lost and the profile still says "system", so the change counts as
  // failed: the old tick stays and the page remains open for another try.
  fakeServer({ 'update-privacy.php': noNetwork, 'get-profile.php': { data: BOUND } });
  $('btn-dm-allow').click();
  $('btn-dm-allow-all').click();
  await vi.waitFor(() => expect(toasts).toEqual(['保存失败']));
  expect([$('dm-check-system').hidden, shown('profile-dm-allow')]).toEqual([false, true]);
  // The answer is lost, but the server has it.
  fakeServer({ 'update-privacy.php': noNetwork, 'get-profile.php': { data: { ...BOUND, dm_allow: 'all' } } });
  $('btn-dm-allow-all').click();
  await vi.waitFor(() => expect(shown('profile-dm-allow')).toBe(false));
  expect($('dm-allow-state').textContent).toBe('所有人');
});

test.each([
  ['edit-nickname', 'btn-edit-nickname', 'update-profile', { 'edit-nickname-input': '新名' }],
  [
    'change-phone',
    'btn-change-phone',
    'change-phone.php',
    { 'change-phone-input': '13800000002', 'change-phone-sms': '123456', 'change-phone-old-sms': '123456' },
  ],
  [
    'change-email',
    'btn-change-email',
    'change-email.php',
    {
      'change-email-input': 'a@b.c',
      'change-email-new-code': '123456',
      'change-email-old-code': '123456',
    },
  ],
])('%s: a late answer closes only the page on which it was asked for', async (form, opener, path, fields) => {
  let answer = (_: object) => {};
  const late = new Promise<object>(resolve => (answer = resolve));
  await open(opener, BOUND);
  fakeServer({ 'get-profile.php': { data: BOUND }, [path]: () => late, 'api/': OK });
  for (const [id, value] of Object.entries(fields)) $(id).value = value;
  $(`${form}-submit`).click();
  // The page is closed and opened again while the request is under way. The answer belongs to the
  // first visit and must not close the second.
  $(`profile-${form}-close`).click();
  $(opener).click();
  answer(OK);
  // The button is free again once the late answer has been dealt with, which makes this the moment
  // to look whether the page is still open.
  await vi.waitFor(() => expect($<HTMLButtonElement>(`${form}-submit`).disabled).toBe(false));
  expect(shown(`profile-${form}`)).toBe(true);
});

test('the answer about the account leaves the way to a new password that the user has chosen', async () => {
  let answer = (_: object) => {};
  const late = new Promise<object>(resolve => (answer = resolve));
  fakeServer({ 'get-profile.php': () => late });
  $('change-password-link').click();
  // The user chooses the way by SMS before the profile is there. When it arrives it fills in the
  // hint but must not set the page back to the old password.
  $('passwordGoSms').click();
  answer({ data: BOUND });
  await vi.waitFor(() => expect($('pwd-sms-phone-hint').textContent).toContain('****'));
  expect($('pwd-sms-group').hidden).toBe(false);
});

test('a reading from before a change, and the late answer of an older one, say nothing of it', async () => {
  setUser(1);
  const held: (() => void)[] = [];
  let saved = BOUND.dm_allow;
  /** The server acts at once; what it answers is late. */
  const late = <T>(answer: T) => new Promise<T>(done => held.push(() => done(answer)));
  fakeServer({
    'get-profile.php': () => late({ data: { ...BOUND, dm_allow: saved } }),
    'update-privacy.php': ({ body }) => {
      saved = (body as typeof BOUND).dm_allow;
      // The change to "all" is held back while the one to "system" is answered directly, so the
      // older answer arrives after the newer one.
      return saved === 'all' ? late(OK) : OK;
    },
  });
  $('btn-settings-privacy').click();
  $('btn-dm-allow').click();
  $('btn-dm-allow-all').click();
  $('btn-dm-allow-system').click();
  await vi.waitFor(() => expect(shown('profile-dm-allow')).toBe(false));
  const states = new Set<string>();
  // Releases what is held in five rounds, since an answer may lead to new requests that are held
  // in their turn. After each round the label is noted; a wrong one that showed up between rounds
  // would stay in the set.
  for (let rests = 0; rests < 5; rests++) {
    for (const answer of held.splice(0)) answer();
    await new Promise(done => setTimeout(done, 20));
    states.add($('dm-allow-state').textContent!);
  }
  expect([...states]).toEqual(['仅系统消息']);
  setUser(0);
});

// Shown for the name with digits alone behind 读书人, as in "读书人123". Without digits, with a letter
// after them or with no name at all the pencil is hidden.
test.each([
  ['读书人123', false],
  ['读书人', true],
  ['读书人12a', true],
  ['', true],
])('the pencil beside "%s" is hidden: %s', (name, hidden) => {
  window.LmrProfileCenter!.paintDefaultNameEdit(name);
  expect($('profile-name-edit').hidden).toBe(hidden);
});

// The second row is one byte over the limit of 10 × 1024 × 1024. The first two are refused on the
// page; the third goes to the server and comes back with an address.
test.each([
  ['image/gif', 10, '请选择 JPG 或 PNG 图片'],
  ['image/png', 10 * 1024 * 1024 + 1, '图片不能超过 10MB'],
  ['image/jpeg', 10, '头像已更新'],
])('a picture of %s with %i bytes', async (type, size, message) => {
  fakeServer({ 'upload_avatar.php': { status: 'success', avatarUrl: '/lumora/images/icon.svg?a=1' } });
  // A file input takes a FileList, and a DataTransfer is a way to get one in a test.
  const files = new DataTransfer();
  files.items.add(new File([new Uint8Array(size)], 'me', { type }));
  $('avatar-upload').files = files.files;
  $('avatar-upload').dispatchEvent(new Event('change'));
  await vi.waitFor(() => expect(toasts[toasts.length - 1]).toBe(message));
  // The address already has a query, so the version must be joined with "&" and leave a=1 in
  // place.
  if (message === '头像已更新') expect($<HTMLImageElement>('profile-avatar-img').src).toMatch(/\?a=1&v=\d+$/);
});

test('without an answer the pages show what they knew, or say so, and never "nothing is bound"', async () => {
  setUser(1);
  const texts = () =>
    ['account-phone-mask', 'account-wx-mask', 'dm-allow-state'].map(id => $(id).textContent);
  const visit = () => ['btn-settings-account', 'btn-settings-privacy'].map(id => $(id).click());
  const known = ['+86 138****0001', '微***', '仅系统消息'];
  fakeServer({
    'get-profile.php': { data: BOUND },
    'wx-bind-state.php': { bound: true, masked_wx: '微***' },
  });
  visit();
  await vi.waitFor(() => expect(texts()).toEqual(known));
  fakeServer({ api: noNetwork });
  // Emptied by hand so that the old label can't pass for a new one: the page has to write again
  // what it remembers.
  $('dm-allow-state').textContent = '';
  visit();
  await vi.waitFor(() => expect(texts()).toEqual(known));

  becomeUser(0);
  visit();
  // A guest has nothing remembered, so all three lines must admit the failure. The list below
  // names elements that are visible though nothing is known, and has to be empty.
  await vi.waitFor(() => expect(texts()).toEqual(Array(3).fill('加载失败，请重试')));
  expect(['dm-check-all', 'dm-check-system', 'wxBindManageBind'].filter(id => !$(id).hidden)).toEqual([]);
});

test('a refusal whose reason is no text is told all the same', async () => {
  await open('btn-edit-nickname', BOUND);
  // An empty array is truthy, so a mere fallback for a missing message wouldn't catch it. Both the
  // form and the toast must use their own wording.
  fakeServer({ 'api/': { success: false, message: [] } });
  $('edit-nickname-input').value = '新名';
  $('edit-nickname-submit').click();
  await vi.waitFor(() => expect($('edit-nickname-msg').textContent).toBe('保存失败'));
  $('btn-dm-allow-all').click();
  await vi.waitFor(() => expect(toasts).toEqual(['保存失败']));
});

test('a WeChat id that cannot be copied is named', async () => {
  // copyText answers false without throwing, so the refusal has to be noticed from the value
  // alone.
  window.LumoraNativeApp = { ...window.LumoraNativeApp, copyText: async () => false } as never;
  $('btn-contact-wechat').click();
  await vi.waitFor(() => expect(toasts).toEqual([`请手动复制微信号 ${$('contact-wechat').textContent}`]));
});

test('a closed page keeps no password', async () => {
  await open('change-password-link', BOUND);
  $('old-password').value = 'secret';
  $('profile-change-password-close').click();
  // Looked at straight after the click, so the field has to be emptied by the closing and not by
  // the next opening.
  expect($('old-password').value).toBe('');
});

test('the proof for a change of WeChat goes with the page that it was typed into', async () => {
  const sent = fakeServer({ 'wx-bind-state.php': { bound: true, rebind_available: true }, 'api/': OK });
  // The same proof is typed in twice and WeChat's answer follows both times; in the second round
  // the page is closed before it. Then the request must go out without the SMS code.
  for (const isClosed of [false, true]) {
    $('btn-wx-bind').click();
    $('wxRebindPhone').value = '13800000001';
    $('wxRebindSmsCode').value = '123456';
    $('wxRebindConfirm').click();
    if (isClosed) $('wx-bind-manage-close').click();
    await window.LmrWxBind!.onNativeResult({ mode: 'rebind', code: 'c' });
  }
  const bodies = sent.filter(({ url }) => url.includes('wx-bind.php')).map(({ body }) => String(body));
  expect(bodies.map(body => body.includes('123456'))).toEqual([true, false]);
});

// The first answer from WeChat stores a ticket and a session. Closing the page must remove both
// while the binding is still being asked for. When the server then reports success, the page ends
// that session with a logout and signs nobody in.
test('who gives up the first binding leaves neither ticket nor session, and is not signed in later', async () => {
  let answer = (_: Response) => {};
  const late = new Promise<Response>(resolve => (answer = resolve));
  const sent = fakeServer({ 'wx-bind.php': () => late, 'api/': OK });
  await window.LmrWxBind!.onNativeResult({ needBind: true, ticket: 't', session: 's' });
  expect(window.LmrNativeSession!.readNativeSession()).toBe('s');
  $('wxBindPhone').value = '13800000001';
  $('wxBindSmsCode').value = '123456';
  $('wxBindSubmit').click();
  window.LmrOverlayStack!.closeTop();
  await vi.waitFor(() => expect(window.LmrNativeSession!.readNativeSession()).toBe(''));
  expect(localStorage['lmr_wx_bind_ticket']).toBeUndefined();
  answer(Response.json({ ...OK, native_session: 's', data: { user_id: 1 } }));
  await vi.waitFor(() => expect(asked(sent, 'logout.php')).toHaveLength(1));
  expect(window.LmrNativeAuth!.currentUser().logged_in).toBe(false);
});

test('who closes the login dialog while a visit to WeChat is being confirmed is not signed in', async () => {
  let answer = (_: Response) => {};
  const late = new Promise<Response>(resolve => (answer = resolve));
  const sent = fakeServer({ 'app-state.php': () => late, 'api/': OK });
  // A bare element is enough to stand for the dialog: what counts is that the layer "login" is
  // open when the visit begins and gone when the answer comes.
  window.LmrLayers!.open({ key: 'login', kind: 'dialog', element: document.createElement('div') });
  const entering = window.LmrWxBind!.onNativeResult({ ok: true, session: 's' });
  await vi.waitFor(() => expect(asked(sent, 'app-state.php')).toHaveLength(1));
  window.LmrLayers!.close('login');
  answer(Response.json({ ...OK, user: { logged_in: true, id: 1 } }));
  await entering;
  expect(window.LmrNativeAuth!.currentUser().logged_in).toBe(false);
  // The session that was confirmed too late is ended on the server, and the user, who had closed
  // the dialog, hears nothing of it.
  expect([asked(sent, 'logout.php').length, toasts]).toEqual([1, []]);
});

test.each([
  ['left the page', () => $('profile-switch-account-close').click()],
  ['signed out', () => void window.LmrNativeAuth!.logout()],
])('who has %s is not switched to another account later', async (_name, leave) => {
  let answer = (_: Response) => {};
  const late = new Promise<Response>(resolve => (answer = resolve));
  const { handleLoginResult, currentUser } = window.LmrNativeAuth!;
  window.LumoraBridge = { isNative: () => true, plugins: {} };
  fakeServer({ 'api/': OK });
  // Account 2 signs in first and 1 after it, so 1 is the current one and 2 is in the list to
  // switch to.
  for (const id of [2, 1])
    await handleLoginResult({ ...OK, native_session: `s${id}`, data: { user_id: id } });
  fakeServer({ 'app-state.php': () => late, 'api/': OK });
  $('btn-switch-account').click();
  document.querySelector<HTMLElement>('[data-user-id="2"]')!.click();
  leave();
  // Read after leaving, as the two cases differ: whoever closed the page is still account 1,
  // whoever signed out is not. In both the late answer must change nothing.
  const { id } = currentUser();
  answer(Response.json({ ...OK, user: { logged_in: true, id: 2 } }));
  // There is no event to wait for when nothing should happen, so the late answer gets 300 ms to do
  // harm.
  await new Promise(done => setTimeout(done, 300));
  expect([currentUser().id, toasts]).toEqual([id, []]);
});

test('a second tap does not cost the first binding its answer', async () => {
  let answer = (_: Response) => {};
  const late = new Promise<Response>(resolve => (answer = resolve));
  // The first request gets the held success, a second one would be told that the ticket has
  // expired. The binding must succeed whether or not the second tap sends anything.
  const answers = [late, { success: false, error: 'wx_bind_expired' }];
  fakeServer({ 'wx-bind.php': () => answers.shift()!, 'api/': OK });
  await window.LmrWxBind!.onNativeResult({ needBind: true, ticket: 't', session: 's' });
  $('wxBindPhone').value = '13800000001';
  $('wxBindSmsCode').value = '123456';
  $('wxBindSubmit').click();
  $('wxBindSubmit').click();
  answer(Response.json({ ...OK, native_session: 's', data: { user_id: 1 } }));
  await vi.waitFor(() => expect(shown('wx-bind')).toBe(false));
  expect(window.LmrNativeAuth!.currentUser().id).toBe(1);
});

test('who has an account after all goes on typing when the answer about their phone number comes', async () => {
  let answer = (_: Response) => {};
  const late = new Promise<Response>(resolve => (answer = resolve));
  const candidates = [{ candidate_id: 1, username: 'demo', phone_last4: '0001' }];
  const sent = fakeServer({
    'wx-bind.php': () => late,
    'wx-bind-candidates.php': { ...OK, candidates },
    'send-sms.php': OK,
    'login.php': { success: false, message: '密码错误' },
    'api/': OK,
  });
  await window.LmrWxBind!.onNativeResult({ needBind: true, ticket: 't' });
  $('wxBindPhone').value = '13800000001';
  $('wxBindSmsCode').value = '123456';
  $('wxBindSubmit').click();
  // While the binding is being asked for, the user asks for another code and then turns to signing
  // in with an account. The answer with candidates belongs to the step they have left and must not
  // bring it back.
  $('wxBindSendSms').click();
  $('wxBindShowAccount').click();
  answer(Response.json({ ...OK, need_candidates: true }));
  await vi.waitFor(() => expect(asked(sent, 'wx-bind-candidates.php')).toHaveLength(1));
  // The candidates have been asked for by now; this leaves time for their answer to be painted if
  // the page were to do so wrongly.
  await new Promise(done => setTimeout(done, 50));
  expect([$('wx-bind-account-entry').hidden, $('wx-bind-phone-step').hidden]).toEqual([false, true]);
  expect($('wx-bind-msg').textContent).toBe('');
  $('wxBindUsername').value = $('wxBindPassword').value = 'demo';
  $('wxBindAccountLogin').click();
  // The login still sends its request and shows the refusal, so the earlier requests haven't left
  // the form locked.
  await vi.waitFor(() => expect($('wx-bind-msg').textContent).toBe('密码错误'));
});

test('who leaves the page before 添加账号 has made room gets no dialog, and their account back', async () => {
  const show = vi.fn();
  window.LumoraLoginModal = { show } as never;
  window.LumoraBridge = { isNative: () => true, plugins: {} };
  let sent = () => {};
  // Adding an account first sends off what is waiting to be synchronised. Holding that back gives
  // the user the time to close the page.
  window.LumoraSync = { flushOutbox: () => new Promise<void>(resolve => (sent = resolve)) } as never;
  // The setup before each test doesn't clear these two globals, so they would otherwise reach the
  // tests that follow.
  onTestFinished(() => {
    for (const name of ['LumoraLoginModal', 'LumoraSync'] as const) delete window[name];
  });
  fakeServer({ 'api/': OK });
  const { handleLoginResult, currentUser } = window.LmrNativeAuth!;
  await handleLoginResult({ ...OK, native_session: 's1', data: { user_id: 1 } });
  $('btn-switch-account').click();
  $('btn-switch-account-add').click();
  $('profile-switch-account-close').click();
  sent();
  await new Promise(done => setTimeout(done, 300));
  // The dialog was not shown even once, and account 1 is signed in again as if nothing had been
  // tapped.
  expect([show.mock.calls.length, currentUser().id]).toEqual([0, 1]);
});

test('a deletion that is answered after a switch of accounts signs out nobody else', async () => {
  const signIn = (user_id: number) =>
    window.LmrNativeAuth!.handleLoginResult({ ...OK, native_session: `s${user_id}`, data: { user_id } });
  let answer = (_: Response) => {};
  const late = new Promise<Response>(resolve => (answer = resolve));
  fakeServer({ 'delete-account.php': () => late, 'api/': OK });
  const { currentUser } = window.LmrNativeAuth!;
  window.LumoraNativeApp = { ...window.LumoraNativeApp, currentUser } as never;
  await signIn(1);
  $('btn-delete-account').click();
  $('delete-account-sms').value = '123456';
  $('delete-account-submit').click();
  // The second user signs in while the first one's deletion is still unanswered.
  await signIn(2);
  answer(Response.json(OK));
  const left = () => window.LmrNativeAccounts!.readDeviceAccounts().map(({ id }) => id);
  await vi.waitFor(() => expect(left()).toHaveLength(1));
  // Account 1 has left the device's list, though its user is no longer the current one, and
  // account 2 is both kept and signed in.
  expect([left(), window.LmrNativeAuth!.currentUser().id]).toEqual([[2], 2]);
});

test('a first binding bears a list that is null, and through an account leaves no ticket', async () => {
  fakeServer({
    'wx-bind.php': { need_candidates: true },
    'wx-bind-candidates.php': { ...OK, candidates: null },
    'login.php': { ...OK, native_session: 's', data: { user_id: 1 } },
    'api/': noNetwork,
  });
  await window.LmrWxBind!.onNativeResult({ needBind: true, ticket: 'ticket' });
  $('wxBindPhone').value = '13800000001';
  $('wxBindSmsCode').value = '123456';
  $('wxBindSubmit').click();
  await vi.waitFor(() => expect($('wx-bind-msg').textContent).toBe('无可选账号'));
  $('wxBindUsername').value = $('wxBindPassword').value = 'demo';
  $('wxBindAccountLogin').click();
  await vi.waitFor(() => expect(shown('wx-bind')).toBe(false));
  // Signing in finishes the binding as well: the ticket is gone from the storage and the phone
  // number from the field.
  expect([localStorage['lmr_wx_bind_ticket'], $('wxBindPhone').value]).toEqual([undefined, '']);
});

/** What is typed, the request that changes the account, and by what the server shows that it has. */
const CHANGES: [form: string, opener: string, path: string, fields: object, after: object][] = [
  [
    'edit-nickname',
    'btn-edit-nickname',
    'update-profile',
    { 'edit-nickname-input': '新名' },
    { username: '新名' },
  ],
  [
    'change-phone',
    'btn-change-phone',
    'change-phone.php',
    { 'change-phone-input': '13800000002', 'change-phone-sms': '123456', 'change-phone-old-sms': '123456' },
    { phone: '13800000002' },
  ],
  [
    'change-email',
    'btn-change-email',
    'change-email.php',
    { 'change-email-input': 'a@b.c', 'change-email-new-code': '123456', 'change-email-old-code': '123456' },
    { email: 'a@b.c' },
  ],
];

test.each(CHANGES)('%s: a change whose answer is lost counts when the account has it', async (...change) => {
  const [form, opener, path, fields, after] = change;
  await open(opener, BOUND);
  const save = () => {
    for (const [id, value] of Object.entries(fields)) $(id).value = value;
    $(`${form}-submit`).click();
  };
  // The request is lost and the profile still shows the old values, so the page has to report a
  // failure and stay open.
  fakeServer({ [path]: noNetwork, 'get-profile.php': { data: BOUND }, 'api/': OK });
  save();
  await vi.waitFor(() => expect($(`${form}-msg`).textContent).toMatch(/失败/));
  expect(shown(`profile-${form}`)).toBe(true);

  // The second try would be refused: the server has it since the first.
  const sent = fakeServer({ 'get-profile.php': { data: { ...BOUND, ...after } }, 'api/': OK });
  save();
  await vi.waitFor(() => expect(shown(`profile-${form}`)).toBe(false));
  // The page asks for the profile first, finds the wanted value there and closes. The change
  // itself isn't sent a second time.
  expect(asked(sent, path)).toEqual([]);
});

// Both rounds lose the answer to the binding. In the first the state says that WeChat is bound,
// which counts as success; in the second the state can't be read either, and only the network
// error remains to be told.
test('what is bound to WeChat is told by the state when the answer is lost', async () => {
  setUser(1);
  const bound = { 'wx-bind.php': noNetwork, 'wx-bind-state.php': { bound: true, masked_wx: '微***' } };
  fakeServer(bound);
  await window.LmrWxBind!.onNativeResult({ mode: 'bind', code: 'c' });
  fakeServer({ ...bound, 'wx-bind-state.php': noNetwork });
  await window.LmrWxBind!.onNativeResult({ mode: 'bind', code: 'c' });
  expect(toasts).toEqual(['微信绑定成功', '网络异常']);
  setUser(0);
});

test('a new password and a deletion whose answers are lost are told as they are', async () => {
  await open('change-password-link', BOUND);
  let inForce = 'old-one';
  fakeServer({
    'get-profile.php': { data: BOUND },
    'change_password.php': ({ body }) => {
      const { old_password, new_password } = body as Record<string, string>;
      if (old_password !== inForce) return { success: false, message: '原密码错误' };
      // The first request takes effect but its answer is lost. The page can learn of this by
      // sending the new password as the old one too: with the new one in force that is accepted,
      // before that it would be refused.
      const isRepeated = old_password === new_password;
      inForce = new_password!;
      return isRepeated ? OK : noNetwork();
    },
  });
  $('old-password').value = 'old-one';
  $('new-password').value = $('confirm-password').value = 'new-one';
  $('submit-password').click();
  await vi.waitFor(() => expect($('password-message').textContent).toBe('密码修改成功'));

  setUser(12);
  const theirs = [
    'messageCache_v1_12',
    'lumora_favorites_v1:12',
    'lumora_play_history_v1',
    'lumora_sync_outbox_v1',
  ];
  const others = ['messageCache_v1_2', 'lumora_favorites_v1:2'];
  // Marks account 12 as the owner of the history and the outbox, whose keys carry no id. Account 2
  // is the neighbour whose data must survive, and its id is also the last digit of 12.
  localStorage.setItem('lumora_sync_owner_v1', '12');
  for (const key of [...theirs, ...others]) localStorage.setItem(key, '[]');
  await open('btn-delete-account', BOUND);
  const lost = {
    'delete-account.php': noNetwork,
    'app-state.php': { success: true, user: { logged_in: false } },
  };
  // It would load the page anew.
  const leave = vi.spyOn(window.LmrNativeAuth!, 'logout').mockResolvedValue(null);
  $('delete-account-sms').value = '123456';
  // A session may also have ended elsewhere.
  fakeServer({ ...lost, 'get-target-user-info.php?uid=12': { ok: true, data: { id: 12 } } });
  // The session is gone but the member can still be found. That is no deletion, so the page
  // reports a failure and the local data of account 12 stays.
  $('delete-account-submit').click();
  await vi.waitFor(() => expect($('delete-account-msg').textContent).toBe('注销失败'));
  expect(theirs.every(key => localStorage.getItem(key))).toBe(true);

  fakeServer({ ...lost, 'get-target-user-info.php?uid=12': { ok: false, error: '用户不存在' } });
  // Now the member isn't found either, which settles it: one sign-out, the data of account 12
  // erased and that of account 2 untouched.
  $('delete-account-submit').click();
  await vi.waitFor(() => expect(toasts).toContain('账号已注销'));
  expect(leave).toHaveBeenCalledOnce();
  expect([...theirs, ...others].filter(key => localStorage.getItem(key))).toEqual(others);
  setUser(0);
});

test('a name that is refused after its page was left is refused aloud', async () => {
  let answer = (_: object) => {};
  await open('btn-edit-nickname', BOUND);
  fakeServer({ 'update-profile': () => new Promise<object>(resolve => (answer = resolve)), 'api/': OK });
  $('edit-nickname-input').value = '新名';
  $('edit-nickname-submit').click();
  // With the page closed its message line is out of sight, so the refusal must come as a toast.
  // Opened again, the page still has the refused name for the user to change.
  $('profile-edit-nickname-close').click();
  answer({ success: false, message: '用户名已被占用' });
  await vi.waitFor(() => expect(toasts).toEqual(['用户名已被占用']));
  $('btn-edit-nickname').click();
  expect($('edit-nickname-input').value).toBe('新名');
});

// Both ways out have to drop the draft: the button of the page itself and a step back in the
// history, which closes the page without any click on it.
test.each<[string, () => unknown]>([
  ['its own ←', () => $('profile-edit-signature-close').click()],
  ['Back', () => history.back()],
])('a signature that is given up with %s leaves the real one in its place', async (_, leave) => {
  await open('btn-edit-signature', { ...BOUND, signature: '山中人' });
  const input = $('edit-signature-input');
  await vi.waitFor(() => expect(input.value).toBe('山中人'));
  input.value = '说到一半';
  // Setting the value from a script fires no event, so the typing has to be announced for the page
  // to notice a draft.
  input.dispatchEvent(new Event('input'));
  leave();
  await vi.waitFor(() => expect(shown('profile-edit-signature')).toBe(false));
  $('btn-edit-signature').click();
  await vi.waitFor(() => expect(input.value).toBe('山中人'));
});
