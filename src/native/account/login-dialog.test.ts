/*
 * Drives the login dialog in a real browser page, with its own markup and the installed parts
 * around it, against a fake server. Each test begins with empty storage and the dialog open, fills
 * fields by id, submits a form, and then looks at the page and at the requests that were recorded.
 * Setting a field's value fires no event, so tests about typing, filling or changing a number
 * dispatch the event themselves.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as phone } from 'vitest/browser';
import { fakeServer, noNetwork, type SentRequest } from '../../../test/fake-server';
import { mountMarkup } from '../../../test/page';
import { installHistorySteps, onceHistoryRests } from '../../kernel/history/history-steps';
import { installModalFocusTrap } from '../layers/modal-focus-trap';
import { installLayers } from '../layers/overlay-stack';
import { installNativeConfig } from '../native-config';
import { installDeviceAccounts } from './device-accounts';
import { installLegalPage } from './legal-page';
import { installLoginDialog } from './login-dialog';
import { installServerSession } from './server-session';
import { installSignIn } from './sign-in';
import { installUserBootstrap } from './user-bootstrap';

/**
 * The id is text here and a number in STATE. The tests expect the number 1 of the current user.
 */
const ANSWER = {
  success: true,
  native_session: 'session-1',
  data: { user_id: '1', username: 'demo', user_level: '会员' },
};
const STATE = { success: true, user: { logged_in: true, id: 1, username: 'demo', level: '会员' } };

const $ = <T extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as T;
const modal = () => window.LumoraLoginModal!;
const isOpen = (id = 'loginModal') => $(id).classList.contains('show');
const rest = () => new Promise<void>(done => onceHistoryRests(done));
/**
 * Fires the submit event as a tap on the button would; the form's own `submit()` would pass the
 * listeners by.
 */
const submit = (form: string) => $<HTMLFormElement>(form).requestSubmit();
/**
 * Decodes the form-encoded bodies into plain objects, so a comparison also notices a field too
 * many.
 */
const asked = (sent: SentRequest[], path: string) =>
  sent
    .filter(({ url }) => url.includes(path))
    .map(({ body }) => Object.fromEntries(new URLSearchParams(String(body))));

function fill(fields: Record<string, string>): void {
  for (const [id, value] of Object.entries(fields)) $(id).value = value;
}

beforeEach(async () => {
  // Comes before the installs, because the device accounts read their stored rows while they are
  // being installed.
  localStorage.clear();
  window.LMR_BOOTSTRAP = undefined;
  window.LMR_SERVER_BOOT = undefined;
  await mountMarkup('native/account/login-dialog.html');
  await mountMarkup('native/account/account-dialogs.html');
  // The order counts: the device accounts, for one, register themselves with
  // `window.LmrNativeConfig` as they are installed.
  for (const install of [
    installHistorySteps,
    installLayers,
    installNativeConfig,
    installServerSession,
    installUserBootstrap,
    installDeviceAccounts,
    installSignIn,
    installModalFocusTrap,
    installLegalPage,
    installLoginDialog,
  ]) {
    install();
  }
  modal().show();
});

test('a guest signs in by SMS, agrees on the way, and the dialog closes before the news spreads', async () => {
  const sent = fakeServer({ 'login.php': ANSWER, 'app-state.php': STATE });
  // The listener is in place before anything is submitted, so the event cannot be missed.
  const news = new Promise<CustomEvent>(resolve => {
    const hear = (event: Event) => resolve(event as CustomEvent);
    document.addEventListener('lumora-login-success', hear, { once: true });
  });
  fill({ loginPhone: ' 13800000001', loginSmsCode: '123456' });
  submit('loginForm');
  // The tick is not set yet, so the submit only opens the question and no request goes out.
  expect([isOpen('loginAgreeDialog'), sent.length]).toEqual([true, 0]);
  $('loginAgreeDialogOk').click();
  expect((await news).detail.id).toBe(1);
  // The blank before the number is gone in what was sent.
  expect(asked(sent, 'login.php')).toEqual([{ phone: '13800000001', sms_code: '123456' }]);
  // Read without any further waiting after the event: both dialogs are closed and the back stack
  // is empty by then.
  expect([isOpen(), isOpen('loginAgreeDialog'), window.LmrOverlayStack!.isOpen()]).toEqual([
    false,
    false,
    false,
  ]);
  expect(window.LmrNativeAuth!.currentUser().id).toBe(1);
});

test('an answer that comes after the dialog was closed signs nobody in, and the next try is free', async () => {
  // The executor of the promise below replaces this at once, so the test decides when the server
  // answers.
  let answer = (_: Response) => {};
  const late = new Promise<Response>(resolve => (answer = resolve));
  const sent = fakeServer({
    'login.php': () => late,
    'logout.php': { success: true },
    'app-state.php': STATE,
  });
  const signIn = () => {
    $('loginAgreeCheck').checked = true;
    fill({ loginPhone: '13800000001', loginSmsCode: '123456' });
    submit('loginForm');
  };
  signIn();
  modal().hide();
  modal().show();
  signIn();
  // The first request is still open here. Closing the dialog has freed the form, or the second
  // submit would send nothing.
  expect(asked(sent, 'login.php')).toHaveLength(2);
  modal().hide();
  answer(Response.json(ANSWER));
  // Both tries were given up before the answer came, so each one has to end its session on the
  // server: two logouts for two logins.
  await vi.waitFor(() => expect(sent.filter(({ url }) => url.includes('logout.php'))).toHaveLength(2));
  expect(window.LmrNativeAuth!.currentUser().logged_in).toBe(false);
});

// Each row breaks one rule. 12800000001 has a 2 where `isPhone` wants 3 to 9, 12345 is one digit
// short of a code, the blank user name counts as empty, the two passwords differ in the last
// digit, and 1234567 has seven characters instead of eight.
test.each([
  ['loginForm', { loginPhone: '12800000001', loginSmsCode: '123456' }, 'loginPhoneHint', '号码不规范'],
  ['loginForm', { loginPhone: '13800000001', loginSmsCode: '12345' }, 'loginError', '请输入6位短信验证码'],
  ['registerForm', { registerUsername: '  ', registerPassword: 'x' }, 'registerError', '请输入用户名'],
  [
    'registerForm',
    { registerUsername: '甲乙', registerPassword: '12345678', registerPassword2: '12345679' },
    'registerError',
    '两次输入的密码不一致',
  ],
  [
    'resetForm',
    { resetPhone: '13800000001', resetSmsCode: '123456', resetPassword: '1234567' },
    'resetError',
    '密码必须8位及以上',
  ],
])('%s with %o is not sent', (form, fields, line, message) => {
  const sent = fakeServer({});
  $('loginAgreeCheck').checked = true;
  fill(fields);
  // Dispatched directly, the event skips the browser's own check of the fields, so the message can
  // only come from the dialog's code.
  $<HTMLFormElement>(form).dispatchEvent(new SubmitEvent('submit', { cancelable: true }));
  expect([$(line).textContent, sent.length]).toEqual([message, 0]);
});

// A message from the server wins, even with status 500. Without one, the sentence depends on
// whether the body was empty, was no JSON, came with an error status, or never came.
test.each([
  [{ success: false, message: '用户名或密码错误' }, '用户名或密码错误'],
  [{ success: false }, '登录失败'],
  [new Response('', { status: 200 }), '登录失败'],
  [new Response('<p>', { status: 200 }), '服务器响应异常'],
  [new Response('<p>', { status: 502 }), 'HTTP 502'],
  [Response.json({ message: '请稍后' }, { status: 500 }), '请稍后'],
  [noNetwork, '网络连接失败，请检查网络后重试'],
])('an answer that signs nobody in leaves a sentence and a usable form', async (answer, message) => {
  fakeServer({ 'login.php': answer });
  $('loginAgreeCheck').checked = true;
  $('loginTabPassword').click();
  // The password begins with a blank on purpose: it must still be in the field after the failure,
  // untrimmed.
  fill({ loginUsername: 'demo', loginPassword: ' x' });
  submit('loginForm');
  await vi.waitFor(() => expect($('loginError').textContent).toBe(message));
  // Waited for separately, since the message and the button's label need not change at the same
  // moment.
  await vi.waitFor(() => expect($('loginForm').querySelector('[type=submit]')!.textContent).toBe('登录'));
  expect([isOpen(), $('loginPassword').value]).toEqual([true, ' x']);
});

test('Back closes the agreement first, then the dialog, and the next opening is fresh', async () => {
  fill({ loginPhone: '13800000001', loginSmsCode: '123456' });
  submit('loginForm');
  window.LmrOverlayStack!.closeTop();
  // Back is no consent: the question is gone, the dialog stays, and the tick remains unset.
  expect([isOpen('loginAgreeDialog'), isOpen(), $('loginAgreeCheck').checked]).toEqual([false, true, false]);
  $('loginGoReset').click();
  // From the reset form, Back closes the whole dialog and does not lead to the sign-in form.
  window.LmrOverlayStack!.closeTop();
  await rest();
  expect([isOpen(), window.LmrOverlayStack!.isOpen()]).toEqual([false, false]);
  modal().show();
  expect([$('loginModalTitle').textContent, $('loginPhone').value]).toEqual(['用户登录', '']);
  modal().hide();
  // Hiding a closed dialog must do nothing, above all not take another step in the history.
  modal().hide();
  await rest();
});

test('Enter in the account leads to the password, unless it ends a word', () => {
  $('loginTabPassword').click();
  $('loginUsername').focus();
  const press = (more: KeyboardEventInit) => {
    $('loginUsername').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ...more }));
    return document.activeElement!.id;
  };
  // Browsers report key code 229 while an input method handles the key. Such an Enter picks a word
  // and must leave the focus where it is.
  expect(press({ keyCode: 229 })).toBe('loginUsername');
  expect(press({})).toBe('loginPassword');
});

test('one countdown serves the whole dialog', async () => {
  fakeServer({ 'send-sms.php': { success: true } });
  const [login, quick] = [$<HTMLButtonElement>('loginSendSmsBtn'), $<HTMLButtonElement>('quickSendSmsBtn')];
  fill({ loginPhone: '13800000001', quickPhone: '13800000009' });
  login.click();
  // The countdown paints once as it starts, so the label shows the full 60 before the first second
  // has passed.
  await vi.waitFor(() => expect(login.textContent).toBe('60s'));
  $('loginGoQuick').click();
  quick.click();
  await vi.waitFor(() => expect(quick.textContent).toBe('60s'));
  // The second countdown has ended the first, and its button is usable again with its old label.
  expect([login.disabled, login.textContent]).toEqual([false, '获取验证码']);
  modal().hide();
  expect([quick.disabled, quick.textContent]).toEqual([false, '获取验证码']);
});

test('what a password manager fills in is sent by itself, what is typed is not', async () => {
  // The clock is faked along with the timers, because the autofill compares `Date.now()` with the
  // time of the last typed key.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const sent = fakeServer({ 'login.php': { success: false } });
  $('loginTabPassword').click();
  const input = (inputType: string) =>
    $('loginPassword').dispatchEvent(new InputEvent('input', { inputType }));
  fill({ loginUsername: 'demo', loginPassword: 'lumora-demo' });
  // An input event with an empty type counts as filled in, not typed, and starts the wait of 800
  // ms.
  input('');
  vi.advanceTimersByTime(1000);
  // The wait is over after 1000 ms, but without the tick nothing is sent.
  expect(sent.length).toBe(0);
  $('loginAgreeCheck').checked = true;
  input('');
  // A typed character cancels the wait that the fill just before it has started.
  input('insertText');
  vi.advanceTimersByTime(1000);
  expect(sent.length).toBe(0);
  // The last key is now 1000 ms old, more than the 500 ms that count as still typing, so this fill
  // starts a new wait, and exactly 800 ms end it.
  input('');
  vi.advanceTimersByTime(800);
  vi.useRealTimers();
  await vi.waitFor(() => expect(sent.length).toBe(1));
});

test('the page behind rests while the dialog is open, and Tab goes round in it', () => {
  const app = document.createElement('div');
  app.id = 'app';
  document.body.append(app);
  // The dialog was opened before this element existed, so the state of the page behind has to be
  // brought up to date by hand.
  window.syncLumoraModalLayerInert!();
  expect(app.inert).toBe(true);
  const tab = (shiftKey = false) => {
    const event = new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true, cancelable: true });
    // A synthetic key press does not move the focus by itself; if it moves, the focus trap has
    // moved it.
    document.activeElement!.dispatchEvent(event);
    return document.activeElement!;
  };
  $('loginCloseBtn').focus();
  const last = tab(true);
  // Going back from the close button wraps round to the last link of the agreement row, which is
  // added by script and not part of the markup.
  expect(last.textContent).toBe('《隐私政策》');
  expect(tab()).toBe($('loginCloseBtn'));
  modal().hide();
  expect(app.inert).toBe(false);
  app.remove();
});

test('signing in and quick registration have one height, and their buttons stand close below the last field', () => {
  const edges = (form: string) => {
    // Fields of the hidden tab have no `offsetParent` and would spoil the measure of the last
    // field.
    const fields = [...$(form).querySelectorAll<HTMLElement>('.lmr-input')].filter(
      field => field.offsetParent,
    );
    const button = $(form).querySelector('[type=submit]')!.getBoundingClientRect();
    return { gap: button.top - fields.at(-1)!.getBoundingClientRect().bottom, bottom: button.bottom };
  };
  const bySms = edges('loginForm');
  $('loginTabPassword').click();
  const byPassword = edges('loginForm');
  $('loginGoQuick').click();
  expect([byPassword, edges('quickRegisterForm')]).toEqual([bySms, bySms]);
  // Room for a complaint of two lines.
  expect(bySms.gap).toBeLessThan(50);
});

test('a window that grows lower or higher keeps all of the dialog within reach, and the field that is written in sight', async () => {
  // Registered first, so the following tests get the usual window back even if this one fails.
  onTestFinished(() => phone.viewport(390, 844));
  const box = document.querySelector('.login-box')!;
  // The free space above and below the box, in whole pixels.
  const edges = () => {
    const { top, bottom } = box.getBoundingClientRect();
    return [Math.round(top), Math.round(innerHeight - bottom)];
  };
  const [gap] = edges();
  // The opening focuses the phone field with some delay; moving on earlier, the test could lose
  // its own focus to it.
  await expect.poll(() => document.activeElement).toBe($('loginPhone'));
  $('loginSmsCode').focus();
  // As when the phone is turned. Some shells make room for the keyboard in this way.
  await phone.viewport(390, 340);
  // In a window 340 pixels high, 16 above and 16 below leave 308 for the box.
  await expect.poll(edges).toEqual([16, 16]);
  const [field, button] = [$('loginSmsCode'), $('loginGoQuick')].map(part => part.getBoundingClientRect());
  expect(field!.bottom).toBeLessThan(button!.top);
  // Opened anew in the low window and then given the full height, the box must have its first
  // distances again, with nothing kept from the low one.
  modal().hide();
  modal().show();
  await phone.viewport(390, 844);
  await expect.poll(edges).toEqual([gap, gap]);
});

test('who leaves the password to mend the name is not signed in with the old one', async () => {
  const sent = fakeServer({ 'login.php': { success: false } });
  $('loginTabPassword').click();
  $('loginAgreeCheck').checked = true;
  // Only the clock is faked; the timers stay real.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  fill({ loginUsername: 'dmeo', loginPassword: 'lumora-demo' });
  $('loginPassword').dispatchEvent(new InputEvent('input', { inputType: 'insertText' }));
  // Two seconds are well past the 500 ms of typing, so what holds the form back is only that the
  // password equals the one typed by hand.
  vi.advanceTimersByTime(2000);
  $('loginPassword').dispatchEvent(new Event('change'));
  expect(sent).toEqual([]);
  // Some managers tell of nothing but the change.
  fill({ loginPassword: 'filled in' });
  // The value now differs from the typed one, and no input event has told of it. The change alone
  // sends the form, without the wait of 800 ms.
  $('loginPassword').dispatchEvent(new Event('change'));
  await vi.waitFor(() => expect(sent).toHaveLength(1));
});

test('a number that is mended gets its code at once, and goes along to the next form', async () => {
  fakeServer({ 'send-sms.php': { success: true } });
  const button = $<HTMLButtonElement>('loginSendSmsBtn');
  fill({ loginPhone: '13800000001' });
  button.click();
  await vi.waitFor(() => expect(button.textContent).toBe('60s'));
  fill({ loginPhone: '13800000002' });
  // The countdown belongs to the number that got the code. The first differing input ends it, long
  // before the minute is over.
  $('loginPhone').dispatchEvent(new InputEvent('input'));
  expect([button.disabled, button.textContent]).toEqual([false, '获取验证码']);
  $('loginGoQuick').click();
  expect($('quickPhone').value).toBe('13800000002');
});

// The first and last rows have a password and get in through `login.php`. The quick registration
// has none: there the profile shows the same phone, so the session is already the user's.
test.each<[string, string, Record<string, string>, object]>([
  [
    'an account that was made',
    'registerForm',
    { registerUsername: '甲乙', registerPassword: '12345678', registerPassword2: '12345678' },
    { 'login.php': ANSWER },
  ],
  [
    'a quick registration that has signed the session in',
    'quickRegisterForm',
    {},
    { 'get-profile.php': { success: true, data: { phone: '13800000001' } } },
  ],
  [
    'a password that was set',
    'resetForm',
    { resetPassword: '12345678', resetPassword2: '12345678' },
    { 'login.php': ANSWER },
  ],
])('%s without an answer signs the user in', async (_, form, fields, server) => {
  // Gives the prefix of the field ids: `registerForm` becomes `register`, `quickRegisterForm`
  // becomes `quick`, and `resetForm` becomes `reset`, which leads to `quickPhone` and the like.
  const mode = form.replace(/(Register)?Form$/, '');
  fakeServer({
    'register.php': noNetwork,
    'reset-password.php': noNetwork,
    'app-state.php': { ...STATE, native_session: 'session-1' },
    ...server,
    'api/': { success: false },
  });
  $('loginAgreeCheck').checked = true;
  fill({ [`${mode}Phone`]: '13800000001', [`${mode}SmsCode`]: '123456', ...fields });
  $<HTMLFormElement>(form).dispatchEvent(new SubmitEvent('submit', { cancelable: true }));
  await vi.waitFor(() => expect(isOpen()).toBe(false));
  expect(window.LmrNativeAuth!.currentUser().id).toBe(1);
});

test('what the server refuses is no lost answer, and tries no password', async () => {
  // Status 409 is an answer, unlike `noNetwork` above, so the account was surely not made and the
  // message is shown as it came.
  const sent = fakeServer({
    'register.php': Response.json({ message: '该手机号已注册' }, { status: 409 }),
    'api/': { success: false },
  });
  $('loginAgreeCheck').checked = true;
  fill({ registerUsername: '甲乙', registerPassword: '12345678', registerPassword2: '12345678' });
  fill({ registerPhone: '13800000001', registerSmsCode: '123456' });
  $<HTMLFormElement>('registerForm').dispatchEvent(new SubmitEvent('submit', { cancelable: true }));
  await vi.waitFor(() => expect($('registerError').textContent).toBe('该手机号已注册'));
  expect(asked(sent, 'login.php')).toEqual([]);
});
