import { pause } from '../pause';
import {
  type AbortFetch,
  type AbortFetchOptions,
  abortError,
  DEADLINE_MESSAGE,
  DEADLINE_MS,
  type FetchAnswer,
  type FetchTally,
  fetchError,
  followerOf,
} from './abort-fetch';

/** Asks for the signed address of a work's audio. Its deadline counts from the call. */
export interface PlayAuthFetch {
  run<T = Record<string, unknown>>(
    url: string,
    options?: Omit<AbortFetchOptions, 'timeoutMs'>,
    tally?: FetchTally,
  ): Promise<FetchAnswer<T>>;
}

declare global {
  interface Window {
    LmrPlayAuthFetch?: PlayAuthFetch;
  }
}

const LOOK_MS = 16;
const LOOKS = 125;

/** The request helper may come a moment later than the first tap. */
async function awaitAbortFetch(signal: AbortSignal): Promise<AbortFetch> {
  for (let look = 0; look < LOOKS; look++) {
    if (signal.aborted) throw abortError();
    await pause(LOOK_MS);
    if (window.LmrAbortFetch) return window.LmrAbortFetch;
  }
  throw fetchError(DEADLINE_MESSAGE);
}

async function run<T>(
  url: string,
  options: AbortFetchOptions = {},
  tally: FetchTally = {},
): Promise<FetchAnswer<T>> {
  tally.http = 0;
  tally.abort = 0;
  const { method, headers = {}, body, signal, timeoutMsg = DEADLINE_MESSAGE } = options;
  const controller = followerOf(signal);
  let late = false;
  const timer = setTimeout(() => {
    late = true;
    controller.abort();
  }, DEADLINE_MS);
  const started = performance.now();
  let asked = false;
  try {
    const helper = window.LmrAbortFetch ?? (await awaitAbortFetch(controller.signal));
    asked = true;
    return await helper.run<T>(url, { method, headers, body, timeoutMsg, signal: controller.signal }, tally);
  } catch (error) {
    if (late || (!asked && controller.signal.aborted)) tally.abort = 1;
    // Players tell a stalled request by this code and show its message.
    throw late ? fetchError(timeoutMsg, 'AbortError', 'AUTH_TIMEOUT') : error;
  } finally {
    clearTimeout(timer);
    if (asked) tally.fetchMs = Math.round(performance.now() - started);
  }
}

export function installPlayAuthFetch(): void {
  window.LmrPlayAuthFetch = { run };
}
