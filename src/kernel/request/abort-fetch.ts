import { mendAnswer } from './mend-answer';

/** What became of a request. The caller owns the record and may keep fields of its own in it. */
export interface FetchTally {
  /** Status of the answer, 0 while there is none. */
  http?: number;
  /** 1 when a deadline or the caller's signal ended the request. */
  abort?: 0 | 1;
  /** Duration of a play-URL request. */
  fetchMs?: number;
}

export interface AbortFetchOptions {
  method?: string;
  headers?: HeadersInit;
  body?: BodyInit | null;
  signal?: AbortSignal | null;
  /** With a deadline of its own a request fails with LIST_TIMEOUT, without with AUTH_TIMEOUT. */
  timeoutMs?: number;
  timeoutMsg?: string;
}

export type FetchErrorCode = 'LIST_TIMEOUT' | 'AUTH_TIMEOUT' | 'BAD_JSON';
export type FetchError = Error & { code?: FetchErrorCode };

/** The body with its HTTP status. An error status is an answer too, and always has a message. */
export type FetchAnswer<T = Record<string, unknown>> = T & { _httpStatus: number; message?: string };

export interface AbortFetch {
  run<T = Record<string, unknown>>(
    url: string,
    options?: AbortFetchOptions,
    tally?: FetchTally,
  ): Promise<FetchAnswer<T>>;
}

declare global {
  interface Window {
    LmrAbortFetch?: AbortFetch;
  }
}

export const DEADLINE_MS = 12_000;
export const DEADLINE_MESSAGE = '无法获取音频';

export function fetchError(message: string, name = 'Error', code?: FetchErrorCode): FetchError {
  const error: FetchError = new Error(message);
  error.name = name;
  if (code) error.code = code;
  return error;
}

/** Somebody has cancelled the request: nobody waits for its answer. */
export const abortError = (): Error => fetchError('abort', 'AbortError');

/** It aborts when the signal does, or already has. */
export function followerOf(signal: AbortSignal | null | undefined): AbortController {
  const controller = new AbortController();
  if (signal?.aborted) controller.abort();
  else signal?.addEventListener('abort', () => controller.abort(), { once: true });
  return controller;
}

async function readAnswer<T>(response: Response): Promise<FetchAnswer<T>> {
  let body: unknown;
  try {
    body = mendAnswer(await response.json());
  } catch {
    throw fetchError(`HTTP ${response.status}`, 'Error', 'BAD_JSON');
  }
  const answer = (typeof body === 'object' && body ? body : {}) as FetchAnswer<T>;
  answer._httpStatus = response.status;
  if (!response.ok && !answer.message) answer.message = `HTTP ${response.status}`;
  return answer;
}

function run<T>(
  url: string,
  options: AbortFetchOptions = {},
  tally: FetchTally = {},
): Promise<FetchAnswer<T>> {
  tally.http = 0;
  tally.abort = 0;
  const { method = 'GET', headers, body, signal, timeoutMs, timeoutMsg = DEADLINE_MESSAGE } = options;
  const controller = followerOf(signal);

  return new Promise((resolve, reject) => {
    const ownDeadline = typeof timeoutMs === 'number';
    const timer = setTimeout(
      () => {
        tally.abort = 1;
        reject(fetchError(timeoutMsg, 'AbortError', ownDeadline ? 'LIST_TIMEOUT' : 'AUTH_TIMEOUT'));
        controller.abort();
      },
      ownDeadline ? timeoutMs : DEADLINE_MS,
    );

    window
      .fetch(url, { credentials: 'include', method, headers, body, signal: controller.signal })
      .then(response => {
        tally.http = response.status || 0;
        return readAnswer<T>(response);
      })
      .then(resolve, (error: Error) => {
        if (error?.name !== 'AbortError') return reject(error);
        tally.abort = 1;
        reject(abortError());
      })
      .finally(() => clearTimeout(timer));
  });
}

export function installAbortFetch(): void {
  window.LmrAbortFetch = { run };
}
