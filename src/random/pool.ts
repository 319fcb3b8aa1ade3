/** Asks the server for random works. */
import { watchAccount } from '../kernel/account';
import { probe } from '../kernel/probe';
import { messageOf } from '../kernel/request/message-of';
import { NO_NETWORK } from '../kernel/request/request';
import { numberOf, rowsOf, textOf } from '../kernel/text/ragged';
import { idOf, type WorkTrack } from '../kernel/work';
import { isAbort } from '../lanes/fetch-abort';
import { heardWorks } from './recent-lists';
import { appendQuery, chosenSet, chosenTags } from './tag-list';

interface RandomPoolReply {
  items: WorkTrack[];
  /** What to tell when there are none. */
  empty: string;
  /** How the server has drawn them, for the probes. */
  facts: Record<string, string | number>;
}

type Answer = Record<string, unknown> & { items?: WorkTrack[] };

export const NO_WORKS = '还没有可播的随机作品';
const COUNTS = ['prefN', 'seedN', 'cidCap', 'zidCap', 'skipIgnored'];

let trouble = NO_WORKS;

/** Why the last request brought no works, as a sentence. */
export const poolTrouble = () => trouble;

export function poolUrl(n: number, extra: Record<string, string> = {}): string {
  const fields = { n: String(n), exclude: heardWorks.read().join(','), ...extra };
  return appendQuery(window.LmrNativeConfig!.absApi(`api/random/pool.php?${new URLSearchParams(fields)}`));
}

export function statusOf(error: unknown): number {
  const told = (error as { httpStatus?: number } | null)?.httpStatus;
  return told || Number(/HTTP (\d+)/.exec(messageOf(error))?.[1] ?? 0);
}

/** Joined requests share one answer, and the rows of a queue get marks of their own: hence the copies. */
export async function askPool(url: string, scope: string): Promise<RandomPoolReply> {
  const start = window.LmrPageDirectFetch!.startAbort<Answer | null>(url);
  // Until the answer says something else.
  trouble = NO_NETWORK;
  const answer = await window.LmrFetchLane!.run(url, 1, start, scope).fresh;
  const httpStatus = numberOf(answer?.['_httpStatus']);
  if (!answer || httpStatus >= 400) throw new Error(`HTTP ${httpStatus}`);
  const items = rowsOf(answer.items)
    .filter(row => idOf(row))
    .map(row => ({ ...row, title: textOf(row.title), artist: textOf(row.artist) }));
  const counts = Object.fromEntries(COUNTS.map(name => [name, numberOf(answer[name])]));
  const empty = textOf(answer['empty']);
  trouble = empty || NO_WORKS;
  return { items, empty, facts: { ...counts, source: textOf(answer['source']) } };
}

/** Null when it fails, or when the account or its tags have changed meanwhile. */
export async function fetchPool(url: string, key: string): Promise<RandomPoolReply | null> {
  const sameAccount = watchAccount();
  const tags = chosenSet();
  try {
    const reply = await askPool(url, 'random');
    return sameAccount() && tags === chosenSet() ? reply : null;
  } catch (error) {
    const facts = { err: messageOf(error), httpStatus: statusOf(error), url };
    if (!isAbort(error)) probe('random.queue', { reason: 'fetch-fail', ...facts, persist: true, key });
    return null;
  }
}

/** Each work once, and none of `others`. */
export function without(items: WorkTrack[], others: string[]): WorkTrack[] {
  const seen = new Set(others);
  return items.filter(item => !seen.has(idOf(item)) && seen.add(idOf(item)));
}

/** A late answer may bring what was heard since. A few tags hold so few works that those have to come again. */
export function unheard(items: WorkTrack[]): WorkTrack[] {
  const fresh = without(items, heardWorks.read());
  return fresh.length || !chosenTags().length ? fresh : items;
}
