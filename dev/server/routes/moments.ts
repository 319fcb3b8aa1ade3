/*
 * Serves the members' posts with their likes, comments and pictures. Most requests share one path
 * and name an action in the query; `act` looks it up in the table for reads or the one for writes
 * and adds `success` to its result. Writes take the member from the session, and then either ask
 * `relations` whether the author accepts them or ask `needRight` whether they may delete. Rows are
 * built afresh for each viewer, with counts taken from the stored likes and comments.
 */
import { html } from '../../../src/kernel/html';
import { type Account, isAdmin } from '../accounts';
import type { Moment, MomentComment } from '../community/moments';
import { type Exchange, Refusal, Reply } from '../exchange';
import type { Server } from '../server';
import { now } from '../times';

const PAGE = 10;
/**
 * In bytes: 5 × 1024 × 1024 = 5242880. A picture of exactly that size still passes.
 */
const LARGEST_PICTURE = 5 * 1024 * 1024;

type Action = (exchange: Exchange) => object;

/** The members' posts, their comments and likes. */
export function momentRoutes(server: Server): void {
  const { on, library, accounts, moments, relations, takes, uploads } = server;

  /** Who has published their own reading of the work is heard with it. */
  const readingOf = ({ userId, workId }: Moment) =>
    takes.all.find(take => take.status === 'approved' && take.userId === userId && take.workId === workId);

  // Missing links become plain values: no work gives an empty `track_title`, no approved reading
  // gives 0. For a guest the viewer's id is undefined, so `is_liked` is false.
  const momentRow = (moment: Moment, viewer: Account | null) => ({
    id: moment.id,
    ...accounts.card(moment.userId),
    title: moment.title,
    content: moment.content,
    image: moment.image,
    track_id: moment.workId,
    track_title: library.text(moment.workId)?.title ?? '',
    square_share_id: readingOf(moment)?.id ?? 0,
    like_count: moment.likes.length,
    comment_count: moments.comments.filter(({ momentId }) => momentId === moment.id).length,
    is_liked: moment.likes.some(like => like.userId === viewer?.id),
    created_at: moment.time,
  });

  const commentRow = ({ id, userId, content, image, time }: MomentComment) => ({
    id,
    ...accounts.card(userId),
    content,
    image,
    created_at: time,
  });

  const reads: Record<string, Action> = {
    list({ query, user }) {
      const author = query.number('user_id');
      const limit = query.number('limit', PAGE);
      // Pages count from 1 and lower numbers are raised to it: page 3 with a limit of 10 starts at
      // position 20.
      const from = (Math.max(1, query.number('page', 1)) - 1) * limit;
      // An author of 0 means no filter, so the list shows everyone's moments.
      const wanted = moments.all.filter(moment => !author || moment.userId === author);
      return { moments: wanted.slice(from, from + limit).map(moment => momentRow(moment, user)) };
    },
    user_list({ query, user }) {
      const own = moments.all.filter(moment => moment.userId === query.number('user_id'));
      return { moments: own.map(moment => momentRow(moment, user)) };
    },
    get_users() {
      // The set leaves each author once, in the order in which they first appear among the
      // moments.
      const authors = [...new Set(moments.all.map(moment => moment.userId))].map(id => accounts.card(id));
      return { users: authors.map(({ user_id, username, avatar }) => ({ id: user_id, username, avatar })) };
    },
    get_comments({ query }) {
      const own = moments.comments.filter(({ momentId }) => momentId === query.number('moment_id'));
      const comments = own
        .filter(({ parent }) => !parent)
        .map(comment => {
          // Only top comments are listed; each brings the number of its replies and the last one,
          // and `moment-replies` gives the rest. With no replies the spread below gets 0, which
          // adds no field.
          const replies = moments.repliesTo(comment.id).map(commentRow);
          return {
            ...commentRow(comment),
            reply_count: replies.length,
            ...(replies.length && { latest_reply: replies[replies.length - 1] }),
          };
        });
      return { comments };
    },
  };

  const writes: Record<string, Action> = {
    publish(exchange) {
      const { id: userId } = exchange.needUser();
      const { body } = exchange;
      // An unknown track becomes 0, so it counts as absent in the check below instead of causing
      // an error of its own.
      const workId = library.text(body.number('track_id'))?.id ?? 0;
      const content = body.text('content').trim().slice(0, 5000);
      const image = body.text('image');
      // Text, a work or a picture is enough by itself. A title isn't, as it is read only
      // afterwards.
      if (!content && !workId && !image) throw new Refusal('写点什么吧');
      const title = body.text('title').trim().slice(0, 50);
      return { id: moments.publish({ userId, title, content, image, workId }).id };
    },
    like(exchange) {
      const { id: userId } = exchange.needUser();
      const moment = moments.find(exchange.body.number('moment_id'));
      relations.needOpenEar(exchange, moment.userId, '点赞');
      // Liking is a toggle. If taking out the member's like changes nothing, there was none, and
      // one is added in front. Of 3 likes without theirs, 3 remain, so the result is 4; with
      // theirs, 2 remain and 2 is the result.
      const others = moment.likes.filter(like => like.userId !== userId);
      const liked = others.length === moment.likes.length;
      moment.likes = liked ? [{ userId, time: now() }, ...others] : others;
      return { is_liked: liked, like_count: moment.likes.length };
    },
    comment(exchange) {
      const { id: userId } = exchange.needUser();
      const { body } = exchange;
      const moment = moments.find(body.number('moment_id'));
      // Asked before anything is stored; a block by the moment's author ends the request here.
      relations.needOpenEar(exchange, moment.userId, '评论');
      const content = body.text('content').trim().slice(0, 500);
      if (!content) throw new Refusal('请输入评论内容');
      // No such parent makes this a top comment. A parent found under a different moment is
      // refused, so that a thread stays within one moment.
      const answered = moments.findComment(body.number('parent_id'));
      if (answered && answered.momentId !== moment.id) throw new Refusal('评论不存在或已被删除');
      moments.comment({ momentId: moment.id, userId, content, image: body.text('image') }, answered);
      return {};
    },
    delete(exchange) {
      const moment = moments.find(exchange.body.number('moment_id'));
      needRight(exchange.needUser(), moment.userId);
      moments.remove(moment);
      return {};
    },
    delete_comment(exchange) {
      const comment = moments.findComment(exchange.body.number('comment_id'));
      if (!comment) throw new Refusal('评论不存在或已被删除');
      // A comment may be removed by its writer, by the author of the moment it stands under, or by
      // an admin.
      needRight(exchange.needUser(), comment.userId, moments.find(comment.momentId).userId);
      moments.removeComment(comment);
      return {};
    },
  };

  // Turns a table into a handler. The action is read from the query for posts too, while their
  // data is in the body. `Object.hasOwn` keeps inherited names such as 'constructor' from passing
  // as actions.
  const act = (actions: Record<string, Action>) => (exchange: Exchange) => {
    const action = exchange.query.text('action');
    if (!Object.hasOwn(actions, action)) throw new Refusal('未知操作');
    return { success: true, ...actions[action]!(exchange) };
  };
  on.get('api/moments.php', act(reads));
  // With separate tables, a write asked for by GET is an unknown action.
  on.post('api/moments.php', act(writes));

  on.get('api/get-moment-detail.php', ({ query, user }) => {
    const moment = momentRow(moments.find(query.number('id')), user);
    // The level is sent under a second name beside `user_level`.
    return { success: true, moment: { ...moment, moment_user_level: moment.user_level } };
  });

  /** Where a copied link leads. */
  on.get('moment-detail.php', ({ query }) => {
    // The row is built for no viewer, as the page is the same for everyone. Its heading takes the
    // title, else the work's title, else the member's name.
    const { username, title, content, track_title } = momentRow(moments.find(query.number('id')), null);
    const page = html`<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">
      <title>${username}的动态</title><h1>${title || track_title || `${username}的动态`}</h1><p>${content}</p>
      <p><a href="./?tab=moments">打开 Lumora</a></p>`;
    return new Reply(page.text, { type: 'text/html; charset=utf-8' });
  });

  on.get('api/get-moment-likes.php', ({ query }) => ({
    success: true,
    likes: moments.find(query.number('moment_id')).likes.map(({ userId, time }) => ({
      ...accounts.card(userId),
      created_at: time,
    })),
  }));

  on.get('api/moment-replies.php', ({ query }) => ({
    success: true,
    replies: moments.repliesTo(query.number('parent_id')).map(commentRow),
  }));

  on.post('api/upload_moment_image.php', async exchange => {
    exchange.needUser();
    // A missing file has size 0 here and passes; it is then up to `uploads.keep`.
    if ((exchange.files[0]?.size ?? 0) > LARGEST_PICTURE) throw new Refusal('图片不能超过 5 MB');
    return { success: true, imageUrl: `/uploads/${await uploads.keep(exchange.files[0], 'image')}` };
  });
}

/** The owners, and those who look after the place. */
function needRight(user: Account, ...owners: number[]): void {
  // One match among the owners suffices; admins pass without any.
  if (!owners.includes(user.id) && !isAdmin(user)) throw new Refusal('没有权限');
}
