import { onTestFinished } from 'vitest';

/** A status, a body that is sent as JSON, or the whole answer. */
export type Answer = number | object | Response;

export interface SentRequest {
  method: string;
  url: string;
  headers: Headers;
  /** Parsed where it is JSON, else as it was given. */
  body: unknown;
}

type Route = Answer | ((sent: SentRequest) => Answer | Promise<Answer>);

/** A route that never answers. Who asked may still abort. */
export const silence = (): Promise<Answer> => new Promise(() => {});

/** A route that the network does not reach. */
export const noNetwork = (): Promise<Answer> => Promise.reject(new TypeError('Failed to fetch'));

function read({ method, url, headers }: Request, given: unknown): SentRequest {
  let body = given;
  try {
    if (typeof given === 'string') body = JSON.parse(given);
  } catch {
    // Some other text.
  }
  return { method, url, headers, body };
}

function toResponse(answer: Answer): Response {
  if (answer instanceof Response) return answer.clone();
  return typeof answer === 'number' ? new Response('', { status: answer }) : Response.json(answer);
}

function aborted(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    const abort = () => reject(signal.reason);
    if (signal.aborted) abort();
    else signal.addEventListener('abort', abort);
  });
}

/**
 * Takes the server's place until the test ends, and gives the list of what was asked:
 *
 *   const sent = fakeServer({ 'api/works.php': { items: [] }, 'api/like.php': 500, 'api/': silence });
 *
 * The first route that occurs in the address answers; without one it is 404.
 */
export function fakeServer(routes: Record<string, Route>): SentRequest[] {
  const sent: SentRequest[] = [];
  const original = window.fetch;
  onTestFinished(() => {
    window.fetch = original;
  });
  window.fetch = async (input, init) => {
    const request = new Request(input, init);
    const asked = read(request, init?.body);
    sent.push(asked);
    const route = Object.entries(routes).find(([part]) => asked.url.includes(part))?.[1] ?? 404;
    const answer = typeof route === 'function' ? route(asked) : route;
    return toResponse(await Promise.race([answer, aborted(request.signal)]));
  };
  return sent;
}
