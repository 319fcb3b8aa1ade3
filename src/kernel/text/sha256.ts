import { sha256 } from '@noble/hashes/sha2.js';

/**
 * SHA-256 in lower-case hexadecimal digits. A page on plain http has no digest of its own and computes it in script,
 * which weighs 3 KB: import this from scripts that load on demand.
 */
export async function sha256Hex(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = crypto.subtle ? new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)) : sha256(bytes);
  return Array.from(digest, byte => byte.toString(16).padStart(2, '0')).join('');
}
