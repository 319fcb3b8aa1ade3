/*
 * Ties WeChat names to accounts and signs members in by them. A consent leaves a grant under a
 * random ticket; the binding actions spend it with `take` and write the name to an account with
 * `tie`. If a phone number has several accounts, `bindPhone` notes the number in the grant, the
 * candidates route lists those accounts, and the same ticket comes back with the choice.
 */
import { randomBytes } from 'node:crypto';
import { type Account, givenName } from '../accounts';
import { type Exchange, Refusal } from '../exchange';
import type { Server } from '../server';
import { signInAnswer, WRONG_CODE } from './account';

interface Grant {
  wechat: string;
  /** Whose owner has shown the right code. */
  phone: string;
}

/** Signing in with WeChat, and tying a WeChat name to an account. */
export function wechatRoutes({ on, accounts, codes }: Server): void {
  /** Consents of WeChat users, by the ticket or code that stands for them. */
  const grants = new Map<string, Grant>();

  /** Stands in for WeChat itself: what it hands back to the shell after the user's consent. */
  on.post('dev/wechat', ({ body }) => {
    const wechat = body.text('name', '微信用户');
    const mode = body.text('mode', 'login');
    const account = accounts.byWechat(wechat);
    // A name that is already tied signs in at once and needs no grant.
    if (mode === 'login' && account) return { ok: true, session: accounts.signIn(account) };
    const ticket = randomBytes(12).toString('hex');
    grants.set(ticket, { wechat, phone: '' });
    // The same random string is called `ticket` when signing in and `code` in the other modes.
    return mode === 'login' ? { ok: false, needBind: true, ticket } : { ok: true, mode, code: ticket };
  });

  // A guest gets an answer too, with nothing bound. Spreading the name splits it by code points,
  // so an emoji in front is not cut in half; "Anna" becomes "A***".
  on.get('api/wx-bind-state.php', ({ user }) => ({
    success: true,
    bound: Boolean(user?.wechat),
    masked_wx: user?.wechat ? `${[...user.wechat][0]}***` : '',
    rebind_available: Boolean(user?.wechat && user.phone),
  }));

  on.post('api/wx-bind-candidates.php', ({ body }) => {
    // The number comes from the grant, where `bindPhone` puts it after a right code. One sent with
    // this request is not looked at.
    const phone = grants.get(body.text('ticket'))?.phone ?? '';
    const candidates = accounts
      .allByPhone(phone)
      .map(({ id, username }) => ({ candidate_id: id, username, phone_last4: phone.slice(-4) }));
    if (!candidates.length) throw new Refusal('无可选账号');
    return { success: true, candidates };
  });

  on.post('api/wx-bind.php', exchange => {
    const { body } = exchange;
    switch (body.text('action')) {
      case 'bind_phone':
        return bindPhone(exchange);
      case 'bind_loggedin':
        tie(exchange.needUser(), take(body.text('code')));
        return { success: true, ok: true, message: '绑定成功' };
      case 'rebind': {
        const user = exchange.needUser();
        const { phone } = user;
        // The number must be the account's own. It is compared first, so a wrong number does not
        // use up the code.
        if (body.text('phone') !== phone || !codes.take(phone, 'login', body.text('sms_code')))
          throw new Refusal(WRONG_CODE);
        tie(user, take(body.text('code')));
        return { success: true, ok: true, message: '换绑成功' };
      }
      case 'unbind':
        exchange.needUser().wechat = '';
        return { success: true, unbound: true };
      default:
        throw new Refusal('未知操作');
    }
  });

  /** One phone may have several accounts: then the user picks one and comes again with the same code. */
  function bindPhone({ body }: Exchange): object {
    const ticket = body.text('ticket');
    const grant = grantOf(ticket);
    const phone = body.text('phone').trim();
    // Only checks the code. It must stay usable, since the user may have to come back with a
    // chosen account.
    if (!codes.fits(phone, 'login', body.text('sms_code'))) throw new Refusal(WRONG_CODE);
    const owned = accounts.allByPhone(phone);
    // A single account is used without asking. With several, the id must be among those of this
    // phone, so no other account can be picked.
    const chosen = owned.length > 1 ? owned.find(({ id }) => id === body.number('candidate_id')) : owned[0];
    if (owned.length && !chosen) {
      grant.phone = phone;
      return { success: true, need_candidates: true };
    }
    // Spent only now that the account is settled.
    codes.take(phone, 'login', body.text('sms_code'));
    const account = chosen ?? accounts.create({ username: givenName(phone), phone });
    tie(account, take(ticket));
    return signInAnswer(accounts, account, '绑定成功');
  }

  function grantOf(ticket: string): Grant {
    const grant = grants.get(ticket);
    if (!grant) throw new Refusal('绑定已过期，请重新授权微信', { error: 'wx_bind_expired' });
    return grant;
  }

  // A ticket works once: the grant is gone even if `tie` refuses afterwards.
  function take(ticket: string): string {
    const { wechat } = grantOf(ticket);
    grants.delete(ticket);
    return wechat;
  }

  function tie(account: Account, wechat: string): void {
    const owner = accounts.byWechat(wechat);
    // One WeChat name belongs to one account at most. Tying it again to the same account passes.
    if (owner && owner !== account) throw new Refusal('该微信已绑定其他账号', { error: 'wx_bind_conflict' });
    account.wechat = wechat;
  }
}
