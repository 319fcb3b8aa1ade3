/**
 * What got no answer may have arrived, and a second try would publish it twice. So the viewer's own same text
 * counts as sent when it is new in the list.
 */
import { accountId } from '../kernel/account';
import { isViewer } from './moment-rules';
import { act, type Entry, Refused, read, readComments, rowsOf, toEntry } from './moments-api';

/** Of sends in doubt: the same texts that were there before them. */
const doubts = new Map<string, Set<number>>();

export async function sendOnce(
  place: string,
  text: string,
  list: () => Promise<Entry[]>,
  post: () => Promise<unknown>,
): Promise<void> {
  const same = async () =>
    (await list()).filter(({ userId, content }) => isViewer(userId) && content === text).map(({ id }) => id);
  const key = JSON.stringify([accountId(), place, text]);
  const before = await same();
  const known = doubts.get(key) ?? new Set(before);
  const hasArrived = (ids: number[]) => ids.some(id => !known.has(id));
  doubts.delete(key);
  if (hasArrived(before)) return;
  try {
    await post();
  } catch (error) {
    if (error instanceof Refused) throw error;
    if (hasArrived(await same().catch(() => []))) return;
    doubts.set(key, known);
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
  return sendOnce(`${moment_id} ${parent_id ?? 0}`, content, list, () => act('comment', { ...comment }));
}
