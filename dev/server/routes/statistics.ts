/*
 * Records listening reports and turns them into totals, rankings, preferences and a daily log.
 * Everything about members is summed on request from the entries in `listening`, by member, by
 * range or by both; only the library's totals come from the texts themselves. Online time is not
 * measured but derived from listening time by a fixed factor. Other members' logs, the ranking and
 * the preferences are for admins.
 */
import { html } from '../../../src/kernel/html';
import { isAdmin } from '../accounts';
import { type Heard, sum, sumBy } from '../community/listening';
import { type Exchange, Refusal } from '../exchange';
import type { Server } from '../server';

/** The app is open somewhat longer than it sounds. */
const ONLINE = 1.4;

/** Listening times: of one member, of all in a ranking, and of the whole library. */
export function statisticsRoutes({ on, library, accounts, listening }: Server): void {
  on.post('api/report_listen.php', ({ body, user }) => {
    const workId = body.number('work_id');
    const seconds = body.number('seconds');
    // Reports from guests, for unknown works or without positive seconds are dropped, yet the
    // answer is still a success.
    if (user && library.text(workId) && seconds > 0) listening.add(user.id, workId, seconds);
    return { success: true };
  });

  // Pairs of user id and summed seconds. The place in this list is what `user-stats` gives out as
  // rank.
  const ranking = (range: string) => sumBy(listening.in(range), ({ userId }) => userId);

  on.get('api/user-stats.php', ({ query, user }) => {
    // A missing or zero id means the signed-in member.
    const id = query.number('user_id') || user?.id;
    if (!id) return { ok: false, error: '请先登录' };
    const range = query.text('range', 'all');
    const seconds = sum(listening.of(id, range));
    const order = query.flag('skip_rank') ? [] : ranking(range);
    // `findIndex` gives -1 when the member is not in the list or the ranking was skipped, so rank
    // 0 means unranked; the third pair gives 3.
    const rank = order.findIndex(([userId]) => userId === id) + 1;
    // One rank serves for both times, as a constant factor cannot change the order.
    return {
      ok: true,
      listening_seconds: seconds,
      online_seconds: Math.round(seconds * ONLINE),
      rank,
      online_rank: rank,
      total_users: accounts.all.length,
      stat_from: 'daily',
    };
  });

  on.get('api/user-ranking.php', ({ query, user }) => {
    if (!isAdmin(user)) return { ok: false, error: '没有权限' };
    const online = query.text('type') === 'online';
    const items = ranking(query.text('range', 'all')).map(([userId, seconds]) => ({
      user_id: userId,
      user_nickname: accounts.card(userId).username,
      ...(online ? { online_seconds: Math.round(seconds * ONLINE) } : { listening_seconds: seconds }),
    }));
    return { ok: true, items };
  });

  on.get('api/listen-pref.php', exchange => {
    if (!exchange.user) throw new Refusal('请先登录', { reason: 'unauth' });
    if (!isAdmin(exchange.user)) throw new Refusal('没有权限', { reason: 'forbidden' });
    const heard = listening.of(exchange.user.id);
    // The `dim` in the key tells a type from a genre of the same name.
    const items = (dim: string, nameOf: (entry: Heard) => string) =>
      sumBy(heard, nameOf).map(([name, seconds]) => ({ name, key: `${dim}:${name}`, seconds, dim }));
    // Each entry counts twice, once under the work's first type and once under its genre, so the
    // seconds of all items add up to more than was heard. The sort has to precede the filter
    // below, which keeps the first item of a name and thereby the larger one.
    const all = [
      ...items('type', ({ workId }) => library.text(workId)!.types[0] ?? '其他'),
      ...items('genre', ({ workId }) => library.text(workId)!.genre),
    ].sort((a, b) => b.seconds - a.seconds);
    // A type and a genre may go by one name.
    return { success: true, items: all.filter(item => item === all.find(({ name }) => name === item.name)) };
  });

  on.get('api/work-statistics.php', () => {
    // A total of 7384 seconds is given as 2 hours, 3 minutes and 4 seconds.
    const total = library.texts.reduce((seconds, { id }) => seconds + library.seconds(id), 0);
    return {
      success: true,
      work_count: library.texts.length,
      hours: Math.floor(total / 3600),
      minutes: Math.floor((total / 60) % 60),
      seconds: total % 60,
      total_seconds: total,
      stat_from: 'library',
    };
  });

  // Null means that the caller is no admin, which both handlers below turn into a refusal. An
  // admin whose member has heard nothing gets an empty list instead.
  const ofMember = ({ query, user }: Exchange) =>
    isAdmin(user) ? listening.of(query.number('user_id')) : null;

  on.get('api/user-behavior-dates.php', exchange => {
    const heard = ofMember(exchange);
    if (!heard) return { ok: false, error: '没有权限' };
    // Repeated days are dropped before the cut, so these are up to 14 different days, the latest
    // first.
    return { ok: true, dates: [...new Set(heard.map(({ day }) => day))].sort().reverse().slice(0, 14) };
  });

  on.get('api/user-behavior-log.php', exchange => {
    const heard = ofMember(exchange);
    if (!heard) return { ok: false, error: '没有权限' };
    const { query } = exchange;
    // Minutes are rounded up: 61 seconds show as 2, and even a short listen shows as 1.
    const lines = heard
      .filter(({ day }) => day === query.text('date'))
      .map(
        ({ workId, seconds }) =>
          html`<li>收听《${library.text(workId)?.title}》${Math.ceil(seconds / 60)}分钟</li>`,
      );
    const id = query.number('user_id');
    const link = html`<a class="ub-link" href="personal-home.php?uid=${id}">${accounts.card(id).username}</a>`;
    // A day without entries gives an empty text and not a lone link to the member.
    return { ok: true, html: lines.length ? html`<p>${link}</p><ul>${lines}</ul>`.text : '' };
  });
}
