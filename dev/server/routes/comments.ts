/*
 * Keeps the comments and likes of works in two parts of the store, and changes both in place.
 * Threads are two levels deep: an answer to a reply is filed under the comment that began the
 * thread, with the name of whom it answers beside it. After a change, the handler answers with the
 * thread or the like state read anew.
 */
import { type Remark, WORK_COMMENTS } from '../../library/talk';
import { type Exchange, Refusal } from '../exchange';
import type { Server } from '../server';
import { hoursAgo, now, timeLabel } from '../times';

interface Comment {
  id: number;
  workId: number;
  userId: number;
  text: string;
  /**
   * Compared as a string when a thread is sorted, so its format must sort by date as text.
   */
  time: string;
  /** Id of the comment that it answers; 0 for one of its own. */
  parent: number;
  /** Name of whom it answers. */
  to: string;
}

/** Comments below a work, and its likes. */
export function commentRoutes({ on, library, accounts, store }: Server): void {
  const data = store.part('workComments', () => ({ nextId: 1, all: [] as Comment[] }));
  // Maps a work to the ids of the users who like it. A work may have no entry, so readers fall
  // back to an empty list.
  const likes = store.part('workLikes', (): Record<number, number[]> => ({}));

  const add = (comment: Omit<Comment, 'id'>) => {
    const added = { id: data.nextId++, ...comment };
    data.all.push(added);
    return added;
  };
  // Ids start at 1 and are not given twice, so this is true only before the first comment. It must
  // stand below add, which addSamples calls.
  if (data.nextId === 1) addSamples();

  function addSamples(): void {
    for (const [title, remarks] of Object.entries(WORK_COMMENTS)) {
      const workId = library.titled(title).id;
      // Each name in the samples must belong to an account, or reading its id throws.
      const post = ({ by, hours, text }: Remark, parent: number, to: string) =>
        add({ workId, userId: accounts.byName(by)!.id, text, time: hoursAgo(hours), parent, to });
      for (const remark of remarks) {
        // The comment goes in before its replies, which need its id as their parent.
        const { id } = post(remark, 0, '');
        for (const reply of remark.replies ?? []) post(reply, id, accounts.byName(remark.by)!.nickname);
      }
    }
  }

  // Read from the account at each request, whereas the name in a comment's "to" stays as it was
  // when written.
  const nameOf = ({ userId }: Comment) => accounts.card(userId).username;

  /** The newest comment first, its answers in the order in which they came. */
  const thread = (workId: number) => {
    const own = data.all.filter(comment => comment.workId === workId);
    // Works on a filtered copy, so sorting leaves "own" in the order of adding, on which the order
    // of the replies rests.
    const comments = own
      .filter(comment => !comment.parent)
      .sort((a, b) => (a.time < b.time ? 1 : -1))
      .map(comment => ({
        sjid: comment.id,
        uid: comment.userId,
        nicheng: nameOf(comment),
        time: timeLabel(comment.time),
        neirong: comment.text,
        replies: own
          .filter(({ parent }) => parent === comment.id)
          .map(reply => ({ nicheng: nameOf(reply), re_name: reply.to, neirong: reply.text })),
      }));
    // The count includes replies, so it can be larger than the number of comments listed.
    return { success: true, count: own.length, comments };
  };

  on.get('api/library/comments.php', ({ query }) => thread(query.number('id')));

  on.post('api/library/comments.php', exchange => {
    const { id: userId } = exchange.needUser();
    const { body } = exchange;
    const workId = body.number('id');
    const text = body.text('neirong').trim().slice(0, 1000);
    if (!library.text(workId)) throw new Refusal('作品不存在');
    if (!text) throw new Refusal('请写下评论');
    const parent = data.all.find(({ id }) => id === body.number('parent'));
    // A named parent must exist and lie under the same work. One that is not found has no workId,
    // so it is refused too.
    if (body.number('parent') && parent?.workId !== workId) throw new Refusal('这条评论已被删除');
    // An answer to comment 7 gets parent 7. An answer to reply 9, whose parent is 7, also gets 7,
    // while "to" names the writer of 9.
    add({
      workId,
      userId,
      text,
      time: now(),
      parent: parent?.parent || parent?.id || 0,
      to: parent ? nameOf(parent) : '',
    });
    return thread(workId);
  });

  const likeState = ({ user }: Exchange, workId: number) => {
    if (!library.text(workId)) throw new Refusal('作品不存在');
    const counts = library.countsOf(workId);
    return {
      success: true,
      liked: user !== null && (likes[workId] ?? []).includes(user.id),
      like_count: counts.like,
      fav_count: counts.fav,
    };
  };

  on.get('api/work-like-get.php', exchange => likeState(exchange, exchange.query.number('id')));

  on.post('api/work-like.php', exchange => {
    const user = exchange.needUser();
    const { body } = exchange;
    const workId = body.number('id');
    // This call also refuses an unknown work before anything is changed.
    const had = likeState(exchange, workId).liked;
    const action = body.text('action');
    // "toggle" turns the present state round, "set" follows the liked field, and any other action
    // counts as a like.
    const wanted = action === 'toggle' ? !had : action === 'set' ? body.flag('liked') : true;
    // List and count change together and only on a real change, so liking twice adds 1 once.
    if (wanted !== had) {
      const others = (likes[workId] ?? []).filter(id => id !== user.id);
      likes[workId] = wanted ? [...others, user.id] : others;
      library.countsOf(workId).like += wanted ? 1 : -1;
    }
    return likeState(exchange, workId);
  });
}
