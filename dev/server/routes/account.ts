/*
 * Registers the handlers through which people sign in, register and change their account. A
 * handler reads its fields, throws a Refusal at the first check that fails, and changes the
 * account only after its checks have passed. One-time codes leave by the two send routes and are
 * used up by the handler that needs them, under the same address and purpose. Registration and
 * reset check the rest of the form before they use up a code. Each way of signing in ends in
 * signInAnswer, which opens the session.
 */
import { type Account, type Accounts, givenName, hashPassword, isAdmin, passwordFits } from '../accounts';
import { type Fields, Refusal } from '../exchange';
import type { Server } from '../server';

/**
 * Eleven digits: a 1, then 3 to 9, then nine more. 13800000001 passes, 12800000001 does not.
 */
const PHONE = /^1[3-9]\d{9}$/;
const EMAIL = /^[^@\s]+@[^@\s]+\.[^@\s]+$/;
export const WRONG_CODE = '验证码错误或已过期';

/** Sign-in, the signed-in user and the account settings. */
export function accountRoutes(server: Server): void {
  const { on, accounts, codes, uploads } = server;

  const signedIn = (account: Account, message?: string) => signInAnswer(accounts, account, message);
  // A code that fits is used up by this call, so a second call with it is refused. Place it after
  // the checks that can still turn the form down.
  const checkCode = (to: string, purpose: string, code: string) => {
    if (!codes.take(to, purpose, code)) throw new Refusal(WRONG_CODE);
  };
  /** Asked before another code is taken: a slip in one must not cost the other. */
  const needCode = (to: string, purpose: string, code: string) => {
    if (!codes.fits(to, purpose, code)) throw new Refusal(WRONG_CODE);
  };
  const freePhone = (phone: string) => {
    if (!PHONE.test(phone)) throw new Refusal('手机号格式不正确');
    if (accounts.byPhone(phone)) throw new Refusal('该手机号已注册');
  };
  const freeName = (name: string) => {
    // Spreading the name counts code points, so a rare character outside the basic plane counts as
    // one and not as two.
    if ([...name].length < 2 || [...name].length > 20) throw new Refusal('用户名需为2至20个字符');
    if (accounts.byName(name)) throw new Refusal('用户名已被占用');
  };

  // Guests get an answer too: logged_in is false, and native_session is missing because spreading
  // an absent user adds no field.
  on.get('api/app-state.php', ({ user, session, origin }) => ({
    success: true,
    user: user ? userRecord(user) : { logged_in: false },
    ...(user && { native_session: session }),
    sync_api_base: `${origin}/lumora/sync/api`,
  }));

  on.post('api/login.php', ({ body }) => {
    const phone = body.text('phone').trim();
    // A filled phone field decides the way in: a username and password in the same form are then
    // ignored.
    if (phone) {
      checkCode(phone, 'login', body.text('sms_code'));
      // Looked up only after the code was taken, so a wrong code gets the same answer whether or
      // not the phone has an account.
      const account = accounts.byPhone(phone);
      if (!account) throw new Refusal('该手机号尚未注册');
      return signedIn(account);
    }
    const name = body.text('username').trim();
    // The username field may also hold a phone number. If a name and a phone both match, the name
    // wins.
    const account = accounts.byName(name) ?? accounts.byPhone(name);
    if (!account || !passwordFits(account, body.text('password'))) throw new Refusal('用户名或密码错误');
    return signedIn(account);
  });

  on.post('api/logout.php', ({ session }) => {
    accounts.signOut(session);
    return { success: true };
  });

  on.post('api/register.php', ({ body }) => {
    const phone = body.text('phone').trim();
    freePhone(phone);
    const quick = body.flag('quick');
    // Quick sign-up asks for neither name nor password. The name is made from the phone and must
    // still be free; the password stays empty, which get-profile reports as password_empty.
    const username = quick ? givenName(phone) : body.text('username').trim();
    freeName(username);
    const password = quick ? '' : newPassword(body, 8);
    // The last check, because it uses the code up: a taken name or a mistyped password leaves the
    // code good for the next try.
    checkCode(phone, 'register', body.text('sms_code'));
    return signedIn(accounts.create({ username, phone, password }), '注册成功');
  });

  on.post('api/reset-password.php', ({ body }) => {
    const phone = body.text('phone').trim();
    const account = accounts.byPhone(phone);
    if (!account) throw new Refusal('该手机号尚未注册');
    // Runs before checkCode, so that two passwords that differ do not cost the code. The result is
    // already hashed and can be stored as it is.
    const password = newPassword(body, 8);
    checkCode(phone, 'reset', body.text('sms_code'));
    account.password = password;
    return signedIn(account, '密码已重置');
  });

  on.post('api/check-username.php', ({ body }) => {
    const name = body.text('username').trim();
    const available = [...name].length >= 2 && !accounts.byName(name);
    return { success: true, available, message: available ? '用户名可用' : '用户名不可用' };
  });

  on.post('api/send-sms.php', ({ body }) => {
    const phone = body.text('phone').trim();
    if (!PHONE.test(phone)) throw new Refusal('手机号格式不正确');
    // Only registration demands a free phone here. A login or a reset needs one that has an
    // account, and change-phone makes this check itself.
    if (body.text('purpose') === 'register') freePhone(phone);
    codes.send(phone, body.text('purpose'));
    return { success: true, message: '验证码已发送' };
  });

  on.get('api/get-profile.php', exchange => {
    // The username in this answer is the nickname, and of the password it tells only whether it is
    // empty.
    const { nickname, signature, phone, email, password, dmAllow } = exchange.needUser();
    return {
      success: true,
      data: { username: nickname, signature, phone, email, password_empty: !password, dm_allow: dmAllow },
    };
  });

  on.post('api/update-profile.php', exchange => {
    const user = exchange.needUser();
    const { body } = exchange;
    if (body.has('username')) {
      const name = body.text('username').trim();
      // An unchanged name skips the check, which could otherwise find it taken by this same
      // account.
      if (name !== user.nickname) freeName(name);
      // The sample accounts keep the names that people sign in with.
      if (user.username === user.nickname) user.username = name;
      // Set after the username, because the line above compares with the old nickname. The two
      // move together as long as they were equal.
      user.nickname = name;
    }
    if (body.has('signature')) user.signature = body.text('signature').trim().slice(0, 200);
    return { success: true, message: '已保存' };
  });

  on.post('api/upload_avatar.php', async exchange => {
    const user = exchange.needUser();
    // The picture is kept first. If that fails, the account still has its old avatar.
    user.avatar = await uploads.keep(exchange.files[0], 'image');
    return { success: true, status: 'success', avatarUrl: `/avatar/${user.avatar}`, message: '头像已更新' };
  });

  on.post('api/send-email-code.php', exchange => {
    const user = exchange.needUser();
    // The old address comes from the account and not from the form, so its code can go nowhere
    // else. An account without an address fails the check below.
    const old = exchange.body.text('purpose') === 'change_email_old';
    const email = old ? user.email : exchange.body.text('email').trim();
    if (!EMAIL.test(email)) throw new Refusal('邮箱格式不正确');
    codes.send(email, exchange.body.text('purpose'));
    return { success: true, message: '验证码已发送' };
  });

  on.post('api/change-email.php', exchange => {
    const user = exchange.needUser();
    const { body } = exchange;
    const email = body.text('email').trim();
    if (!EMAIL.test(email)) throw new Refusal('邮箱格式不正确');
    needCode(email, 'change_email', body.text('email_code'));
    // An account with an email proves the old address, one with only a phone proves that phone,
    // and one with neither needs the code of the new address alone.
    if (user.email) checkCode(user.email, 'change_email_old', body.text('old_email_code'));
    else if (user.phone) checkCode(user.phone, 'change_email', body.text('old_sms_code'));
    checkCode(email, 'change_email', body.text('email_code'));
    user.email = email;
    return { success: true, message: '邮箱已更换' };
  });

  on.post('api/change_password.php', exchange => {
    const user = exchange.needUser();
    const { body } = exchange;
    // The owner is proved by a code to the account's phone or by the old password. An account
    // without a password, as after quick sign-up, has no old one to give and may set its first.
    const bySms = body.text('via') === 'sms';
    if (bySms) checkCode(user.phone, 'change_password', body.text('sms_code'));
    else if (user.password && !passwordFits(user, body.text('old_password'))) throw new Refusal('原密码错误');
    if (body.text('new_password').length < 6) throw new Refusal('新密码至少6位');
    user.password = hashPassword(body.text('new_password'));
    return { success: true, message: '密码已修改' };
  });

  on.post('api/change-phone.php', exchange => {
    const user = exchange.needUser();
    const { body } = exchange;
    const phone = body.text('phone').trim();
    freePhone(phone);
    needCode(phone, 'change_phone', body.text('sms_code'));
    // An account that has no phone yet gives only the code of the new one.
    if (user.phone) checkCode(user.phone, 'change_phone_old', body.text('old_sms_code'));
    checkCode(phone, 'change_phone', body.text('sms_code'));
    user.phone = phone;
    return { success: true, message: '手机号已更换' };
  });

  on.post('api/update-privacy.php', exchange => {
    const dmAllow = exchange.body.text('dm_allow');
    if (dmAllow !== 'all' && dmAllow !== 'system') throw new Refusal('无效的设置', { detail: dmAllow });
    exchange.needUser().dmAllow = dmAllow;
    return { success: true, message: '已保存' };
  });

  on.post('api/delete-account.php', exchange => {
    const user = exchange.needUser();
    // The code must have gone to the account's own phone; the form cannot name another.
    checkCode(user.phone, 'delete_account', exchange.body.text('sms_code'));
    accounts.remove(user);
    return { success: true, message: '账号已注销' };
  });
}

/** What every road that signs someone in answers. */
export function signInAnswer(accounts: Accounts, account: Account, message = '登录成功') {
  // Building this answer is what signs the account in, so call it once and only after the last
  // check.
  return {
    success: true,
    message,
    native_session: accounts.signIn(account),
    data: { user_id: account.id, username: account.username, user_level: account.level },
  };
}

/**
 * Picks its fields by name, because the result goes to the phone as it is: phone number, email and
 * password hash stay behind.
 */
function userRecord(account: Account) {
  const { id, username, nickname, level, avatar, isPromoter, promoterTitle } = account;
  return {
    logged_in: true,
    id,
    username,
    nickname,
    level,
    avatar,
    avatar_url: `/avatar/${avatar}`,
    is_promoter: isPromoter,
    promoter_title: promoterTitle,
    can_view_site_stats: isAdmin(account),
  };
}

/**
 * Gives back a hash, not the typed text. With a shortest of 8, seven characters are refused at
 * once and eight go on to be compared with their repeat.
 */
function newPassword(body: Fields, shortest: number): string {
  const password = body.text('password');
  if (password.length < shortest) throw new Refusal(`密码至少${shortest}位`);
  if (password !== body.text('confirmPassword')) throw new Refusal('两次输入的密码不一致');
  return hashPassword(password);
}
