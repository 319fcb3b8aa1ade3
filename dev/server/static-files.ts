/*
 * Answers requests for files below a folder, with an entity tag, gzip and byte ranges. A path is
 * resolved and checked against the folder, then the tag decides whether an empty 304 is enough.
 * Otherwise the file goes out either plain, where a Range header counts, or gzipped from a cache
 * in memory that holds one version of each file.
 */
import { readFile, stat } from 'node:fs/promises';
import type { IncomingHttpHeaders } from 'node:http';
import { extname, join, normalize, resolve, sep } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { type Exchange, Reply } from './exchange';
import { TYPES } from './file-types';

const COMPRESSED = /\.(png|jpg|webp|gif|woff2|mp3|m4a|wav|webm|mp4|zip|apk)$/;

export const compress = promisify(gzip);
/** The newest state of each file. */
const packed = new Map<string, { tag: string; content: Promise<Buffer> }>();

/** A file below `folder`, or null. The browser asks each time and gets "not modified" while it is the same. */
export async function staticFile(folder: string, path: string, { headers }: Exchange): Promise<Reply | null> {
  const root = resolve(folder);
  const file = join(root, normalize(`/${path.endsWith('/') || !path ? `${path}index.html` : path}`));
  // The separator matters: without it, a sibling "/srv/public2" would pass as lying below
  // "/srv/public".
  if (!file.startsWith(root + sep)) return null;
  const found = await stat(file).catch(() => null);
  if (!found?.isFile()) return null;

  // Size and time of change in base 36: a file of 1296 bytes has a tag that begins with "100-".
  const tag = `"${found.size.toString(36)}-${Math.round(found.mtimeMs).toString(36)}"`;
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  const common = { etag: tag, 'cache-control': 'no-cache', vary: 'Accept-Encoding' };
  if (headers['if-none-match'] === tag) return new Reply('', { status: 304, type, headers: common });
  // Ranges count only on this branch; a client that accepts gzip gets compressible files whole.
  if (COMPRESSED.test(file) || !acceptsGzip(headers)) {
    return byteRange(await readFile(file), headers.range, type, common);
  }
  return new Reply(await gzipped(file, tag), {
    type,
    headers: { ...common, 'content-encoding': 'gzip' },
  });
}

export const acceptsGzip = (headers: IncomingHttpHeaders) => /gzip/.test(String(headers['accept-encoding']));

function gzipped(file: string, tag: string): Promise<Buffer> {
  // The promise is stored rather than its result, so requests that arrive together share one
  // compression. A new tag replaces the old entry.
  const known = packed.get(file);
  if (known?.tag === tag) return known.content;
  const content = readFile(file).then(data => compress(data));
  packed.set(file, { tag, content });
  // A failure is not remembered. The caller still sees it through the returned promise.
  content.catch(() => packed.delete(file));
  return content;
}

/** The bytes that a Range header asks for, both ends included; null without a usable one. */
export function parseRange(header: string | undefined, size: number): { from: number; to: number } | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (first === undefined || (!first && !last)) return null;
  // Without a first number, the last one counts from the end: of 1000 bytes, "bytes=-200" gives
  // 800 to 999, while "bytes=900-2000" is cut to 900 to 999.
  const from = first ? Number(first) : Math.max(0, size - Number(last));
  const to = first && last ? Math.min(Number(last), size - 1) : size - 1;
  // A start past the end, or an empty file, gives null, and byteRange then sends the whole
  // content.
  return from <= to ? { from, to } : null;
}

function byteRange(
  content: Uint8Array,
  range: string | undefined,
  type: string,
  headers: Record<string, string> = {},
): Reply {
  const wanted = parseRange(range, content.length);
  if (!wanted) return new Reply(content, { type, headers: { ...headers, 'accept-ranges': 'bytes' } });
  return new Reply(content.subarray(wanted.from, wanted.to + 1), {
    status: 206,
    type,
    headers: {
      ...headers,
      'accept-ranges': 'bytes',
      'content-range': `bytes ${wanted.from}-${wanted.to}/${content.length}`,
    },
  });
}
