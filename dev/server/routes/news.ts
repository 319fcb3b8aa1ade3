/*
 * Derives a member's news from the stored comments and likes at each request, so no list of
 * notifications has to be maintained. Each entry of `kinds` gathers one sort of news and gets a
 * route to list it and one to mark it read. Only the time of the last look is stored, in `seen`;
 * the counts compare it with the time of each item.
 */
import type { Exchange } from '../exchange';
import type { Server } from '../server';
import { now } from '../times';

interface News {
  /**
   * Kept beside the row for sorting and counting; only `row` is sent.
   */
  time: string;
  row: object;
}

/** What others did to a member's moments: comments, answers and likes. */
export function newsRoutes({ on, accounts, moments, store }: Server): void {
  /** When a member last looked, by kind and account id. */
  const seen = store.part(
    'newsSeen',
    (): Record<string, Record<number, string>> => ({ comment: {}, like: {} }),
  );

  const momentFields = (momentId: number) => {
    const { content, title, image } = moments.find(momentId);
    return { moment_id: momentId, moment_content: content || title, moment_image: image };
  };

  const kinds: Record<string, (me: number) => News[]> = {
    comment: me =>
      moments.comments
        .filter(({ userId, replyTo, momentId }) => {
          // A reply addressed to someone is news for that person alone, otherwise for the moment's
          // author. If C answers B under A's moment, B hears of it and A doesn't. One's own
          // comments are left out.
          const toMe = replyTo ? replyTo === me : moments.find(momentId).userId === me;
          return toMe && userId !== me;
        })
        .map(({ id, userId, content, parent, momentId, time }) => {
          const { username, avatar } = accounts.card(userId);
          const who = { commenter_id: userId, commenter_username: username, commenter_avatar: avatar };
          const comment = { comment_content: content, parent_comment_id: parent || null };
          return { time, row: { id, ...who, ...comment, ...momentFields(momentId), created_at: time } };
        }),
    like: me =>
      moments.all
        .filter(moment => moment.userId === me)
        .flatMap(moment => moment.likes.map(like => ({ ...like, momentId: moment.id })))
        .filter(({ userId }) => userId !== me)
        .map(({ userId, momentId, time }) => {
          const { username, avatar } = accounts.card(userId);
          const who = { liker_id: userId, liker_username: username, liker_avatar: avatar };
          return { time, row: { ...who, ...momentFields(momentId), created_at: time } };
        }),
  };

  // Times are compared as text. Someone who never looked has '', which sorts before any time, so
  // everything counts as new.
  const unseen = (kind: string, { id }: { id: number }) =>
    kinds[kind]!(id).filter(({ time }) => time > (seen[kind]![id] ?? '')).length;

  on.get('api/get-notification-counts.php', exchange => {
    const user = exchange.needUser();
    return { success: true, comment_count: unseen('comment', user), like_count: unseen('like', user) };
  });

  for (const [kind, list] of Object.entries(kinds)) {
    on.get(`api/get-${kind}-notifications.php`, (exchange: Exchange) => {
      // Newest first. The lists are built by `map`, so sorting in place leaves the stored comments
      // and likes in their order.
      const news = list(exchange.needUser().id).sort((a, b) => (a.time < b.time ? 1 : -1));
      const from = exchange.query.number('offset');
      // With 25 items, offset 10 and limit 10, `to` is 20 and `hasMore` is true; at offset 20 it
      // is 30 and false.
      const to = from + exchange.query.number('limit', 10);
      return {
        success: true,
        notifications: news.slice(from, to).map(({ row }) => row),
        hasMore: news.length > to,
      };
    });

    on.post(`api/mark-all-${kind}-notifications-read.php`, exchange => {
      // Only this marks news as seen; fetching the list doesn't. The value must sort as text with
      // the times of comments and likes.
      seen[kind]![exchange.needUser().id] = now();
      return { success: true };
    });
  }
}
