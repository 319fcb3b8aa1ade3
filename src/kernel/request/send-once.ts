/**
 * The road for what others see or the server keeps, and what a second try would put there twice. It is sent, it is
 * refused, or nobody knows: then the server is asked what it has, at once and before the same goes out again, also
 * when the app was ended in between.
 */
import { ownKey, watchAccount } from '../account';
import { isPlainObject } from '../is-plain-object';
import { readJson, removeStored, writeJson } from '../storage/storage';
import { within } from './within';

/** The server has said no. Any other error leaves open what it has done. */
export class Refusal extends Error {}

function isRefusal(error: unknown): boolean {
  const { httpStatus = 0 } = error as { httpStatus?: number };
  return error instanceof Refusal || (httpStatus >= 400 && httpStatus < 500);
}

/** How things stood when it went out first, and when it went out last. */
export interface Before<Known> {
  known: Known;
  at: number;
}

interface Errand<Answer, Known> {
  /** What is done, to whom and in which words: the same again is a second try. */
  what: (string | number | boolean)[];
  /** What tells it from the same that was there before. */
  known: Known;
  /** Resolves with every answer, unless a refusal is thrown. */
  post(): Promise<Answer>;
  /** What stands for the answer when the server has it by now. Rejects when the server can't be asked. */
  find(before: Before<Known>): Promise<Answer | null>;
  /** When something was last changed in its field. What a failed try has left there is older than that. */
  writtenAt?: number;
  /** The user can see that the first has arrived: who writes the same anew means it. */
  isSeen?(before: Before<Known>): boolean;
}

/** A line may fall silent without failing. What is given up may still arrive, and is in doubt. */
const PATIENCE_MS = 60_000;
const UNANSWERED_KEY = 'lmr_unanswered_v1';
/** The same words on the next day are new ones. */
const DOUBTFUL_MS = 12 * 3_600_000;

type Unanswered = Record<string, Before<unknown>>;

/** The same notes while the page lasts: the phone may have no room. */
const inMemory = new Map<string, Before<unknown>>();

const underWay = new Map<string, { answer: Promise<unknown>; isMine(): boolean }>();

/** A note may outlive its text, which can be private: it holds none, only what tells it from others. */
function markOf(text: string): string {
  let mark = 0;
  for (let at = 0; at < text.length; at++) mark = Math.imul(mark ^ text.charCodeAt(at), 16_777_619);
  return `${text.length} ${mark}`;
}

const isRecent = (before?: Before<unknown>) => Date.now() - (before?.at ?? 0) < DOUBTFUL_MS;

function readUnanswered(key: string): Unanswered {
  const stored = Object.entries(readJson<Unanswered>(key, {}, isPlainObject));
  return Object.fromEntries(stored.filter(([, before]) => isRecent(before)));
}

function note(key: string, mark: string, before?: Before<unknown>): void {
  if (before) inMemory.set(key + mark, before);
  else inMemory.delete(key + mark);
  const { [mark]: _, ...others } = readUnanswered(key);
  const noted = before ? { ...others, [mark]: before } : others;
  if (Object.keys(noted).length) writeJson(key, noted);
  else removeStored(key);
}

async function run<Answer, Known>(errand: Errand<Answer, Known>, mark: string): Promise<Answer> {
  const { known, post, writtenAt = 0, isSeen } = errand;
  const key = ownKey(UNANSWERED_KEY);
  const isMine = watchAccount();
  // The next user isn't told that it is late.
  const inTime = <T>(asking: Promise<T>) =>
    within(PATIENCE_MS, asking).catch(error => (isMine() ? Promise.reject(error) : asking));
  const find = (before: Before<Known>) => inTime(errand.find(before));
  let earlier = [inMemory.get(key + mark), readUnanswered(key)[mark]].find(isRecent) as
    | Before<Known>
    | undefined;
  if (earlier && writtenAt > earlier.at && isSeen?.(earlier)) earlier = undefined;
  const found = earlier && (await find(earlier));
  if (!isMine()) throw new Error('account changed');
  if (found) {
    note(key, mark);
    return found;
  }
  const before = { known: earlier ? earlier.known : known, at: Date.now() };
  note(key, mark, before);
  try {
    const answer = await inTime(post());
    note(key, mark);
    return answer;
  } catch (error) {
    const refused = isRefusal(error);
    const arrived = !refused && isMine() && (await find(before).catch(() => null));
    if (refused || arrived) note(key, mark);
    if (!arrived) throw error;
    return arrived;
  }
}

/** A second tap gets the answer of the first. */
export function sendOnce<Answer, Known>(errand: Errand<Answer, Known>): Promise<Answer> {
  const what = JSON.stringify(errand.what);
  const first = underWay.get(what);
  if (first?.isMine()) return first.answer as Promise<Answer>;
  const sending = { answer: run(errand, markOf(what)), isMine: watchAccount() };
  underWay.set(what, sending);
  const end = () => void (underWay.get(what) === sending && underWay.delete(what));
  sending.answer.then(end, end);
  return sending.answer;
}

interface Switch<State> {
  /** What is switched, and whose. */
  what: (string | number)[];
  on: boolean;
  isOn(state: State): boolean;
  flip(): Promise<State>;
  read(): Promise<State>;
}

/** For what the server can only flip: it ends as the user wants it, whatever the page took for its state. */
export function switchOnce<State>({ what, on, isOn, flip, read }: Switch<State>): Promise<State> {
  const unless = (state: State) => (isOn(state) === on ? state : null);
  return sendOnce({
    what: [...what, on],
    known: null,
    // An answer may leave the state out: nothing is flipped back on a guess.
    post: async () => unless(await flip()) ?? unless(await read()) ?? flip(),
    find: async () => unless(await read()),
  });
}
