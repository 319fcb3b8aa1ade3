import type { FetchTally } from '../kernel/request/abort-fetch';
import { type Fields, postForm, type ServerAnswer } from '../kernel/request/request';
import type { PageAnswer } from '../lanes/page-answer';
import type { HomeState } from './home-state';

export interface Asking {
  /** 2: the user waits for it. */
  pri?: 1 | 2;
  /** What to say when no answer comes in time. */
  failed?: string;
  tally?: FetchTally;
  timeoutMs?: number;
}

/** Asks the server for the home page; a paint attached at once also gets the answer of last time. */
export function askHome<T>(url: string, { pri = 1, failed, tally, timeoutMs }: Asking = {}): PageAnswer<T> {
  const start = window.LmrPageDirectFetch!.startAbort<T>(url, failed, tally, timeoutMs);
  return window.LmrFetchLane!.run(url, pri, start, 'home');
}

/** Somebody has cancelled the request: the page keeps what it shows. */
export const isCancelled = (error: unknown) => window.LmrFetchAbort?.keepHome(error) === 1;

/** Changes what the home page recommends. */
export function postLibraryForm<T>({ ctx }: HomeState, file: string, fields: Fields): Promise<T> {
  const headers = window.LumoraNativeApp?.nativeRequestHeaders();
  return postForm<T>(`${ctx.libraryApi}/${file}`, fields, { headers });
}

/**
 * Paints an answer, and paints again when the server's own follows the one that was kept from last
 * time. Rejects when neither is a good one.
 */
export async function paintReply<T extends ServerAnswer>(
  answer: PageAnswer<T>,
  failed: string,
  paint: (reply: T) => void,
): Promise<void> {
  let painted = false;
  await answer.then(reply => {
    if (reply.success === true) {
      painted = true;
      paint(reply);
    } else if (!painted) throw new Error(reply.message || failed);
  });
}
