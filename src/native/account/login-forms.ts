/** The forms of the login dialog at work: what is shown, what is sent, and what becomes of the answer. */
import { element } from '../../kernel/element';
import { nativePlugin } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { Fields, ServerAnswer } from '../../kernel/request/request';
import { sendOnce } from '../../kernel/request/send-once';
import type { AnswerError } from '../native-config';
import { requestCode } from './code-button';
import { ask, letIn } from './let-in';
import {
  brokenRule,
  FORMS,
  fieldsOf,
  type Line,
  MODES,
  type Mode,
  PHONE,
  part,
  textIn,
  type Way,
} from './login-rules';
import type { LoginVeil } from './login-veil';
import type { SignInAnswer } from './user-record';

/** The dialog around the forms. */
export interface FormsHost {
  veil: LoginVeil;
  /**
   * Asked only before reports; whether an answer is still wanted is decided by `busy`.
   */
  isOpen(): boolean;
  /** Another form or way is shown. */
  changed(): void;
  /** Somebody is signed in. */
  done(answer: SignInAnswer): void;
}

export interface LoginForms {
  way(): Way;
  setMode(mode: Mode): void;
  setWay(way: Way): void;
  focusFirst(): void;
  clearMessages(): void;
  /** As the dialog opens: empty, signing in by SMS. */
  reset(): void;
  /**
   * Doesn't ask for the agreement to the terms; the caller does that first. Refusals and failed
   * requests are shown in the form, not thrown.
   */
  submit(mode: Mode): Promise<void>;
  sendCode(mode: Mode): Promise<void>;
  checkUsername(): Promise<void>;
  pasteInvite(mode: Mode): Promise<void>;
}

const NO_NETWORK = '网络连接失败，请检查网络后重试';
/** What is shown in one way of signing in only. */
const WAYS: Record<string, Way> = {
  loginAccountGroup: 'password',
  loginPasswordGroup: 'password',
  loginPhoneGroup: 'sms',
  loginSmsCodeGroup: 'sms',
  loginWxRow: 'wx',
};

/**
 * An error without a status, or with 0, counts as a lost connection. Status 502 with a truthy
 * `nBody` gives "HTTP 502"; otherwise the error's own message is used.
 */
function sentence({ httpStatus, nBody, message }: Partial<AnswerError>): string {
  if (!httpStatus) return NO_NETWORK;
  return nBody && httpStatus >= 400 ? `HTTP ${httpStatus}` : message!;
}

/** A failure is an answer too, with the sentence to show. */
const settled = <T extends ServerAnswer>(asking: Promise<T>): Promise<T & { failed?: boolean }> =>
  asking.catch(error => ({ failed: true, message: sentence(error) }) as T & { failed: boolean });

/**
 * Doesn't reject when the request fails, so callers have to look at `failed`.
 */
const post = <T extends ServerAnswer>(path: string, fields: Fields) => settled(ask<T>(path, fields));

/** A second registration would be refused, for the phone has an account since the first. */
function enterOnce(mode: Mode, fields: Fields): Promise<SignInAnswer> {
  const { path } = FORMS[mode];
  // Signing in may be repeated freely. The other modes, a new password included, go through
  // `sendOnce`, told apart by mode and phone.
  if (mode === 'login') return ask(path, fields);
  return sendOnce({
    what: [mode, String(fields['phone'])],
    known: null,
    post: () => ask<SignInAnswer>(path, fields),
    find: () => letIn(fields),
  });
}

/**
 * Pages differ in what they contain, so an absent element is passed over.
 */
function show(id: string, shown: boolean): void {
  const found = element(id);
  if (found) found.hidden = !shown;
}

/**
 * Set as text, so markup in a server's message is shown and not interpreted.
 */
function say(mode: Mode, line: Line, message: string): void {
  const target = part(mode, line);
  if (target) target.textContent = message;
}

/**
 * Clears the hidden forms as well. The hint on the user name is not among these lines; `reset`
 * empties it separately.
 */
function clearMessages(): void {
  for (const mode of MODES) {
    say(mode, 'Error', '');
    say(mode, 'PhoneHint', '');
  }
}

function sayName(message: string, tone: 'bad' | 'wait' | 'good' = 'bad'): void {
  const hint = element('registerUsernameHint')!;
  hint.textContent = message;
  hint.dataset['tone'] = tone;
}

/**
 * Only informs: `submit` doesn't look at the outcome. An empty name is answered without a request.
 */
async function checkUsername(): Promise<void> {
  const username = textIn('register', 'Username');
  if (!username) return sayName('请输入用户名');
  sayName('正在验证…', 'wait');
  interface Answer extends ServerAnswer {
    available?: boolean;
  }
  const answer = await post<Answer>('api/check-username.php', { username });
  if (answer.failed) sayName('验证失败，请重试');
  else if (answer.available) sayName('用户名可用', 'good');
  else sayName(answer.message || '用户名已存在');
}

/**
 * Prefers the native plugin. The browser's clipboard may refuse, and that rejection is left to
 * `pasteInvite`.
 */
async function readClipboard(): Promise<string> {
  const plugin = nativePlugin('Clipboard', 'read');
  if (!plugin) return navigator.clipboard.readText();
  const { value, text } = await plugin.read();
  return value || text || '';
}

async function pasteInvite(mode: Mode): Promise<void> {
  const field = part(mode, 'InviteCode')!;
  try {
    field.value = (await readClipboard()).trim();
    // Setting a value from a script fires no event, so listeners on the field would miss the
    // pasted code.
    field.dispatchEvent(new Event('input', { bubbles: true }));
  } catch {
    // With the field focused, the user can paste or type by hand.
    field.focus();
    probe('register.invite-paste', { reason: 'no-clip', key: field.id });
  }
}

export function createLoginForms(host: FormsHost): LoginForms {
  let mode: Mode = 'login';
  let way: Way = 'sms';
  // Belongs to the latest code sent, whichever form it was for.
  let stopCountdown: (() => void) | null = null;
  /** The sign-ins under way, and what gives their button back. Both registrations count as one. */
  const busy = new Map<string, () => void>();

  // Derives everything shown from `mode` and `way`, so it can be repeated at will. Whoever changes
  // either must call it. The host is told last, when the parts to be measured are already shown or
  // hidden.
  function paint(): void {
    const login = mode === 'login';
    element('loginModalTitle')!.textContent = FORMS[mode].title;
    const fillsScreen = mode === 'register';
    element('loginModal')!.classList.toggle('is-register', fillsScreen);
    document.querySelector('.login-box')!.classList.toggle('lmr-bar-layer', fillsScreen);
    window.LmrStatusBar?.sync();
    for (const other of MODES) show(FORMS[other].form, other === mode);
    show('loginTabs', login);
    for (const tab of document.querySelectorAll<HTMLElement>('#loginTabs [data-login-way]')) {
      const chosen = tab.dataset['loginWay'] === way;
      tab.classList.toggle('is-active', chosen);
      tab.setAttribute('aria-selected', String(chosen));
    }
    for (const [id, its] of Object.entries(WAYS)) {
      show(id, its === way);
      // A field that nobody sees must not hold the form back.
      const field = element(id)?.querySelector('input');
      if (field) field.required = its === way;
    }
    show('loginActionRow', way !== 'wx');
    show('loginAltRow', login && way !== 'wx');
    // Links that some pages have in place of the tabs.
    for (const [id, its] of Object.entries({ loginGoSms: 'sms', loginGoPassword: 'password' })) {
      const link = document.getElementById(id);
      // By SMS, true === true hides the link to SMS and false === true shows the one to the
      // password; in the other ways it is the reverse.
      if (link) link.hidden = (its === 'sms') === (way === 'sms');
    }
    show('loginGoRegister', login || mode === 'quick');
    show('loginFooterLoginLine', mode === 'register' || mode === 'reset');
    host.changed();
  }

  // Choosing the same way again leaves a running countdown alone.
  function setWay(next: Way): void {
    if (next !== way) stopCountdown?.();
    way = next;
    paint();
  }

  function setMode(next: Mode): void {
    // Who has no account yet, or one after all, need not type the number again.
    const phone = part(next, 'Phone');
    // Must come before `mode` changes, as it reads the number from the form being left. A number
    // already typed in the next form is kept.
    if (phone && !phone.value && PHONE.fits(mode)) phone.value = textIn(mode, 'Phone');
    mode = next;
    // Going to 'login' keeps the old way, so a caller that wants a certain one sets it afterwards.
    if (next !== 'login') way = 'password';
    paint();
  }

  // Registration and sign-in by password start at the name; SMS sign-in, quick registration and
  // reset start at the phone. The way 'wx' focuses nothing.
  function focusFirst(): void {
    const byName = mode === 'register' || (mode === 'login' && way === 'password');
    if (mode !== 'login' || way !== 'wx') part(mode, byName ? 'Username' : 'Phone')?.focus();
  }

  function reset(): void {
    clearMessages();
    sayName('');
    for (const { form } of Object.values(FORMS)) element<HTMLFormElement>(form)?.reset();
    stopCountdown?.();
    // Each of these deletes its own entry, which a Map allows while it is being walked.
    for (const giveUp of busy.values()) giveUp();
    mode = 'login';
    way = 'sms';
    paint();
  }

  // The first report goes out even if the dialog was closed; the others only while the form that
  // failed is still in front.
  function reportFailure(of: Mode, reason: 'fail' | 'http', message: string): void {
    if (of === 'login') probe('login.submit', { reason, n: 0, empty: 1, key: 'submit' });
    if (!host.isOpen() || of !== mode) return;
    if (of === 'login' && way === 'sms') probe('sms-login.enter', { reason: message, key: 'enter' });
    if (of === 'reset') probe('sms-reset.set', { reason: message, key: 'set' });
  }

  async function enter(of: Mode, answer: SignInAnswer, isWanted: () => boolean): Promise<void> {
    if (of === 'quick') probe('register.quick', { reason: 'ok', key: 'quick' });
    probe('login.submit', { reason: 'ok', n: 1, empty: 0, key: 'submit' });
    // `isWanted` is passed along because the user may close the dialog during this wait too.
    // `done` hides the dialog, and the reset that follows gives the button back.
    if (await window.LmrNativeAuth!.handleLoginResult(answer, isWanted)) host.done(answer);
    else if (isWanted()) say(of, 'Error', '登录成功但未能同步会话，请重试');
  }

  async function submit(of: Mode): Promise<void> {
    // 'quick' and 'register' both become 'register', so neither can be sent while the other is
    // under way.
    const group = of === 'quick' ? 'register' : of;
    if (busy.has(group)) return;
    clearMessages();
    // Held from here on, so that the check and the fields sent agree on the way.
    const bySms = way === 'sms';
    const broken = brokenRule(of, bySms);
    if (broken) {
      say(of, broken.line, broken.text);
      // Nothing is sent, so no answer will come to take the veil away.
      host.veil.hide();
      return;
    }

    const { form, submit: label, busy: busyLabel, refused } = FORMS[of];
    const button = element(form)!.querySelector<HTMLButtonElement>('[type=submit]')!;
    // Doubles as the mark of this one attempt. If the dialog is closed and a second attempt
    // starts, the map holds that attempt's `rest`, and the first answer no longer matches.
    const rest = () => {
      busy.delete(group);
      button.disabled = false;
      button.textContent = label;
    };
    // The dialog may be closed, and even open again, before the answer comes.
    const isWanted = () => busy.get(group) === rest;
    busy.set(group, rest);
    button.disabled = true;
    button.textContent = busyLabel;
    if (of === 'login') host.veil.show();
    try {
      const answer = await settled(enterOnce(of, fieldsOf(of, bySms)));
      // Goes on even when the dialog was closed; `enter` passes that question to
      // `handleLoginResult`. The `await` keeps the button busy until the session is settled, since
      // `finally` would otherwise run at once.
      if (answer.success) return await enter(of, answer, isWanted);
      if (!isWanted()) return;
      const message = answer.message || refused;
      say(of, 'Error', message);
      reportFailure(of, answer.failed ? 'http' : 'fail', message);
    } finally {
      // After a reset, button and veil may already belong to a newer attempt, which must keep
      // them.
      if (isWanted()) {
        host.veil.hide();
        rest();
      }
    }
  }

  async function sendCode(of: Mode): Promise<void> {
    say(of, 'Error', '');
    say(of, 'PhoneHint', '');
    if (!PHONE.fits(of)) return say(of, 'PhoneHint', PHONE.text);
    const { purpose } = FORMS[of];
    const question = {
      ask: () => post('api/send-sms.php', { phone: textIn(of, 'Phone'), purpose }),
      tell: (message: string) => say(of, 'PhoneHint', message),
      report() {
        // Registration and quick registration share this purpose, so neither is reported.
        if (!host.isOpen() || of !== mode || purpose === 'register') return;
        // Takes the sentence from the page, so it reports what the hint says at that moment.
        probe(`sms-${of}.send`, { reason: part(of, 'PhoneHint')!.textContent, key: 'send' });
      },
    };
    const started = await requestCode(
      part<HTMLButtonElement>(of, 'SendSmsBtn')!,
      question,
      part(of, 'Phone')!,
    );
    if (!started) return;
    // The old countdown has to stop before its handle is overwritten, for nothing could stop it
    // afterwards.
    stopCountdown?.();
    stopCountdown = started;
  }

  return {
    // A function, because a plain value would stay what it was at creation.
    way: () => way,
    setMode,
    setWay,
    focusFirst,
    clearMessages,
    reset,
    submit,
    sendCode,
    checkUsername,
    pasteInvite,
  };
}
