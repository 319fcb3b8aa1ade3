import { isNativeBridge, nativePlugin, toPageUrl } from '../../../kernel/native-bridge';
import { probe } from '../../../kernel/probe';
import { messageOf } from '../../../kernel/request/message-of';
import { createSharedRuns } from '../../../kernel/request/shared-runs';
import { readText, writeText } from '../../../kernel/storage/storage';
import { whenIdle } from '../../../kernel/when-idle';
import { fillRow, idOf, type WorkId, type WorkTrack } from '../../../kernel/work';
import { currentCore } from '../current-core';

/** A reading kept on the phone: a file of the app in the shell, a blob in a browser. */
export interface AudioCacheMeta {
  work_id: string;
  title: string;
  remote_url: string;
  /** Path within the app's data directory. */
  native_path?: string;
  playback_uri?: string;
  /** In bytes; 0 for files. */
  size: number;
  /** The work with its text, to read along without a network. */
  work?: WorkTrack;
  synced_at?: number;
}

export interface AudioCache {
  init(): Promise<unknown>;
  getWifiOnly(): boolean;
  setWifiOnly(on: boolean): void;
  isCached(workId: WorkId): Promise<boolean>;
  listCached(): Promise<AudioCacheMeta[]>;
  /** The local address of the copy, empty when there is none. Never rejects. */
  resolveOfflineUrl(track: WorkTrack | null): Promise<string>;
  /** What was kept of a work beside its sound. */
  keptWork(workId: WorkId): Promise<WorkTrack | null>;
  /** Rejects with a sentence for the user. */
  downloadTrack(track: WorkTrack | null): Promise<AudioCacheMeta>;
  removeTrack(workId: WorkId): Promise<void>;
}

declare global {
  interface Window {
    LumoraAudioCache?: AudioCache;
  }
}

const WIFI_ONLY_KEY = 'lumora_audio_wifi_only_v1';
const FOLDER = 'lumora-audio';
const IDLE_LIMIT_MS = 3000;
const NOT_A_WORK = '不能缓存跟读录音';

/** Addresses of blobs, which the page must make only once. */
const blobUrls = new Map<string, string>();

/** Works with a copy, once that was read: a tap need not wait for the database to hear that there is none. */
let copied: Set<string> | null = null;

const sharedDownloads = createSharedRuns<AudioCacheMeta>();

const store = () => window.LumoraOfflineStore;

async function readCopied(): Promise<void> {
  await whenIdle(IDLE_LIMIT_MS, IDLE_LIMIT_MS);
  const ids = await store()?.listAudioIds();
  if (ids) copied = new Set(ids);
}

async function keep(copy: AudioCacheMeta): Promise<void> {
  await store()!.setAudioMeta(copy);
  copied?.add(copy.work_id);
}

const getWifiOnly = () => readText(WIFI_ONLY_KEY) === '1';

async function isCached(workId: WorkId): Promise<boolean> {
  return Boolean(await store()?.getAudioMeta(String(workId)));
}

async function resolveOfflineUrl(track: WorkTrack | null): Promise<string> {
  const id = idOf(track);
  if (copied && !copied.has(id)) return '';
  try {
    const copy = id ? await store()?.getAudioMeta(id) : null;
    if (!copy) return '';
    if (!isNativeBridge()) return await blobUrl(id);
    return copy.native_path ? await fileUrl(copy, copy.native_path) : '';
  } catch {
    return '';
  }
}

async function blobUrl(id: string): Promise<string> {
  const known = blobUrls.get(id);
  if (known) return known;
  const blob = await store()!.getAudioBlob(id);
  if (!blob) return '';
  const url = URL.createObjectURL(blob);
  blobUrls.set(id, url);
  return url;
}

async function addressOf(path: string): Promise<string> {
  const files = nativePlugin('Files', 'uri');
  return files ? (await files.uri({ path })).uri || toPageUrl(path) : '';
}

async function fileUrl(copy: AudioCacheMeta, path: string): Promise<string> {
  if (copy.playback_uri) return copy.playback_uri;
  copy.playback_uri = await addressOf(path);
  if (copy.playback_uri) await store()?.setAudioMeta(copy);
  return copy.playback_uri;
}

async function refuseMobileNetwork(): Promise<void> {
  const network = getWifiOnly() ? nativePlugin('Network', 'status') : null;
  if (!network) return;
  const { connectionType } = await network.status();
  if (!['wifi', 'ethernet'].includes(connectionType.toLowerCase())) {
    throw new Error('已开启「仅 WiFi 下载」，请连接 WiFi 后重试');
  }
}

function isRecording(track: WorkTrack): boolean {
  return (
    currentCore()?.getPlaybackSource() === 'myRead' ||
    Boolean(track.square_share_id || track.share_id) ||
    /follow-read/i.test(track.playback_url ?? '')
  );
}

async function download(track: WorkTrack | null): Promise<AudioCacheMeta> {
  const id = idOf(track);
  if (!track || !id) throw new Error('无法下载：缺少作品');
  if (!store()) throw new Error('离线存储不可用');
  if (isRecording(track)) throw new Error(NOT_A_WORK);
  await refuseMobileNetwork();
  const present = await store()!.getAudioMeta(id);
  if (present) return present;

  const access = window.LumoraAudioAccess;
  if (!access) throw new Error('鉴权模块未加载');
  const url = await access.resolveTrackUrl(track);
  const work = track._lmrLyricsLoaded ? fillRow({ id }, track) : undefined;
  const copy = { work_id: id, title: track.title ?? '', remote_url: url, size: 0, work };
  return isNativeBridge() && nativePlugin('Files', 'download') ? saveFile(copy) : saveBlob(copy);
}

/** Each sound has bytes that are no text. The last sign of a text may be cut. */
const TEXT = /^\uFEFF?\s*[<{]|^[^\0\uFFFD]*\uFFFD?$/;

/** A server that has lost a sound may send a page that says so, or mere words. */
async function refuseText(sound: Blob): Promise<void> {
  if (TEXT.test(await sound.slice(0, 64).text())) throw new Error('下载失败');
}

/** The shell doesn't tell what it has brought. A file that the page can't read is taken as it is. */
async function refuseTextFile(path: string, uri: string): Promise<void> {
  if (!uri) return;
  const reading = window.fetch(toPageUrl(uri)).then(answer => (answer.ok ? answer.blob() : null));
  const file = await reading.catch(() => null);
  if (!file) return;
  await refuseText(file).catch(async error => {
    await nativePlugin('Files', 'remove')?.remove({ path });
    throw error;
  });
}

async function saveFile(copy: AudioCacheMeta): Promise<AudioCacheMeta> {
  const { remote_url: url, work_id: id } = copy;
  const ending = /\.(mp3|wav|m4a|aac|ogg)(\?|$)/i.exec(url)?.[1]?.toLowerCase() ?? 'mp3';
  const path = `${FOLDER}/work-${id}.${ending}`;
  await nativePlugin('Files', 'makeFolder')
    ?.makeFolder({ path: FOLDER })
    .catch(() => {});
  await nativePlugin('Files', 'download')!.download({ url, path });
  const uri = await addressOf(path).catch(() => '');
  await refuseTextFile(path, uri);
  const saved = { ...copy, native_path: path, playback_uri: uri };
  await keep(saved);
  return saved;
}

async function saveBlob(copy: AudioCacheMeta): Promise<AudioCacheMeta> {
  const answer = await window.fetch(copy.remote_url, { credentials: 'include', mode: 'cors' }).catch(() => {
    throw new Error('下载失败（Web 可能受跨域限制，请用 App）');
  });
  if (!answer.ok) throw new Error(`下载失败 HTTP ${answer.status}`);
  const blob = await answer.blob();
  await refuseText(blob);
  const saved = { ...copy, size: blob.size };
  // The blob first: a record without one would promise a copy that isn't there.
  await store()!.setAudioBlob(copy.work_id, blob);
  await keep(saved);
  return saved;
}

async function downloadTrack(track: WorkTrack | null): Promise<AudioCacheMeta> {
  const key = idOf(track) || 'cache';
  try {
    const copy = await sharedDownloads(key, () => download(track));
    probe('sync.cache.download', { reason: 'ok', empty: 0, n: 1, key });
    return copy;
  } catch (error) {
    probe('sync.cache.download', { reason: messageOf(error) || 'fail', empty: 1, n: 0, key });
    throw error;
  }
}

async function removeTrack(workId: WorkId): Promise<void> {
  const id = String(workId);
  const copy = await store()?.getAudioMeta(id);
  const url = blobUrls.get(id);
  if (url) URL.revokeObjectURL(url);
  blobUrls.delete(id);
  const path = copy?.native_path;
  const deleting =
    path &&
    nativePlugin('Files', 'remove')
      ?.remove({ path })
      .catch(() => {});
  await Promise.all([store()?.removeAudio(id), deleting]);
}

export function installAudioCache(): void {
  copied = null;
  void readCopied().catch(() => {});
  window.LumoraAudioCache = {
    init: async () => store()?.init(),
    getWifiOnly,
    setWifiOnly: on => void writeText(WIFI_ONLY_KEY, on ? '1' : '0'),
    isCached,
    listCached: async () => (await store()?.listAudioMeta()) ?? [],
    resolveOfflineUrl,
    keptWork: async workId => (await store()?.getAudioMeta(String(workId)))?.work ?? null,
    downloadTrack,
    removeTrack,
  };
}
