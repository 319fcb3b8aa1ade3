/*
 * Registers the endpoints through which members see each other, follow and block, and through
 * which staff change a member's level or promoter mark. Ids come from the query or the body, while
 * the acting member comes from the session user on the exchange. Follows and blocks go through the
 * shared `relations`, and staff changes are assigned to the account object that the lookup
 * returns. The two profile reads answer an unknown account with `ok: false`, whereas the writes
 * throw a `Refusal`.
 */
import { isAdmin, isOwner } from '../accounts';
import { type Exchange, Refusal } from '../exchange';
import type { Server } from '../server';

/**
 * Maps the group key of a request to the label that is stored as the account's level. Its keys are
 * also the list of groups that may be set at all.
 */
const GROUPS: Record<string, string> = { normal: '会员', editor: '编辑', admin: '管理员' };

/** A member's page as others see it: who they are, whom they follow, what staff may change. */
export function peopleRoutes({ on, accounts, relations }: Server): void {
  on.get('api/get-target-user-info.php', ({ query }) => {
    const account = accounts.byId(query.number('uid'));
    if (!account) return { ok: false, error: '用户不存在' };
    const { id, nickname, signature, avatar, level, isPromoter, promoterTitle, dmAllow } = account;
    const role = { is_promoter: isPromoter, promoter_title: promoterTitle };
    return {
      ok: true,
      data: { id, username: nickname, signature, avatar, level, ...role, dm_allow: dmAllow },
    };
  });

  on.get('api/get-user-info.php', ({ query }) => {
    const account = accounts.byId(query.number('user_id'));
    return account ? { ok: true, username: account.nickname, avatar: account.avatar } : { ok: false };
  });

  // Reads the relations anew on each call, so the toggle route gets the state after its own
  // change. For a guest `following` is false. The same value goes out under two names.
  const counts = ({ user }: Exchange, id: number) => {
    const followers = relations.followersOf(id);
    const following = user !== null && followers.includes(user.id);
    return {
      following_count: relations.followedBy(id).length,
      follower_count: followers.length,
      is_following: following,
      following,
    };
  };

  on.get('api/follow/counts.php', exchange => ({
    success: true,
    ...counts(exchange, exchange.query.number('user_id')),
  }));

  on.post('api/follow/toggle.php', exchange => {
    const { user, body } = exchange;
    const id = body.number('user_id');
    // This check has to come first, since the next line reads `user.id`.
    if (!user) throw new Refusal('请先登录', { reason: 'guest' });
    if (!accounts.byId(id) || id === user.id) throw new Refusal('不能关注', { reason: 'missing' });
    // The last argument is the wanted state, the opposite of the present one: a follower passes
    // false and stops following. Sending the same request twice therefore ends where it began.
    relations.follow(user.id, id, !relations.followersOf(id).includes(user.id));
    return { success: true, ...counts(exchange, id) };
  });

  on.get('api/follow/list.php', ({ query }) => {
    const id = query.number('user_id');
    const followers = query.text('kind') === 'followers';
    const ids = followers ? relations.followersOf(id) : relations.followedBy(id);
    const items = ids.map(other => {
      const { username, avatar } = accounts.card(other);
      return { id: other, username, avatar };
    });
    return { success: true, items, empty: followers ? '还没有粉丝' : '还没有关注的人' };
  });

  on.get('api/block-user.php', ({ query, user }) => {
    const other = query.number('target_user_id');
    const me = user?.id ?? 0;
    return {
      success: true,
      i_blocked: relations.hasBlocked(me, other),
      blocked_by: relations.hasBlocked(other, me),
    };
  });

  on.post('api/block-user.php', exchange => {
    const me = exchange.needUser().id;
    const other = exchange.body.number('blocked_user_id');
    if (other === me) throw new Refusal('不能拉黑自己');
    if (!accounts.byId(other)) throw new Refusal('用户不存在');
    // Any action other than `block` passes false and so asks to lift the block.
    relations.block(me, other, exchange.body.text('action') === 'block');
    return { success: true };
  });

  on.post('api/update-user-group.php', exchange => {
    const { body } = exchange;
    const group = body.text('user_group');
    const account = accounts.byId(body.number('user_id'));
    if (!isAdmin(exchange.needUser())) throw new Refusal('没有权限');
    // `Object.hasOwn` keeps inherited names such as `toString` from counting as groups. The
    // owner's level stays fixed here, even for an admin.
    if (!account || isOwner(account) || !Object.hasOwn(GROUPS, group)) throw new Refusal('无法修改');
    // Stores the label, not the key: `editor` sets the level to 编辑, and the message then reads
    // 已设为编辑.
    account.level = GROUPS[group]!;
    return { success: true, message: `已设为${account.level}` };
  });

  on.post('api/promoter-set.php', exchange => {
    const account = accounts.byId(exchange.body.number('user_id'));
    if (!isOwner(exchange.needUser())) throw new Refusal('没有权限');
    if (!account) throw new Refusal('用户不存在');
    // As with blocking, one word switches on and whatever else switches off.
    account.isPromoter = exchange.body.text('action') === 'set';
    return { success: true, message: account.isPromoter ? '已设为推荐官' : '已卸任' };
  });
}
