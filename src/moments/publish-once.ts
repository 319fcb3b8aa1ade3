/**
 * A moment or comment has arrived when the list holds the viewer's own same text, newer than all that the page knew
 * before.
 */
import { type Before, sendOnce } from '../kernel/request/send-once';
import { parseTime } from '../kernel/text/relative-time';
import { isViewer } from './moment-rules';
import {
  aboutMoment,
  type Entry,
  newestId,
  placeOf,
  publish,
  readComments,
  readReplies,
  toldOwn,
} from './moments-api';

/** A page that knows little tells yesterday's same text by its time, which may be that of another time zone. */
const RECENT_MS = 6 * 3_600_000;

/** A form sends its line ends as two characters. */
const plain = (text: string) => text.replaceAll('\r\n', '\n');

interface Publication {
  /** What it stands under or belongs to. */
  place: string;
  text: string;
  writtenAt: number;
  /** Those among which it will be. */
  list(): Promise<Entry[]>;
  post(): Promise<unknown>;
}

export function publishOnce(
  kind: keyof typeof newestId,
  { place, text, writtenAt, list, post }: Publication,
): Promise<unknown> {
  const isSent = ({ known, at }: Before<number>, { id, userId, content, time }: Entry) =>
    id > known &&
    isViewer(userId) &&
    plain(content) === plain(text) &&
    Number(parseTime(time)) > at - RECENT_MS;
  return sendOnce({
    what: [kind, place, text],
    known: newestId[kind],
    writtenAt,
    isSeen: before =>
      [...toldOwn[kind].values()].some(told => (told.place ?? place) === place && isSent(before, told)),
    post,
    find: async before => (await list()).find(entry => isSent(before, entry)) ?? null,
  });
}

interface Comment {
  moment_id: number;
  content: string;
  image?: string;
  /** The comment that it answers. */
  parent_id?: number;
  reply_to_user_id?: number;
}

export function sendComment(comment: Comment, writtenAt: number): Promise<unknown> {
  const { moment_id, parent_id, content: text } = comment;
  const place = placeOf(moment_id, parent_id);
  const list = async () =>
    parent_id ? ((await readReplies(moment_id, parent_id)) ?? []) : readComments(moment_id);
  const post = () => aboutMoment(moment_id, publish('comment', { ...comment }));
  return publishOnce('comment', { place, text, writtenAt, list, post });
}
