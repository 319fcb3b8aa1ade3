import type { FetchTally } from '../kernel/request/abort-fetch';
import { type Fields, postForm, type ServerAnswer } from '../kernel/request/request';
import { PageAnswer } from '../lanes/page-answer';
import type { HomeState } from './home-state';

export interface Asking {
  /** 2: the user waits for it. */
  pri?: 1 | 2;
  /** What to say when no answer comes in time. */
  failed?: string;
  tally?: FetchTally;
  timeoutMs?: number;
}

/** An answer came, and it says no. */
class Refusal extends Error {}

function accepted<T extends ServerAnswer>(reply: T, failed = ''): T {
  if (reply?.success !== true) throw new Refusal(reply?.message || failed);
  return reply;
}

/** Asks the server for the home page. A refusal counts as a failure. */
export function askHome<T extends ServerAnswer>(
  url: string,
  { pri = 1, failed, tally, timeoutMs }: Asking = {},
): PageAnswer<T> {
  const start = window.LmrPageDirectFetch!.startAbort<T>(url, failed, tally, timeoutMs);
  const { fresh, kept } = window.LmrFetchLane!.run(url, pri, start, 'home');
  return new PageAnswer(
    fresh.then(reply => accepted(reply, failed)),
    kept?.success ? kept : undefined,
  );
}

/** How the reports call a failure. */
export const failureOf = (error: unknown) => (error instanceof Refusal ? 'empty' : 'fail');

/** Somebody has cancelled the request: the page keeps what it shows. */
export const isCancelled = (error: unknown) => window.LmrFetchAbort?.keepHome(error) === 1;

/** Changes what the home page recommends. */
export function postLibraryForm<T>({ ctx }: HomeState, file: string, fields: Fields): Promise<T> {
  const headers = window.LumoraNativeApp?.nativeRequestHeaders();
  return postForm<T>(`${ctx.libraryApi}/${file}`, fields, { headers });
}
