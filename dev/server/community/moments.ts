/*
 * Holds posts with their likes and comments, for reading, publishing and removal. New posts go to
 * the front of their list and new comments to the end of theirs, and no method sorts them later.
 * Threads are one level deep, which removal counts on. While no id has been given out, the
 * constructor sends the sample posts through the same publish and comment methods and then sets
 * their times back.
 */
import { FIRST_MEMBER, MEMBERS } from '../../library/members';
import { POSTS, type Post, type Remark } from '../../library/talk';
import type { Accounts } from '../accounts';
import { Refusal } from '../exchange';
import type { Library } from '../library/library';
import { shuffled } from '../shuffle';
import type { Store } from '../store';
import { hoursAgo, now } from '../times';

export interface Moment {
  id: number;
  userId: number;
  time: string;
  title: string;
  content: string;
  image: string;
  /** 0 without a work. */
  workId: number;
  /** The newest first. */
  likes: { userId: number; time: string }[];
}

export interface MomentComment {
  id: number;
  momentId: number;
  userId: number;
  time: string;
  content: string;
  image: string;
  /** Comment that it stands under, and whom it answers; 0 for one of its own. */
  parent: number;
  replyTo: number;
}

/** The members' posts with all that hangs on them. Ids of posts and comments come from one row. */
export class Moments {
  private readonly data: { nextId: number; moments: Moment[]; comments: MomentComment[] };

  constructor(
    store: Store,
    private readonly accounts: Accounts,
    private readonly library: Library,
  ) {
    this.data = store.part('moments', () => ({ nextId: 1, moments: [], comments: [] }));
    // publish puts each post in front, so POSTS is walked from its end and its first entry ends up
    // first.
    if (this.data.nextId === 1) for (const post of [...POSTS].reverse()) this.addSample(post);
  }

  /** The newest first. */
  get all(): readonly Moment[] {
    return this.data.moments;
  }

  /** In the order in which they came. */
  get comments(): readonly MomentComment[] {
    return this.data.comments;
  }

  /**
   * Throws where nothing is found, so callers need no check of their own; findComment leaves that
   * to them.
   */
  find(id: number): Moment {
    const moment = this.data.moments.find(entry => entry.id === id);
    if (!moment) throw new Refusal('动态不存在或已被删除');
    return moment;
  }

  findComment(id: number): MomentComment | undefined {
    return this.data.comments.find(comment => comment.id === id);
  }

  repliesTo(id: number): MomentComment[] {
    return this.data.comments.filter(({ parent }) => parent === id);
  }

  publish(fields: Pick<Moment, 'userId' | 'title' | 'content' | 'image' | 'workId'>): Moment {
    const moment = { id: this.data.nextId++, time: now(), likes: [], ...fields };
    this.data.moments.unshift(moment);
    return moment;
  }

  /** `answered` is the comment that it answers; answers to an answer hang under the same comment. */
  comment(
    fields: Pick<MomentComment, 'momentId' | 'userId' | 'content' | 'image'>,
    answered?: MomentComment,
  ): MomentComment {
    // If comment 3 stands on its own, an answer 5 to it gets parent 3; an answer to 5 gets parent
    // 3 too, while replyTo names the author of 5. The parent 0 of a top comment must fall through
    // to its id, which ?? would not do.
    const comment = {
      id: this.data.nextId++,
      time: now(),
      parent: answered?.parent || answered?.id || 0,
      replyTo: answered?.userId ?? 0,
      ...fields,
    };
    this.data.comments.push(comment);
    return comment;
  }

  remove(moment: Moment): void {
    this.data.moments = this.data.moments.filter(entry => entry !== moment);
    this.data.comments = this.data.comments.filter(({ momentId }) => momentId !== moment.id);
  }

  removeComment(comment: MomentComment): void {
    // Replies carry the id of the top comment, so removing that one takes its whole thread. No
    // comment has a reply as its parent, so removing a reply takes nothing else.
    this.data.comments = this.data.comments.filter(
      ({ id, parent }) => id !== comment.id && parent !== comment.id,
    );
  }

  private addSample(post: Post): void {
    const idOf = (name: string) => this.accounts.byName(name)!.id;
    // The image name reads nextId before publish raises it, so it holds the id that this post is
    // about to get.
    const moment = this.publish({
      userId: idOf(post.by),
      title: post.title ?? '',
      content: post.text,
      image: post.scene ? `/tu/scene/${post.scene}-${this.data.nextId}.webp` : '',
      workId: post.work ? this.library.titled(post.work).id : 0,
    });
    moment.time = hoursAgo(post.hours);
    const members = MEMBERS.map((_, index) => FIRST_MEMBER + index);
    // The likes are spread over the time since the post, so that none comes before it: 10 hours
    // and 3 likes give 2, 4 and 6 hours ago.
    moment.likes = shuffled(members, `likes ${moment.id}`)
      .slice(0, post.likes)
      .map((userId, index) => ({ userId, time: hoursAgo((post.hours * (index + 1)) / (post.likes + 2)) }));

    const say = ({ by, hours, text }: Remark, answered?: MomentComment) => {
      const comment = { momentId: moment.id, userId: idOf(by), content: text, image: '' };
      return Object.assign(this.comment(comment, answered), { time: hoursAgo(hours) });
    };
    for (const remark of post.comments ?? []) {
      const comment = say(remark);
      for (const reply of remark.replies ?? []) say(reply, comment);
    }
  }
}
