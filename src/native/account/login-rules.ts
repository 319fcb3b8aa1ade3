/** What each form of the login dialog is called, accepts and sends. */
import { element } from '../../kernel/element';
import type { Fields } from '../../kernel/request/request';
import { isCode, isPhone } from './code-button';

/**
 * Describes the forms as tables and reads their fields, so that the code at work needs no case for
 * each form. `brokenRule` is asked first and names the first thing wrong; `fieldsOf` then gathers
 * what is sent. Both find a field by its mode and name and read the page anew at each call, so
 * nothing is kept between them.
 */
export type Mode = 'login' | 'register' | 'quick' | 'reset';
/**
 * Matters for 'login' only. The functions below ask just whether it is SMS, so they treat 'wx'
 * like 'password'.
 */
export type Way = 'password' | 'sms' | 'wx';

/**
 * `form` is an element's id. `submit` is written back on the button after an attempt; `refused` is
 * shown when an answer brings no message.
 */
interface Form {
  title: string;
  form: string;
  /** What its SMS codes are for. */
  purpose: string;
  path: string;
  submit: string;
  busy: string;
  refused: string;
}

export const FORMS: Record<Mode, Form> = {
  login: {
    title: '用户登录',
    form: 'loginForm',
    purpose: 'login',
    path: 'api/login.php',
    submit: '登录',
    busy: '登录中…',
    refused: '登录失败',
  },
  register: {
    title: '用户注册',
    form: 'registerForm',
    purpose: 'register',
    path: 'api/register.php',
    submit: '注册账号',
    busy: '注册中…',
    refused: '注册失败',
  },
  quick: {
    title: '快速注册',
    form: 'quickRegisterForm',
    purpose: 'register',
    path: 'api/register.php',
    submit: '快速注册',
    busy: '注册中…',
    refused: '注册失败',
  },
  reset: {
    title: '找回密码',
    form: 'resetForm',
    purpose: 'reset',
    path: 'api/reset-password.php',
    submit: '设置新密码',
    busy: '设置中…',
    refused: '找回失败',
  },
};
/**
 * In the order of the table above.
 */
export const MODES = Object.keys(FORMS) as Mode[];

/** The line of a form that tells what is wrong. */
export type Line = 'PhoneHint' | 'Error';

/**
 * `fits` is true when nothing is wrong; otherwise `text` appears on `line`.
 */
interface Rule {
  fits(mode: Mode): boolean;
  text: string;
  line: Line;
}

/** The fields of the login form are called "loginPhone", "loginPassword" and so on; so in every mode. */
export function part<T extends HTMLElement = HTMLInputElement>(mode: Mode, name: string): T | null {
  return element<T>(mode + name);
}

/** Empty for a field that the form doesn't have. */
const typed = (mode: Mode, name: string) =>
  (document.getElementById(mode + name) as HTMLInputElement | null)?.value ?? '';
/**
 * Passwords are read with `typed` instead, since spaces at their ends count.
 */
export const textIn = (mode: Mode, name: string) => typed(mode, name).trim();

const rule = (line: Line, text: string, fits: Rule['fits']): Rule => ({ line, text, fits });

/**
 * Also used alone, before a code is sent and when a number is carried to another form.
 */
export const PHONE = rule('PhoneHint', '号码不规范', mode => isPhone(textIn(mode, 'Phone')));
const CODE = rule('Error', '请输入6位短信验证码', mode => isCode(textIn(mode, 'SmsCode')));
const NAME = rule('Error', '请输入用户名', mode => textIn(mode, 'Username') !== '');
/**
 * One sentence for both fields. The length is not checked here, only where a password is set.
 */
const ACCOUNT = rule('Error', '请输入账号和密码', mode => NAME.fits(mode) && typed(mode, 'Password') !== '');
/**
 * Seven characters are refused, eight pass.
 */
const LENGTH = rule('Error', '密码必须8位及以上', mode => typed(mode, 'Password').length >= 8);
/**
 * Two empty fields are equal, so the lists need LENGTH as well, and ahead of it.
 */
const SAME = rule(
  'Error',
  '两次输入的密码不一致',
  mode => typed(mode, 'Password') === typed(mode, 'Password2'),
);

/** In the order in which they are told. */
const RULES: Record<Exclude<Mode, 'login'> | 'password' | 'sms', Rule[]> = {
  password: [ACCOUNT],
  sms: [PHONE, CODE],
  register: [NAME, LENGTH, SAME, PHONE, CODE],
  quick: [PHONE, CODE],
  reset: [PHONE, CODE, LENGTH, SAME],
};

/**
 * Tells one thing at a time: a reset with a good phone and code but seven characters stops at
 * LENGTH and doesn't reach SAME. Undefined means that all fit.
 */
export function brokenRule(mode: Mode, bySms: boolean): Rule | undefined {
  const rules = RULES[mode !== 'login' ? mode : bySms ? 'sms' : 'password'];
  return rules.find(({ fits }) => !fits(mode));
}

/**
 * Everything is read before the choice, which works because a field the form lacks reads as empty.
 */
export function fieldsOf(mode: Mode, bySms: boolean): Fields {
  const username = textIn(mode, 'Username');
  const password = typed(mode, 'Password');
  const byPhone = { phone: textIn(mode, 'Phone'), sms_code: textIn(mode, 'SmsCode') };
  const twice = { password, confirmPassword: typed(mode, 'Password2') };
  // An empty code is sent as null, not as an empty string.
  const invite_code = textIn(mode, 'InviteCode') || null;
  switch (mode) {
    case 'login':
      return bySms ? byPhone : { username, password };
    case 'register':
      return { username, ...twice, ...byPhone, email: '', invite_code };
    case 'quick':
      // Both registrations go to the same path; `quick` marks this one, which sends no name or
      // password.
      return { quick: 1, ...byPhone, invite_code };
    case 'reset':
      return { ...byPhone, ...twice };
  }
}
