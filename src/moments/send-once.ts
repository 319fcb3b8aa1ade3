/**
 * What got no answer may have arrived, and a second try would publish it twice. So the list is asked, and the
 * viewer's own same text counts as sent when it is newer than all that the page knew before.
 */
import { accountId } from '../kernel/account';
import { rowsOf } from '../kernel/text/ragged';
import { parseTime } from '../kernel/text/relative-time';
import { isViewer } from './moment-rules';
import {
  aboutMoment,
  type Entry,
  newestId,
  publish,
  Refused,
  read,
  readComments,
  toEntry,
} from './moments-api';

/** A page that knows little tells yesterday's same text by its time, which may be that of another time zone. */
const RECENT_MS = 6 * 3_600_000;

/** A send without an answer that was not found in the list either. */
interface Doubt {
  newest: number;
  at: number;
}

const doubts = new Map<string, Doubt>();

/** A form sends its line ends as two characters. */
const plain = (text: string) => text.replaceAll('\r\n', '\n');

export async function sendOnce(
  kind: keyof typeof newestId,
  place: string,
  text: string,
  list: () => Promise<Entry[]>,
  post: () => Promise<unknown>,
): Promise<void> {
  const key = JSON.stringify([accountId(), place, text]);
  const earlier = doubts.get(key);
  const sent = earlier ?? { newest: newestId[kind], at: Date.now() };
  const isSent = ({ id, userId, content, time }: Entry) =>
    id > sent.newest &&
    isViewer(userId) &&
    plain(content) === plain(text) &&
    Number(parseTime(time)) > sent.at - RECENT_MS;
  const hasArrived = async () => (await list()).some(isSent);

  const isThere = earlier !== undefined && (await hasArrived());
  doubts.delete(key);
  if (isThere) return;
  try {
    await post();
  } catch (error) {
    if (error instanceof Refused) throw error;
    if (await hasArrived().catch(() => false)) return;
    doubts.set(key, sent);
    throw error;
  }
}

interface Comment {
  moment_id: number;
  content: string;
  image?: string;
  /** The comment that it answers. */
  parent_id?: number;
  reply_to_user_id?: number;
}

export function sendComment(comment: Comment): Promise<void> {
  const { moment_id, parent_id, content } = comment;
  const list = async () =>
    parent_id
      ? rowsOf((await read('moment-replies.php', { parent_id }))['replies']).map(toEntry)
      : readComments(moment_id);
  const post = () => aboutMoment(moment_id, publish('comment', { ...comment }));
  return sendOnce('comment', `${moment_id} ${parent_id ?? 0}`, content, list, post);
}
