/*
 * Lets members store, list, hear and delete their own readings and offer them to a public square.
 * A take's status steers this: empty until it is offered, then pending, then approved or rejected
 * by an admin. The member routes search through `takesOf`, so another member's take counts as not
 * found. The square's feed and sound give out approved takes only.
 */
import { type Account, isAdmin } from '../accounts';
import type { Take } from '../community/takes';
import { type Exchange, Refusal } from '../exchange';
import { durationLabel } from '../library/library';
import type { Server } from '../server';

/**
 * The empty entry belongs to a take that was not offered. Both routes that look up a label get
 * there only with a filled status.
 */
const LABELS = { pending: '待审核', approved: '已通过', rejected: '未通过', '': '' };

/** Members' own readings, and the square that shows the best of them. */
export function takeRoutes(server: Server): void {
  const { on, library, accounts, takes, uploads, signedUrls } = server;

  // Keeps the order of `takes.all`. The has and audio routes rely on it when they use the first
  // match as the latest take.
  const takesOf = (user: Account) => takes.all.filter(take => take.userId === user.id);

  // The work's fields go in first, so that the take's own `id` and the longer `title` replace
  // them. The work must still be in the library, which the upload route checks before it stores a
  // take.
  const row = (take: Take) => {
    const work = library.row(library.text(take.workId)!);
    return {
      ...work,
      id: take.id,
      take_id: take.id,
      work_id: take.workId,
      title: `${work.title} · ${take.kind === 'follow' ? '跟读' : '朗读'}`,
      work_title: work.title,
      duration_label: durationLabel(take.seconds),
      created_at: take.time,
    };
  };

  // Callers may pass the bare result of a search: an undefined take ends in a refusal with their
  // own message.
  const sound = (take: Take | undefined, exchange: Exchange, missing: string) => {
    if (!take) throw new Refusal(missing);
    const what = { take_id: take.id, work_id: take.workId };
    return { success: true, ...signedUrls.sign(what, exchange), work_id: take.workId };
  };

  on.get('api/follow-read/list.php', exchange => {
    const { query } = exchange;
    const workId = query.number('work_id');
    // A `work_id` of 0 lifts the filter and lists the takes of all works.
    const own = takesOf(exchange.needUser()).filter(take => !workId || take.workId === workId);
    if (query.flag('ids_only')) return { success: true, ids: own.map(({ id }) => id) };
    // The presence of `fill` decides: with it, only the member's takes named there are sent, and
    // ids of other members add nothing.
    const wanted = query.has('fill') ? own.filter(({ id }) => query.ids('fill').includes(id)) : own;
    return { success: true, items: wanted.map(row) };
  });

  on.get('api/follow-read/has.php', ({ query, user }) => {
    // A guest is not refused here but gets 0 for both fields.
    const latest = user && takesOf(user).find(take => take.workId === query.number('work_id'));
    return { success: true, has: latest ? 1 : 0, latest_id: latest?.id ?? 0 };
  });

  on.get('api/follow-read/audio.php', exchange => {
    const { query } = exchange;
    const takeId = query.number('take_id');
    const own = takesOf(exchange.needUser()).filter(take => take.workId === query.number('work_id'));
    // Without a `take_id` the first take of the work is used. With one, the take must belong to
    // that work as well.
    return sound(takeId ? own.find(({ id }) => id === takeId) : own[0], exchange, '没有这首的录音');
  });

  on.post('api/follow-read/upload.php', async exchange => {
    const user = exchange.needUser();
    const { body, files } = exchange;
    const workId = body.number('work_id');
    if (!library.text(workId)) throw new Refusal('作品不存在');
    // Any `kind` but "aloud" is stored as "follow". The length is rounded to whole seconds, so
    // 2600 ms becomes 3.
    const take = takes.add({
      userId: user.id,
      workId,
      file: await uploads.keep(files[0], 'audio'),
      seconds: Math.round(body.number('duration_ms') / 1000),
      kind: body.text('kind') === 'aloud' ? 'aloud' : 'follow',
    });
    return { success: true, take_id: take.id, message: '已保存' };
  });

  on.post('api/follow-read/delete.php', exchange => {
    const take = takesOf(exchange.needUser()).find(({ id }) => id === exchange.body.number('take_id'));
    // A phone that got no answer asks again for what is already gone.
    if (take) takes.remove(take);
    return { success: true, message: '已删除' };
  });

  on.get('api/square/mine.php', exchange => {
    const offered = takesOf(exchange.needUser()).filter(take => take.status);
    const items = offered.map(({ id, status, reason }) => ({ take_id: id, status, reject_reason: reason }));
    return { success: true, items };
  });

  on.post('api/square/apply.php', exchange => {
    const take = takesOf(exchange.needUser()).find(({ id }) => id === exchange.body.number('take_id'));
    if (!take) throw new Refusal('录音不存在', { reason: 'none' });
    // A rejected take passes this check and may be offered again.
    if (take.status === 'pending' || take.status === 'approved') {
      throw new Refusal('这条录音已经投过稿了', { reason: 'dup', status: take.status });
    }
    take.status = 'pending';
    return { success: true, reason: 'ok', message: '已提交，等待审核', status: take.status };
  });

  on.get('api/square/feed.php', ({ query, origin }) => {
    const shown = takes.all.filter(take => take.status === 'approved');
    // A `limit` of 0 counts as none, and `per_page` applies instead.
    const perPage = query.number('limit') || query.number('per_page', 20);
    // Page 3 with 20 a page starts at 40; pages below 1 count as the first.
    const from = (Math.max(1, query.number('page', 1)) - 1) * perPage;
    const items = shown.slice(from, from + perPage).map(take => {
      const { title, cover_url } = row(take);
      const { username } = accounts.card(take.userId);
      const cover = `${origin}${cover_url}`;
      return { share_id: take.id, work_id: take.workId, title, cover_url: cover, username };
    });
    return { success: true, items, total: shown.length };
  });

  on.get('api/square/audio.php', exchange => {
    // A take that exists but is not approved gets the same refusal as an unknown one.
    const take = takes.find(exchange.query.number('share_id'));
    return sound(take?.status === 'approved' ? take : undefined, exchange, '还没有这首投稿');
  });

  on.get('api/square/applies.php', exchange => {
    if (!isAdmin(exchange.needUser())) throw new Refusal('没有权限');
    // Pending takes come first, and within each group the order stays as it was. The filter makes
    // a new array, so sorting leaves `takes.all` alone.
    const items = takes.all
      .filter(take => take.status)
      .sort((a, b) => Number(b.status === 'pending') - Number(a.status === 'pending'))
      .map(({ id, userId, workId, status }) => ({
        id,
        username: accounts.card(userId).username,
        work_title: library.text(workId)!.title,
        status,
        label: LABELS[status],
      }));
    return { success: true, items };
  });

  on.post('api/square/review.php', exchange => {
    const { body } = exchange;
    if (!isAdmin(exchange.needUser())) throw new Refusal('没有权限', { reason: 'forbidden' });
    const take = takes.find(body.number('share_id'));
    // Also catches an unknown id, whose status is undefined. A take that was decided once cannot
    // be decided again here.
    if (take?.status !== 'pending') throw new Refusal('这条申请已处理', { reason: 'gone' });
    // Anything but "ok" rejects.
    take.status = body.text('act') === 'ok' ? 'approved' : 'rejected';
    take.reason = take.status === 'rejected' ? body.text('reject_reason') : '';
    return { success: true, reason: take.status, message: LABELS[take.status] };
  });
}
