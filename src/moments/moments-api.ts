/** The records of moments, and the requests that the feed, a moment's page and the personal homes make. */

import { onAccountChange } from '../kernel/page-events';
import { abortError } from '../kernel/request/abort-fetch';
import { sentenceOf } from '../kernel/request/message-of';
import { encodeFields, type Fields } from '../kernel/request/request';
import { Refusal, switchOnce } from '../kernel/request/send-once';
import { upload } from '../kernel/request/upload';
import { flagOf, rowsOf, textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';
import type { PageAnswer } from '../lanes/page-answer';
import { type AskOptions, ask, type Outcome, read as readOutcome } from '../messages/message-api';
import { isViewer } from './moment-rules';

export type Raw = Record<string, unknown>;

export interface Person {
  userId: number;
  name: string;
  avatar: string;
  level: string;
}

/** What somebody wrote or did, and when. */
export interface Entry extends Person {
  id: number;
  content: string;
  image: string;
  time: unknown;
}

export interface Moment extends Entry {
  title: string;
  /** `shareId` above 0: a member's reading of the work. */
  work: { id: number; title: string; shareId: number } | null;
  likes: Likes;
  commentCount: number;
}

export interface MomentComment extends Entry {
  replyCount: number;
  latestReply: Entry | null;
}

export interface Likes {
  mine: boolean;
  count: number;
}

/** The message is the server's own sentence, or empty. */
export class Refused extends Refusal {
  constructor(readonly answer: Raw) {
    super(textOf(answer['error']) || textOf(answer['message']));
  }
}

export class BadAnswer extends Error {
  constructor(readonly facts: { http: number; bodyHead: string }) {
    super('服务器响应异常');
  }
}

const READ_MS = 12_000;
/** For a picture on its way this is the longest pause, not the whole time. */
const WRITE_MS = 60_000;

/** The server's own sentence, never the browser's. */
export const reasonOf = (error: unknown, refused: string, failed = refused) =>
  error instanceof Refused ? sentenceOf(error, refused) : failed;

export function toEntry(raw: Raw): Entry {
  return {
    id: wholeNumber(raw['id']),
    userId: wholeNumber(raw['user_id']),
    name: textOf(raw['username']) || '用户',
    avatar: textOf(raw['avatar']),
    level: textOf(raw['moment_user_level'] || raw['user_level'] || raw['userLevel']).trim(),
    content: textOf(raw['content']),
    image: textOf(raw['image']),
    time: raw['created_at'],
  };
}

const toLikes = (raw: Raw): Likes => ({
  mine: flagOf(raw['is_liked']),
  count: wholeNumber(raw['like_count']),
});

export function toMoment(raw: Raw): Moment {
  const work = {
    id: wholeNumber(raw['track_id']),
    title: textOf(raw['track_title']),
    shareId: wholeNumber(raw['square_share_id']),
  };
  return {
    ...toEntry(raw),
    title: textOf(raw['title']),
    work: work.id && work.title ? work : null,
    likes: toLikes(raw),
    commentCount: wholeNumber(raw['comment_count']),
  };
}

/** The greatest ids that the page was told of. Whatever is published later gets a greater one. */
export const newestId = { moment: 0, comment: 0 };

type Told = Entry & { place?: string };

/** The viewer's own that the page was told of, by id. Comments also tell where they stand. */
export const toldOwn = { moment: new Map<number, Told>(), comment: new Map<number, Told>() };

export const placeOf = (momentId: number, parentId = 0) => `${momentId} ${parentId}`;

function hear(kind: keyof typeof newestId, entries: Entry[], place?: string): void {
  for (const entry of entries) {
    newestId[kind] = Math.max(newestId[kind], entry.id);
    if (isViewer(entry.userId)) toldOwn[kind].set(entry.id, { ...entry, place });
  }
}

/** Stored lists may still hold moments that were deleted since. */
export function momentsOf(answer: Raw): Moment[] {
  const moments = rowsOf(answer['moments']).map(toMoment);
  hear('moment', moments);
  return moments.filter(({ id }) => id && !window.LmrDeletedMomentIds?.[id]);
}

/** Each generation of endpoints has its own word for yes, and those that count and list followers have none. */
function agrees(answer: Raw): boolean {
  const word = answer['success'] ?? answer['ok'];
  if (word !== undefined) return word === true;
  return answer['status'] === 'success' || 'follower_count' in answer || 'items' in answer;
}

async function request(path: string, options: AskOptions): Promise<Raw> {
  const outcome = await ask(`api/${path}`, options);
  if (options.signal?.aborted) throw abortError();
  return accept(outcome);
}

function accept({ answer, failure, bad }: Outcome): Raw {
  if (bad) throw new BadAnswer(bad);
  if (failure === 'timeout' || failure === 'network') throw new Error(failure);
  if (!agrees(answer)) throw new Refused(answer);
  return answer;
}

/** Counts what resets the screens. A renewed sign-in of the same member doesn't, and must leave none waiting. */
let accountChanges = 0;

export function countAccountChanges(): void {
  onAccountChange(() => accountChanges++);
}

/** Never settles once the account has changed: the screens are reset then, and nothing may go on for the last user. */
function forThisAccount<T>(asking: Promise<T>): Promise<T> {
  const asked = accountChanges;
  return asking.finally(() => (asked === accountChanges ? undefined : new Promise(() => {})));
}

export const read = (file: string, fields: Fields, signal?: AbortSignal) =>
  forThisAccount(request(`${file}?${encodeFields(fields)}`, { limitMs: READ_MS, signal }));

/** Through the lanes, where an answer of last time may come first. */
export function readPage(file: string, fields: Fields, priority: number, scope: string): PageAnswer<Raw> {
  const path = `${file}?${encodeFields(fields)}`;
  const start = (signal?: AbortSignal) => request(path, { limitMs: READ_MS, signal });
  return window.LmrFetchLane!.run(window.LmrNativeConfig!.absApi(`api/${path}`), priority, start, scope);
}

const send = (path: string, body: FormData | URLSearchParams) =>
  forThisAccount(request(path, { limitMs: WRITE_MS, body }));

export const postFields = (path: string, fields: Fields) => send(path, encodeFields(fields));

type Parts = Record<string, string | number | undefined>;

function formOf(parts: Parts): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(parts)) {
    if (value !== undefined) form.append(name, String(value));
  }
  return form;
}

export const postParts = (path: string, parts: Parts) => send(path, formOf(parts));

export const act = (action: string, parts: Parts) => postParts(`moments.php?action=${action}`, parts);

/** Settles also when the account has changed: what the server has is no draft of its writer's any longer. */
export const publish = (action: 'publish' | 'comment', parts: Parts) =>
  request(`moments.php?action=${action}`, { limitMs: WRITE_MS, body: formOf(parts) });

/** The server doesn't have that moment any more. */
export const isGone = (error: unknown) => error instanceof Refused && error.message.includes('动态不存在');

/** Asks about one moment. When it is gone, so are its cards. */
export async function aboutMoment<Answer>(id: number, asking: Promise<Answer>): Promise<Answer> {
  try {
    return await asking;
  } catch (error) {
    if (isGone(error)) window.LmrMarkMomentDeleted!(id);
    throw error;
  }
}

/** An action on one moment. */
export const actOn = (moment_id: number, action: string) =>
  aboutMoment(moment_id, act(action, { moment_id }));

export const setLike = (id: number, on: boolean) =>
  switchOnce({
    what: ['like', id],
    on,
    isOn: ({ mine }) => mine,
    flip: () => actOn(id, 'like').then(toLikes),
    read: () => readMoment(id).then(({ likes }) => likes),
  });

export async function readMoment(id: number): Promise<Moment> {
  const answer = await aboutMoment(id, read('get-moment-detail.php', { id }));
  const [raw] = rowsOf([answer['moment']]);
  if (!raw) throw new Refused({});
  return { ...toMoment(raw), id };
}

export async function readComments(moment_id: number): Promise<MomentComment[]> {
  const answer = await aboutMoment(moment_id, read('moments.php', { action: 'get_comments', moment_id }));
  const comments = rowsOf(answer['comments']).map(raw => ({
    ...toEntry(raw),
    replyCount: wholeNumber(raw['reply_count']),
    latestReply: rowsOf([raw['latest_reply']]).map(toEntry)[0] ?? null,
  }));
  hear('comment', comments, placeOf(moment_id));
  for (const { id, latestReply } of comments) {
    if (latestReply) hear('comment', [latestReply], placeOf(moment_id, id));
  }
  return comments;
}

/** Null when the server doesn't answer with a list. */
export async function readReplies(moment_id: number, parent_id: number): Promise<Entry[] | null> {
  const { replies } = await read('moment-replies.php', { parent_id });
  if (!Array.isArray(replies)) return null;
  const entries = rowsOf(replies).map(toEntry);
  hear('comment', entries, placeOf(moment_id, parent_id));
  return entries;
}

/** Gives the picture's address; nothing without a picture. */
export async function uploadImage(image: File | undefined): Promise<string | undefined> {
  if (!image) return undefined;
  const refuse = (error?: unknown) => {
    throw new Refused({ error: reasonOf(error, '图片上传失败') });
  };
  const form = new FormData();
  form.append('image', image);
  const sent = upload(window.LmrNativeConfig!.absApi('api/upload_moment_image.php'), form, WRITE_MS);
  const answer = await forThisAccount(
    sent.then(({ text, ...status }) => accept(readOutcome(text, status))),
  ).catch(refuse);
  return textOf(answer['imageUrl']) || refuse();
}

/** Null when the server doesn't say. */
export async function blockState(target_user_id: number): Promise<{ byMe: boolean; byThem: boolean } | null> {
  const answer = await read('block-user.php', { action: 'check', target_user_id }).catch(() => null);
  return answer && { byMe: flagOf(answer['i_blocked']), byThem: flagOf(answer['blocked_by']) };
}

export const setBlocked = (blocked_user_id: number, on: boolean) =>
  postParts('block-user.php', { action: on ? 'block' : 'unblock', blocked_user_id });
