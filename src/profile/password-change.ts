/** "更改密码": by the old password, or by a code to the bound phone; without a password only by the code. */

import { element } from '../kernel/element';
import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { askServer } from '../kernel/request/ask-server';
import { isCode, isPhone, requestCode } from '../native/account/code-button';
import { button, empty, field, messageLine, onTap, typedIn, write } from '../native/account/form-parts';
import { bindOverlay, closeOverlay, tellWhenAnswered } from '../native/layers/profile-pages';
import {
  answerTo,
  changeOnce,
  digitsOf,
  maskPhone,
  NO_PHONE,
  NOT_LOADED,
  type ProfileRow,
  postJson,
  postParts,
  profileNow,
  withProfile,
} from './profile-data';

/**
 * Sets a new password, proved by the old one or by a code sent to the bound phone. Opening the
 * page forgets the former state and loads the profile, which supplies the number and tells whether
 * there is a password at all. The choice between the two ways lives in bySms, which choose alone
 * sets and save reads. After a success the message stays for a moment before the page closes.
 */
const PAGE = 'profile-change-password';
const SHORTEST = 6;
/** Time to read that it has worked. */
const DONE_MS = 1200;

const change = (fields: object) => answerTo(postJson('api/change_password.php', fields));

export function bindPasswordChange(): void {
  const tell = messageLine('password-message');
  let bySms = false;
  let phone = '';
  /** Why no code can be sent. */
  let lack = NOT_LOADED;
  let hasPassword = true;
  // Kept so that forget can call off a closing that is still to come.
  let closing: ReturnType<typeof setTimeout>;

  function choose(sms: boolean): void {
    // An account without a password stays with the code even when choose(false) is called, as
    // reset does.
    bySms = sms || !hasPassword;
    const shown: Record<string, boolean> = {
      'old-password-group': !bySms,
      'pwd-sms-group': bySms,
      'password-alt-sms': !bySms,
      'password-alt-old': bySms && hasPassword,
    };
    for (const [id, on] of Object.entries(shown)) element(id)!.hidden = !on;
    tell('');
  }

  function reset(): void {
    empty('old-password', 'new-password', 'confirm-password', 'pwd-sms-code');
    choose(false);
  }

  function forget(): void {
    // Reopening the page within 1200 ms of a success would otherwise let the old timer close it
    // again.
    clearTimeout(closing);
    // Has to come before reset, whose call to choose reads hasPassword.
    [phone, lack, hasPassword] = ['', NOT_LOADED, true];
    reset();
    write('pwd-sms-phone-hint', '短信验证码');
  }

  function show(profile: ProfileRow | null): void {
    if (!profile) return write('pwd-sms-phone-hint', NOT_LOADED);
    [phone, lack, hasPassword] = [digitsOf(profile.phone), NO_PHONE, !profile.password_empty];
    // Run again because hasPassword may have changed. A way that the user picked while the profile
    // was loading is kept.
    choose(bySms);
    write('pwd-sms-phone-hint', phone.length === 11 ? `短信验证码  将发送到 ${maskPhone(phone)}` : NO_PHONE);
  }

  function sendCode(): void {
    if (!isPhone(phone)) return tell(lack);
    void requestCode(button('pwd-sms-btn'), {
      ask: () => postParts('api/send-sms.php', { phone, purpose: 'change_password' }),
      tell,
      report: reason => probe('change-password.send', { reason, key: 'sms' }),
    });
  }

  /** With the new password as the old one the server tells which it has, and changes nothing. */
  async function isInForce(password: string): Promise<boolean> {
    // Where there was no password before, having one now shows that the change took hold.
    if (!hasPassword) return !(await profileNow()).password_empty;
    return (await change({ old_password: password, new_password: password })).success === true;
  }

  async function save(): Promise<void> {
    // Taken exactly as the field holds it, so spaces at either end are part of the password.
    const wanted = field('new-password').value;
    const repeated = field('confirm-password').value;
    const sms_code = typedIn('pwd-sms-code');
    if (!wanted || !repeated) return tell('请填写新密码和确认密码');
    if (wanted !== repeated) return tell('两次输入的新密码不一致');
    if (wanted.length < SHORTEST) return tell(`密码长度至少为${SHORTEST}位`);
    if (bySms && !isCode(sms_code)) return tell('请输入6位短信验证码');
    // Spreading false adds nothing, so via and sms_code go along only when the code is the chosen
    // way.
    const fields = {
      old_password: field('old-password').value,
      new_password: wanted,
      ...(bySms && { via: 'sms', sms_code }),
    };
    const changed = await askServer({
      button: button('submit-password'),
      // The key names just the kind of change and leaves the password out.
      ask: () =>
        changeOnce(
          ['password'],
          () => change(fields),
          () => isInForce(wanted),
        ),
      tell: tellWhenAnswered(PAGE, tell),
      refused: '密码修改失败',
      failed: '发生错误，请重试',
      report: reason => probe('change-password.save', { reason, key: 'save' }),
    });
    if (!changed) return;
    // Also clears the message by way of choose, so the good news has to be told after it.
    reset();
    tell('密码修改成功', 'good');
    // The timer passes PAGE on to closeOverlay.
    closing = setTimeout(closeOverlay, DONE_MS, PAGE);
  }

  bindOverlay('change-password-link', PAGE, () => {
    forget();
    void withProfile(show);
  });
  onAccountChange(forget);
  onTap('passwordGoSms', () => choose(true));
  onTap('passwordGoOld', () => choose(false));
  onTap('pwd-sms-btn', sendCode);
  // Either form may be absent. Preventing the default keeps the browser from sending the form and
  // leaving the page.
  for (const id of ['password-verify-form', 'password-set-form']) {
    element(id)?.addEventListener('submit', event => {
      event.preventDefault();
      void save();
    });
  }
}
