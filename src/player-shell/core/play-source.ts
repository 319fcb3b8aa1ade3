import { probe } from '../../kernel/probe';
import { readText } from '../../kernel/storage/storage';
import { MODE_KEY } from '../../kernel/storage/stored-keys';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, type WorkTrack } from '../../kernel/work';
import {
  expirySeconds,
  isOfflinePlayUrl,
  isUnsignedYpUrl,
  runsOut,
  withStreamFlag,
  writtenExpiry,
} from './address/play-address';
import { isNativeEngineFlagOn } from './engine-flag';
import { heldBy, takeOf } from './held-track';
import type { PlayerCore } from './player-core';
import type { AuthBag, PlaybackSource } from './player-types';

export interface SourceSwitch {
  /** The work that the switch is meant for, when it isn't the current one. */
  workId?: string | number;
  /** The own recording to play. */
  takeId?: string | number;
  /** False: stay silent. */
  autoplay?: boolean;
  /** 0: from the beginning. */
  seek?: number | string;
}

const OFFLINE_WAIT_MS = 300;

export function stateSource(core: PlayerCore, source: PlaybackSource): void {
  core._queueFromMyRead = source === 'myRead';
  // For an own recording `setPlaybackSource` follows, which still has to see what played before.
  if (source !== 'myRead') core.playbackSource = source;
}

/** The address to play for a track, from the source that is chosen now. */
export async function resolvePlayUrl(core: PlayerCore, track: WorkTrack): Promise<string> {
  core.end.settleLoopRule();
  const bag: AuthBag = {};
  track._authBag = bag;
  if (core.playbackSource === 'square') {
    const access = window.LumoraAudioAccess;
    if (!access) throw new Error('还没有这首投稿');
    return access.resolveSquareShareUrl(track);
  }
  if (core.playbackSource === 'myRead') return ownRecordingUrl(core, track);
  return workUrl(track, bag);
}

function ownRecordingUrl(core: PlayerCore, track: WorkTrack): Promise<string> {
  const take = takeOf(core, track);
  if (!take) {
    const workId = track.id ?? 0;
    const key = `take-missing:${idOf(track)}`;
    probe('follow-read.take-missing', { reason: 'no-id', workId, src: 'myRead', key });
    throw new Error('没给录音号');
  }
  const access = window.LumoraAudioAccess;
  if (!access) throw new Error('还没有录音');
  return access.resolveFollowReadUrl({ ...track, take_id: take });
}

/** A copy on the phone wins when it is found in time; the server is asked at the same moment. */
async function workUrl(track: WorkTrack, bag: AuthBag): Promise<string> {
  const access = window.LumoraAudioAccess;
  const signing = access && idOf(track) ? access.resolveTrackUrl(track, {}, bag) : null;
  // A copy on the phone may make its failure unimportant.
  signing?.catch(() => {});
  const offline = track._lmrCopyBroke ? '' : await offlineUrl(track, bag);
  if (offline) return offline;
  if (signing) return forAnalysis(track, await signing);

  const own = track.playback_url ?? '';
  if (!own) throw new Error('缺少作品 id，无法鉴权播放');
  if (isUnsignedYpUrl(own)) throw new Error('音频需鉴权，请升级客户端');
  return access?.absolutePlayUrl(own) ?? own;
}

async function offlineUrl(track: WorkTrack, bag: AuthBag): Promise<string> {
  const asked = performance.now();
  const lookup = window.LumoraAudioCache?.resolveOfflineUrl(track);
  let timer = 0;
  const limit = new Promise<string>(resolve => {
    timer = window.setTimeout(() => {
      bag.offlineTimedOut = 1;
      resolve('');
    }, OFFLINE_WAIT_MS);
  });
  const found = await Promise.race([lookup ?? '', limit]);
  clearTimeout(timer);
  bag.offlineMs = Math.round(performance.now() - asked);
  return found;
}

/** The wave mode draws the sound, which only the proxy's stream lets the page read. */
function forAnalysis(track: WorkTrack, url: string): string {
  const proxy = track._audioProxyUrl;
  if (!proxy || isOfflinePlayUrl(url) || isNativeEngineFlagOn()) return url;
  return readText(MODE_KEY) === 'wave' ? withStreamFlag(proxy) : url;
}

/** Whether the address that sounds now is about to expire. */
export function isSignedUrlStale(core: PlayerCore, track: WorkTrack | null): boolean {
  const sounding = core._usingNative ? core._nativeUrl : core.audio.currentSrc || core.audio.src;
  if (isOfflinePlayUrl(sounding)) return false;
  const written = writtenExpiry(sounding || track?.playback_url || '');
  return runsOut(expirySeconds(track?._audioExpiresAt) || written);
}

/** False: it failed. Null: the user has asked for something else meanwhile. */
export async function setPlaybackSource(
  core: PlayerCore,
  source: PlaybackSource,
  how: SourceSwitch = {},
): Promise<boolean | null> {
  const wanted: PlaybackSource = source === 'myRead' || source === 'square' ? source : 'work';
  const before = core.getPlaybackSource();
  const { track } = core;
  const target = String(how.workId ?? '');
  const elsewhere = target !== '' && target !== idOf(track);
  const ownTake = track?.take_id;
  rememberTake(core, how, target, elsewhere ? null : track);
  if (before !== 'myRead') core._workTime = core.getState().currentTime;
  core.playbackSource = wanted;
  if (elsewhere) return true;
  if (!track) return false;

  // The reload must stay silent until it stands where it should go on.
  const autoplay = how.autoplay !== false;
  if (wanted === 'work' && Number(how.seek ?? 1) === 0) core._workTime = 0;
  const from = wanted === 'work' ? core._workTime : 0;
  core._wantPlaying = false;
  const loading = core.load(track, { force: true, autoplay: false, from });
  const token = core._loadToken;
  const loaded = await loading;
  if (core.track !== track || core._loadToken !== token) return null;
  if (!loaded) {
    core.playbackSource = before;
    track.take_id = ownTake;
    if (before === 'myRead') core._myReadTakeId = core._heldTakeId;
    core.end.settleLoopRule();
    if (heldBy(core, track) === 'fresh') goOn(core, autoplay);
    else await core.load(track, { force: true, autoplay, from: before === 'myRead' ? 0 : core._workTime });
    return false;
  }
  if (core._usingNative) core.seek(from);
  goOn(core, autoplay);
  return true;
}

function goOn(core: PlayerCore, autoplay: boolean): void {
  if (core.getState().playing) core._wantPlaying = true;
  else if (autoplay) core.toggle();
}

function rememberTake(core: PlayerCore, how: SourceSwitch, target: string, track: WorkTrack | null): void {
  if (how.takeId === undefined || how.takeId === null) return;
  const take = wholeNumber(how.takeId);
  core._myReadTakeId = take;
  const work = target || idOf(track);
  if (work && take) core._myReadTakeByWork[work] = take;
  // A row of the user's recordings names its own.
  if (track && take) track.take_id = take;
}
