/** "更换手机号": a code to the old number, where there is one, and one to the new. */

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
  maskPhone,
  NO_PHONE,
  NOT_LOADED,
  type ProfileRow,
  postParts,
  profileNow,
  withProfile,
} from './profile-data';

/**
 * Replaces the bound phone number, proved by a code to the new number and, where one is bound, a
 * code to the old. Opening the page resets it, and the profile then fills bound and lack, which
 * decide whether an old code can be sent and whether save demands one. An account change clears
 * both. A successful save repaints the account and closes the page.
 */
const PAGE = 'profile-change-phone';

export function bindPhoneChange(): void {
  const tell = messageLine('change-phone-msg');
  let bound = '';
  /** Why no code can be sent. */
  let lack = NOT_LOADED;
  // Eleven digits count as a bound number; the empty string that reset leaves does not.
  const isBound = () => bound.length === 11;

  function reset(): void {
    empty('change-phone-old-sms', 'change-phone-input', 'change-phone-sms');
    tell('');
    [bound, lack] = ['', NOT_LOADED];
    write('change-phone-old-hint', '验证旧手机号');
  }

  function show(profile: ProfileRow | null): void {
    if (!profile) return tell(NOT_LOADED);
    // Once the profile is here, the reason for not sending changes from "not loaded" to "no
    // phone".
    [bound, lack] = [digitsOf(profile.phone), NO_PHONE];
    const hint = isBound() ? `验证旧手机号 ${maskPhone(bound)}` : '未绑定旧号，直接填写新号';
    write('change-phone-old-hint', hint);
  }

  // The key names both the button and the probe entry: "old-sms" leads to
  // change-phone-old-sms-btn. Only the new number comes with its input field, as the old one isn't
  // typed.
  function sendCode(key: string, phone: string, purpose: string, number?: HTMLInputElement): void {
    const question = {
      ask: () => postParts('api/send-sms.php', { phone, purpose }),
      tell,
      report: (reason: string) => probe('change-phone.send', { reason, key }),
    };
    void requestCode(button(`change-phone-${key}-btn`), question, number);
  }

  function sendOldCode(): void {
    // While bound is empty this tells lack, which is either of the two reasons.
    if (!isPhone(bound)) return tell(lack);
    sendCode('old-sms', bound, 'change_phone_old');
  }

  function sendNewCode(): void {
    const phone = typedIn('change-phone-input');
    if (!isPhone(phone)) return tell('号码不规范');
    sendCode('sms', phone, 'change_phone', field('change-phone-input'));
  }

  async function save(): Promise<void> {
    // All three values are read once, before the wait, so typing during the request changes
    // neither what is sent nor what is compared afterwards.
    const phone = typedIn('change-phone-input');
    const sms_code = typedIn('change-phone-sms');
    const old_sms_code = typedIn('change-phone-old-sms');
    if (!isPhone(phone)) return tell('号码不规范');
    if (!isCode(sms_code)) return tell('请输入6位短信验证码');
    // Without a bound number the old code isn't demanded, and the field goes out as it stands.
    if (isBound() && !isCode(old_sms_code)) return tell('请输入旧号验证码');
    const close = closeWhenAnswered(PAGE);
    const changed = await askServer({
      button: button('change-phone-submit'),
      // The check passes the profile's number through digitsOf, as show does, before comparing it
      // with the new one.
      ask: () =>
        changeOnce(
          ['phone', phone],
          () => postParts('api/change-phone.php', { phone, sms_code, old_sms_code }),
          async () => digitsOf((await profileNow()).phone) === phone,
        ),
      tell: tellWhenAnswered(PAGE, tell),
      refused: '更换失败',
      report: reason => probe('change-phone.save', { reason, key: 'save' }),
    });
    // After a refusal or failure the page stays open with what was typed.
    if (!changed) return;
    void paintAccount();
    close();
  }

  bindOverlay('btn-change-phone', PAGE, () => {
    reset();
    void withProfile(show);
  });
  onAccountChange(reset);
  onTap('change-phone-old-sms-btn', sendOldCode);
  onTap('change-phone-sms-btn', sendNewCode);
  onTap('change-phone-submit', () => void save());
}
