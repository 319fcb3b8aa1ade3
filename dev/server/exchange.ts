import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import type { Account } from './accounts';

const MAX_BODY = 64 * 1024 * 1024;

/** Values from outside, read by name as what the route needs. */
export class Fields {
  constructor(readonly all: Record<string, unknown> = {}) {}

  has(name: string): boolean {
    return this.all[name] !== undefined;
  }

  text(name: string, otherwise = ''): string {
    const value = this.all[name];
    return value === undefined || value === null || typeof value === 'object' ? otherwise : String(value);
  }

  number(name: string, otherwise = 0): number {
    const value = Number(this.text(name, 'NaN') || 'NaN');
    return Number.isFinite(value) ? value : otherwise;
  }

  /** "1", 1, true and "true". */
  flag(name: string): boolean {
    return ['1', 'true'].includes(this.text(name));
  }

  list(name: string): unknown[] {
    const value = this.all[name];
    return Array.isArray(value) ? value : [];
  }

  /** The entries of a list that are objects. What is in them is still to be looked at. */
  records<T extends object>(name: string): Partial<T>[] {
    return this.list(name).filter(entry => entry !== null && typeof entry === 'object') as Partial<T>[];
  }

  /** Ids, given as a list or as one text with commas. */
  ids(name: string): number[] {
    const value = this.all[name];
    const parts = Array.isArray(value) ? value : this.text(name).split(',');
    return parts.map(Number).filter(id => id > 0);
  }
}

/** One request, as a route sees it. */
export interface Exchange {
  method: string;
  /** Without the leading slash and without "lumora/". */
  path: string;
  /** What stands in place of the "*" that ends a route's path. */
  rest: string;
  query: Fields;
  body: Fields;
  files: File[];
  headers: IncomingHttpHeaders;
  /** Scheme, host and port under which the client sees this server. */
  origin: string;
  session: string;
  user: Account | null;
  /** The signed-in user; a guest is refused. */
  needUser(): Account;
  request: IncomingMessage;
  response: ServerResponse;
}

/** An answer other than plain JSON. */
export class Reply {
  constructor(
    readonly body: string | Uint8Array | AsyncIterable<string | Uint8Array>,
    readonly options: { status?: number; type?: string; headers?: Record<string, string | number> } = {},
  ) {}
}

/** Thrown by a route to refuse: answered as `success` false with the message. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly details: Record<string, unknown> = {},
  ) {
    super(message);
  }
}

export async function readBody(request: IncomingMessage): Promise<{ body: Fields; files: File[] }> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > MAX_BODY) throw new Error('The body is too long');
    chunks.push(chunk);
  }
  const content = Buffer.concat(chunks);
  if (!content.length) return { body: new Fields(), files: [] };
  const type = request.headers['content-type'] ?? '';
  return /multipart|urlencoded/.test(type) ? readForm(content, type) : { body: readJson(content), files: [] };
}

/** Beacons send JSON as plain text, so the content decides, not the type. */
function readJson(content: Buffer): Fields {
  try {
    const value: unknown = JSON.parse(content.toString('utf8'));
    if (value === null || typeof value !== 'object') return new Fields();
    return new Fields(Array.isArray(value) ? { items: value } : (value as Record<string, unknown>));
  } catch {
    return new Fields();
  }
}

async function readForm(content: Buffer, type: string): Promise<{ body: Fields; files: File[] }> {
  const form = await new Response(new Uint8Array(content), { headers: { 'content-type': type } }).formData();
  const values: Record<string, unknown> = {};
  const files: File[] = [];
  for (const [name, value] of form.entries()) {
    if (typeof value !== 'string') files.push(value as File);
    else if (!name.endsWith('[]')) values[name] = value;
    else values[name.slice(0, -2)] = [...((values[name.slice(0, -2)] as string[]) ?? []), value];
  }
  return { body: new Fields(values), files };
}
