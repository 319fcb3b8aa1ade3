/** From an item of the catalogue to the files of its pack. A script of its own, loaded with the first download. */

import { nativePlugin, onNative } from '../../../kernel/native-bridge';
import { flag, probe } from '../../../kernel/probe';
import { messageOf } from '../../../kernel/request/message-of';
import { bytesOfBase64 } from '../../../kernel/text/base64';
import { numberOf } from '../../../kernel/text/ragged';
import { sha256Hex } from '../../../kernel/text/sha256';
import { packHost, packUrlOk, resolveFetchUrl } from './pack-address';
import { unzipEntries } from './theme-archive';
import {
  isManifestOf,
  MANIFEST,
  type PackFiles,
  type SkinCatalogItem,
  type ThemeManifest,
} from './theme-manifest';

/**
 * Takes a pack from its address to installed files: sign the address, fetch the zip, compare its
 * hash, unpack, apply the theme, write, and only then report it as installed. timedEnsure leads
 * through these steps and turns any error among them into false. The zip comes through the phone's
 * plugin where there is one and by XMLHttpRequest otherwise, and both ways hand back a Blob. One
 * record travels along in the Transfer and collects figures; a reason already set in it means that
 * the failure has been logged.
 */
export interface PackEnsureHooks {
  emit(share: number): void;
  applyTheme(theme: ThemeManifest, files: PackFiles): boolean;
  /** Rejects when a file didn't get onto the disk. */
  writePackFiles(files: PackFiles): Promise<void>;
  /** From here on it counts as installed. */
  onWritten(theme: ThemeManifest, files: PackFiles): Promise<unknown>;
}

type PackTimingRecord = Record<string, string | number>;

interface Transfer {
  url: string;
  id: string;
  knownBytes: number;
  emit(share: number): void;
  /** Gets the figures of the transfer. */
  record: PackTimingRecord;
}

const CHUNK = 262_144;
/**
 * Higher than the 0.9 and 0.85 at which emitProg stops, so the arrival still moves the bar, and
 * below 1 because checking, unpacking and writing are yet to come.
 */
const ALL_IN = 0.95;
/**
 * In the order in which they run. Each starts at -1 in the record, so a step that failed or was
 * never reached can be told from one that took 0 ms.
 */
const STEPS = ['signMs', 'fetchMs', 'shaMs', 'unzipMs', 'applyMs', 'writeMs', 'persistMs'] as const;
/** Failures that the log knows by a word of their own. */
const REASONS = new Map([
  ['empty-sha', 'reject-empty-sha'],
  ['sha-miss', 'sha-miss'],
  ['no-theme', 'no-theme'],
]);

const zipPlugin = () => nativePlugin('LmrSkinZip', 'download');
const isGood = (status: number) => status >= 200 && status < 300;

function emitProg({ emit, knownBytes }: Transfer, loaded: number, told: number): void {
  // With a total of 1,000,000 bytes, 500,000 loaded give 0.45. With no total known, the share
  // follows a curve that slows down: 600,000 bytes give 0.5, and it stops at 0.85.
  const total = told > 0 ? told : knownBytes;
  if (loaded)
    emit(total ? Math.min(0.9, (loaded / total) * 0.9) : Math.min(0.85, loaded / (loaded + 600_000)));
}

function fetchXhr(transfer: Transfer): Promise<Blob> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('GET', transfer.url);
    request.responseType = 'arraybuffer';
    request.onprogress = ({ loaded, total }) => emitProg(transfer, loaded, total);
    request.onerror = () => reject(new Error('net'));
    request.onabort = request.onerror;
    request.onload = () => {
      const { status: http, response } = request;
      // Noted before the check, so that a refused answer leaves its status and length in the log
      // as well.
      Object.assign(transfer.record, { http, len: response?.byteLength ?? 0 });
      // onload fires for a 404 too, so the status has to be looked at here. An empty body is
      // refused even with status 200.
      if (!isGood(http) || !response?.byteLength) return reject(new Error(`http-${http}`));
      transfer.emit(ALL_IN);
      resolve(new Blob([response]));
    };
    request.send();
  });
}

/** The web view can't open the file that the phone has fetched, so it comes over the bridge in pieces. */
async function readChunks({ id, record }: Transfer): Promise<Blob> {
  const plugin = nativePlugin('LmrSkinZip', 'readChunk');
  record['readVia'] = plugin ? 'chunk' : 'no-chunk';
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  // Without the plugin the loop doesn't run at all and the error below follows. With full pieces,
  // a file of 600,000 bytes is read at offsets 0, 262,144 and 524,288.
  for (let offset = 0; plugin; ) {
    const answer = await plugin.readChunk({ id, offset, max: CHUNK });
    const n = numberOf(answer.n);
    pieces.push(bytesOfBase64(answer.b64 ?? ''));
    offset += n;
    Object.assign(record, { readSt: 1, readN: offset });
    if (answer.eof && offset) return new Blob(pieces);
    // A piece that brings nothing would leave the offset where it is, and the loop would ask for
    // it forever.
    if (n <= 0) break;
  }
  throw new Error('native-empty');
}

async function fetchNative(transfer: Transfer): Promise<Blob> {
  const { url, id, knownBytes, record } = transfer;
  Object.assign(record, { via: 'native', hasPlugin: 1 });
  // Set up before the download starts, so that its first events aren't missed.
  const listening = onNative('LmrSkinZip', 'progress', event => {
    const told = (event as { detail?: typeof event }).detail ?? event;
    // An event without an id is taken as this pack's; one with another id belongs to a different
    // download.
    if (!told.id || String(told.id) === id) emitProg(transfer, numberOf(told.loaded), numberOf(told.total));
  });
  try {
    const { http = -1, len = 0 } = await zipPlugin()!.download({ url, id, knownBytes });
    Object.assign(record, { http, len });
    // Written this way round so that NaN fails as well as 0. It comes before the status, so an
    // empty 404 is logged as native-empty.
    if (!(len > 0)) throw new Error('native-empty');
    if (!isGood(http)) throw new Error(`http-${http}`);
    transfer.emit(ALL_IN);
    return await readChunks(transfer);
  } catch (error) {
    const message = messageOf(error);
    // Only no-pack and the http- words keep their text. Setting the reason also tells timedEnsure
    // not to log this failure a second time.
    record['reason'] = /^(no-pack$|http-)/.test(message) ? message : 'native-empty';
    probe('player-skin.pack', { key: record['reason'], ...record });
    throw error;
  } finally {
    listening?.remove();
  }
}

const fetchPackBuffer = (transfer: Transfer) => (zipPlugin() ? fetchNative(transfer) : fetchXhr(transfer));

/** Never rejects. Each attempt leaves one record in the log. */
async function timedEnsure(
  { id, pack, size, sha256 }: SkinCatalogItem,
  hooks: PackEnsureHooks,
): Promise<boolean> {
  const placeOf = (url: string) => ({ host: packHost(url), hasQuery: flag(url.includes('?')) });
  if (!packUrlOk(id, pack)) {
    probe('player-skin.pack', {
      reason: pack ? 'reject-pack-url' : 'no-pack',
      id,
      key: id,
      ...placeOf(pack),
    });
    return false;
  }
  const record: PackTimingRecord = {
    id,
    key: id,
    via: 'xhr',
    size,
    ...placeOf(pack),
    hasPlugin: 0,
    http: -1,
    len: 0,
    bufN: 0,
    ...Object.fromEntries(STEPS.map(step => [step, -1])),
  };
  const startedAt = Date.now();
  // The time is written only after the step has succeeded; a throw passes through and leaves -1.
  async function timed<T>(step: (typeof STEPS)[number], run: () => T | Promise<T>): Promise<T> {
    const at = Date.now();
    const result = await run();
    record[step] = Date.now() - at;
    return result;
  }
  const settle = (outcome: object) =>
    probe('player-skin.pack', { ...record, totalMs: Date.now() - startedAt, ...outcome });

  try {
    const url = await timed('signMs', () => resolveFetchUrl(id, pack, zipPlugin() !== null));
    // The signed address may have another host or a query, so both are noted anew.
    Object.assign(record, placeOf(url));
    const archive = await timed('fetchMs', () =>
      fetchPackBuffer({ url, id, knownBytes: size, emit: hooks.emit, record }),
    );
    record['bufN'] = archive.size;
    // Without a hash in the catalogue there is nothing to compare with, so the pack is refused.
    if (!sha256) throw new Error('empty-sha');
    const bytes = new Uint8Array(await archive.arrayBuffer());
    if ((await timed('shaMs', () => sha256Hex(bytes))) !== sha256.toLowerCase()) throw new Error('sha-miss');
    const files = await timed('unzipMs', () => unzipEntries(bytes));
    const theme = await timed('applyMs', async () => {
      if (!files.has(MANIFEST)) throw new Error('no-theme');
      const manifest: unknown = JSON.parse(await files.get(MANIFEST)!.text());
      if (!isManifestOf(id, manifest)) throw new Error('theme-id');
      if (!hooks.applyTheme(manifest, files)) throw new Error('apply-reject');
      return manifest;
    });
    // If writing rejects, onWritten is never called, and a pack that is only partly on the disk
    // doesn't count as installed. The theme has been applied by then.
    await timed('writeMs', () => hooks.writePackFiles(files));
    await timed('persistMs', () => hooks.onWritten(theme, files));
    settle({ reason: 'timing' });
    return true;
  } catch (error) {
    const err = messageOf(error);
    // An error without a word in REASONS is logged as fetch-fail with its text beside it: theme-id
    // gives reason fetch-fail and err theme-id.
    const reason = REASONS.get(err);
    // Signing and the phone's download have told of theirs.
    if (!record['reason'] && err !== 'oss-miss') settle(reason ? { reason } : { reason: 'fetch-fail', err });
    return false;
  }
}

const facade = { fetchPackBuffer, timedEnsure };

declare global {
  interface Window {
    LmrThemePackFetch?: typeof facade;
  }
}

export function installPackFetch(): void {
  // packFetch reads this global as soon as the script has loaded, so it has to be set by then.
  window.LmrThemePackFetch = facade;
}
