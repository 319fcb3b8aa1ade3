/**
 * The road for what others see or the server keeps, and what a second try would put there twice. It is sent, it is
 * refused, or nobody knows: then the server is asked what it has, at once and before the same goes out again, also
 * when the app was ended in between.
 */
import { ownKey, watchAccount } from '../account';
import { isPlainObject } from '../is-plain-object';
import { readJson, removeStored, writeJson } from '../storage/storage';

/** The server has said no. Any other error leaves open what it has done. */
export class Refusal extends Error {}

/** How things stood when it went out first. */
export interface Before<Known> {
  known: Known;
  at: number;
}

interface Errand<Answer, Known> {
  /** What is done, to whom and in which words: the same again is a second try. It lies on the phone, so no secrets. */
  what: (string | number | boolean)[];
  /** What tells it from the same that was there before. */
  known: Known;
  /** Resolves with every answer, unless a refusal is thrown. */
  post(): Promise<Answer>;
  /** What stands for the answer when the server has it by now. Rejects when the server can't be asked. */
  find(before: Before<Known>): Promise<Answer | null>;
  /** The user can see that the first has arrived: who sends the same again means it. */
  isSeen?(before: Before<Known>): boolean;
}

const UNANSWERED_KEY = 'lmr_unanswered_v1';
/** The same words on the next day are new ones. */
const DOUBTFUL_MS = 12 * 3_600_000;

type Unanswered = Record<string, Before<unknown>>;

const underWay = new Map<string, { answer: Promise<unknown>; isMine(): boolean }>();

function readUnanswered(key: string): Unanswered {
  const stored = Object.entries(readJson<Unanswered>(key, {}, isPlainObject));
  return Object.fromEntries(stored.filter(([, before]) => Date.now() - before?.at < DOUBTFUL_MS));
}

function note(key: string, what: string, before?: Before<unknown>): void {
  const { [what]: _, ...others } = readUnanswered(key);
  const noted = before ? { ...others, [what]: before } : others;
  if (Object.keys(noted).length) writeJson(key, noted);
  else removeStored(key);
}

async function run<Answer, Known>(errand: Errand<Answer, Known>, what: string): Promise<Answer> {
  const { known, post, find, isSeen } = errand;
  const key = ownKey(UNANSWERED_KEY);
  const isMine = watchAccount();
  let earlier = readUnanswered(key)[what] as Before<Known> | undefined;
  if (earlier && isSeen?.(earlier)) earlier = undefined;
  const found = earlier && (await find(earlier));
  if (!isMine()) throw new Error('account changed');
  if (found) {
    note(key, what);
    return found;
  }
  const before = earlier ?? { known, at: Date.now() };
  note(key, what, before);
  try {
    const answer = await post();
    note(key, what);
    return answer;
  } catch (error) {
    const arrived = !(error instanceof Refusal) && isMine() && (await find(before).catch(() => null));
    if (error instanceof Refusal || arrived) note(key, what);
    if (!arrived) throw error;
    return arrived;
  }
}

/** A second tap gets the answer of the first. */
export function sendOnce<Answer, Known>(errand: Errand<Answer, Known>): Promise<Answer> {
  const what = JSON.stringify(errand.what);
  const first = underWay.get(what);
  if (first?.isMine()) return first.answer as Promise<Answer>;
  const sending = { answer: run(errand, what), isMine: watchAccount() };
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
