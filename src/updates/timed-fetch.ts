import { within } from '../kernel/request/within';
import { TIMED_OUT } from './outcome';

/** A request without cookies or caching. The limit covers the body too: an answer may hang half way. */
export async function timedFetch<T>(
  url: string,
  ms: number,
  read: (response: Response) => Promise<T> | T,
  headers?: Record<string, string>,
): Promise<T> {
  const controller = new AbortController();
  const request = { credentials: 'omit', cache: 'no-store', headers, signal: controller.signal } as const;
  try {
    return await within(ms, window.fetch(url, request).then(read), TIMED_OUT);
  } finally {
    controller.abort();
  }
}

/** `what` names the answer when its status is an error. */
export function timedJson(
  url: string,
  ms: number,
  what: string,
  headers?: Record<string, string>,
): Promise<unknown> {
  const read = (response: Response) => {
    if (!response.ok) throw new Error(`${what} HTTP ${response.status}`);
    return response.json();
  };
  return timedFetch(url, ms, read, headers);
}
