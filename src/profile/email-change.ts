/** "更换邮箱": a code to the old address, or to the phone where there is none, and one to the new. */

import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { askServer } from '../kernel/request/ask-server';
import { isCode, isPhone, requestCode } from '../native/account/code-button';
import { button, empty, field, messageLine, onTap, typedIn, write } from '../native/account/form-parts';
import { bindOverlay, closeWhenAnswered, tellWhenAnswered } from '../native/layers/profile-pages';
import { paintAccount } from './account-settings';
import {
  changeOnce,
  digitsOf,
  maskEmail,
  maskPhone,
  NO_PHONE,
  NOT_LOADED,
  type ProfileRow,
  postParts,
  profileNow,
  withProfile,
} from './profile-data';

/**
 * Moves the account to another mail address once a code proves the old contact and another proves
 * the new address. Opening the page resets it, and withProfile then hands the profile to show,
 * which fills the shared email, phone and lack. Sending the old code and saving both read these to
 * choose between mail and phone, so an account change wipes them. A successful save repaints the
 * account and closes the page.
 */
const PAGE = 'profile-change-email';
/**
 * The order matters: save takes the typed values apart as old code, new address, new code.
 */
const FIELDS = ['change-email-old-code', 'change-email-input', 'change-email-new-code'];

const isEmail = (text: string) => /^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(text);

export function bindEmailChange(): void {
  const tell = messageLine('change-email-msg');
  /** What the user can be asked through; empty where nothing usable is bound. */
  let email = '';
  let phone = '';
  /** Why no code can be sent. */
  let lack = NOT_LOADED;

  function paintOld(): void {
    const hint = email
      ? `验证旧邮箱 ${maskEmail(email)}`
      : phone
        ? `验证手机号 ${maskPhone(phone)}`
        : NO_PHONE;
    write('change-email-old-hint', hint);
    field('change-email-old-code').placeholder = email ? '旧邮箱验证码' : phone ? '手机验证码' : '验证码';
  }

  function reset(): void {
    empty(...FIELDS);
    tell('');
    // Until the next profile comes there is nothing to ask through, so sendOldCode answers
    // NOT_LOADED instead of using an earlier contact.
    [email, phone, lack] = ['', '', NOT_LOADED];
    write('change-email-old-hint', '验证旧邮箱');
  }

  function show(profile: ProfileRow | null): void {
    if (!profile) return tell(NOT_LOADED);
    const address = profile.email?.trim() ?? '';
    const digits = digitsOf(profile.phone);
    // A malformed address counts as none, which lets the phone take over.
    email = isEmail(address) ? address : '';
    phone = isPhone(digits) ? digits : '';
    // The profile is known from here on, so a missing contact now means that none is bound.
    lack = NO_PHONE;
    paintOld();
    if (!email && !phone) tell(NO_PHONE);
  }

  function sendOldCode(): void {
    if (!email && !phone) return tell(lack);
    // Mail goes first where both are bound. That request names only its purpose, while the SMS one
    // carries the number as well.
    const ask = email
      ? () => postParts('api/send-email-code.php', { purpose: 'change_email_old' })
      : () => postParts('api/send-sms.php', { phone, purpose: 'change_email' });
    const key = email ? 'old-mail' : 'old-sms';
    const report = (reason: string) => probe(`change-email.${key}`, { reason, key });
    void requestCode(button('change-email-old-code-btn'), { ask, tell, report });
  }

  function sendNewCode(): void {
    const address = typedIn('change-email-input');
    if (!isEmail(address)) return tell('请先填写新邮箱');
    const question = {
      ask: () => postParts('api/send-email-code.php', { email: address, purpose: 'change_email' }),
      tell,
      report: (reason: string) => probe('change-email.send', { reason, key: 'mail' }),
    };
    void requestCode(button('change-email-code-btn'), question, field('change-email-input'));
  }

  async function save(): Promise<void> {
    const [oldCode, address, newCode] = FIELDS.map(typedIn) as [string, string, string];
    if (!isEmail(address)) return tell('邮箱不规范');
    // One field takes either kind of old code; email decides which kind the user is asked for.
    if (!isCode(oldCode)) return tell(email ? '请输入旧邮箱验证码' : '请输入手机验证码');
    if (!isCode(newCode)) return tell('请输入新邮箱验证码');
    // The old code goes out under one name and the other stays empty: with a bound mail address it
    // is old_email_code, and old_sms_code is ''.
    const fields = {
      email: address,
      email_code: newCode,
      old_email_code: email ? oldCode : '',
      old_sms_code: email ? '' : oldCode,
    };
    const close = closeWhenAnswered(PAGE);
    const changed = await askServer({
      button: button('change-email-submit'),
      // The last function answers whether the change has taken hold, by comparing the profile's
      // address with the one sent.
      ask: () =>
        changeOnce(
          ['email', address],
          () => postParts('api/change-email.php', fields),
          async () => (await profileNow()).email === address,
        ),
      tell: tellWhenAnswered(PAGE, tell),
      refused: '更换失败',
      report: reason => probe('change-email.save', { reason, key: 'save' }),
    });
    if (!changed) return;
    void paintAccount();
    close();
  }

  bindOverlay('btn-change-email', PAGE, () => {
    reset();
    void withProfile(show);
  });
  onAccountChange(reset);
  onTap('change-email-old-code-btn', sendOldCode);
  onTap('change-email-code-btn', sendNewCode);
  onTap('change-email-submit', () => void save());
}
