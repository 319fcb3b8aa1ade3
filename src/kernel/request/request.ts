import { mendAnswer } from './mend-answer';

/** What every answer of the server has in common. */
export interface ServerAnswer {
  success?: boolean;
  message?: string;
}

/** For the user, when no answer came. */
export const NO_NETWORK = '网络异常，请检查网络后重试';

export type Fields = Record<string, string | number | boolean | null | undefined>;

/** An answer that is no JSON, or an HTTP error without a JSON body. */
class RequestError extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
    this.name = 'RequestError';
  }
}

/** URL-encodes the fields that have a value. */
export function encodeFields(fields: Fields): URLSearchParams {
  const encoded = new URLSearchParams();
  for (const [name, value] of Object.entries(fields)) {
    if (value !== null && value !== undefined) encoded.set(name, String(value));
  }
  return encoded;
}

/** A JSON request through the page's `fetch`, looked up now, since other modules wrap it. */
export async function requestJson<T = ServerAnswer>(url: string, init: RequestInit = {}): Promise<T> {
  const response = await window.fetch(url, { credentials: 'include', ...init });
  let body: unknown;
  try {
    body = await response.json();
  } catch {
    throw new RequestError(`No JSON from the server (${response.status})`, response.status);
  }
  return mendAnswer(body as T);
}

/** Posts URL-encoded fields and reads the JSON answer. */
export function postForm<T = ServerAnswer>(url: string, fields: Fields, init: RequestInit = {}): Promise<T> {
  return requestJson<T>(url, { method: 'POST', body: encodeFields(fields), ...init });
}
