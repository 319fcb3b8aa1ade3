/** Reads a pack's archive by its local headers. Its digest has been compared before. */
import { inflateSync } from 'fflate';
import { probe } from '../../../kernel/probe';
import type { PackFiles } from './theme-manifest';

const SIGNATURE = 0x04034b50;
const HEADER = 30;
const [STORED, DEFLATED] = [0, 8];

/** The path in the pack; empty for a name that would land elsewhere on the phone. */
export function allowedZipPath(name: string): string {
  const path = name.replace(/\\/g, '/').replace(/^\.\//, '');
  if (path.includes('..') || path.includes('lumora-ota')) return '';
  return /^(theme\.json$|zanfer-assets\/|fonts\/[^/]*$)/.test(path) ? path : '';
}

export function unzipEntries(bytes: Uint8Array<ArrayBuffer>): PackFiles {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const files: PackFiles = new Map();
  for (let at = 0; at + HEADER <= bytes.length && view.getUint32(at, true) === SIGNATURE; ) {
    const method = view.getUint16(at + 8, true);
    const nameEnd = at + HEADER + view.getUint16(at + 26, true);
    const name = String.fromCharCode(...bytes.subarray(at + HEADER, nameEnd));
    const start = nameEnd + view.getUint16(at + 28, true);
    at = start + view.getUint32(at + 18, true);
    if (!name || /[/\\]$/.test(name)) continue;

    const path = allowedZipPath(name);
    if (!path) {
      probe('player-skin.pack', {
        reason: 'unzip-path',
        path: name.slice(0, 80),
        key: `path:${name.slice(0, 40)}`,
      });
      throw new Error('unzip-path');
    }
    if (method !== STORED && method !== DEFLATED) throw new Error('zip-method');
    if (at > bytes.length) throw new Error('zip-cut');
    const data = bytes.subarray(start, at);
    files.set(path, new Blob([method === STORED ? data : (inflateSync(data) as typeof data)]));
  }
  return files;
}
