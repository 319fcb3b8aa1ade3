/** Keeps sound and title together: an address belongs to the work that it was signed for. */
import { probe } from '../../../kernel/probe';
import { idOf, type WorkId, type WorkTrack } from '../../../kernel/work';
import type { PlayerCore } from '../player-core';
import type { PlayUrlReply } from '../player-types';
import { expirySeconds, isOfflinePlayUrl, runsOut, writtenExpiry } from './play-address';

interface AudioAccessFresh {
  /** Whether a track's own address was signed for this very work, and is good for a while yet. */
  signedUrlStillFresh(track: WorkTrack | null | undefined): boolean;
}

interface PlayBinding {
  /** The record of a failed request for the rows around the current work. */
  aroundWin(
    kind: string,
    url: string,
    scope: string,
    currentId: WorkId | undefined,
    answer?: { success?: boolean; message?: string; http?: number } | null,
    error?: Error | null,
  ): Record<string, string | number>;
}

declare global {
  interface Window {
    LumoraAudioAccessFresh?: AudioAccessFresh;
    LmrPlayBindTrack?: PlayBinding;
  }
}

const OTHER_WORK = '音频与作品不是同一篇';

/** The latest findings, of plays and prefetches alike. */
const last = { wantId: '', urlWorkId: '', heardId: '', titleGot: '', bindOk: 1 as 0 | 1 };

function tell(reason: string, fields: Record<string, string>): void {
  probe('play.bind', { reason, key: `bind-${fields['wantId']}`, ...fields });
}

function differ(a: string, b: string): boolean {
  return Boolean(a && b && a !== b);
}

/** An address that may be played as it is. */
function isAuthedPlayUrl(url: string): boolean {
  return isOfflinePlayUrl(url) || /\/api\/audio_proxy\.php|OSSAccessKeyId=/i.test(url);
}

export function signedUrlStillFresh(track: WorkTrack | null | undefined): boolean {
  const url = track?.playback_url ?? '';
  if (!track || !isAuthedPlayUrl(url)) return false;
  const expiry = expirySeconds(track._audioExpiresAt) || writtenExpiry(url);
  if (expiry ? runsOut(expiry) : !/audio_proxy/i.test(url)) return false;
  const wantId = idOf(track);
  const urlWorkId = track._audioWorkId ?? '';
  if (!differ(wantId, urlWorkId)) return true;
  tell('url-mismatch', { wantId, urlWorkId });
  return false;
}

/** Writes a signing answer into its track. Throws when the answer is for another work. */
export function applyReply(track: WorkTrack, reply: PlayUrlReply): string {
  const wantId = idOf(track);
  const urlWorkId = String(reply.work_id ?? '');
  const alien = differ(wantId, urlWorkId);
  const titleGot = reply.title ? reply.title.slice(0, 24) : last.titleGot;
  Object.assign(last, { wantId, urlWorkId, titleGot, bindOk: alien ? 0 : 1 });
  if (alien) {
    tell('url-mismatch', { wantId, urlWorkId, titleGot });
    throw new Error(OTHER_WORK);
  }
  if (wantId && !urlWorkId) tell('url-id-empty', { wantId, urlWorkId, titleGot });

  window.LmrStateWrite!.playbackUrl(track, reply.url);
  window.LmrStateWrite!.audioExpiresAt(track, reply.expires_at ?? 0);
  track._audioAccess = reply.access;
  track._audioProxyUrl = reply.proxy_url ?? '';
  track._audioWorkId = urlWorkId || wantId;
  return reply.url;
}

/** Refuses to hand the phone's engine a track, or an address, of another work than the wanted one. */
export function refuseOtherWork(track: WorkTrack, wanted: string): void {
  const id = idOf(track);
  const urlWorkId = track._audioWorkId ?? '';
  if (!differ(wanted, id) && !differ(wanted, urlWorkId)) return;
  tell('url-mismatch', { wantId: wanted, urlWorkId: urlWorkId || id });
  throw new Error(OTHER_WORK);
}

/** Notes which work still sounds when another one is about to load. */
export function noteHeard(core: PlayerCore, wantId: string): void {
  const heardId = core._nativeTrackId || core._htmlTrackId;
  Object.assign(last, { wantId, heardId });
  if (!differ(heardId, wantId)) return;
  last.bindOk = 0;
  tell('heard-alien', { wantId, heardId, titleGot: last.titleGot });
}

/** What the record of a track switch tells of the binding. */
export function lastBinding(): { urlWorkId: string; heardId: string; bindOk: 0 | 1 } {
  const { urlWorkId, heardId, bindOk } = last;
  return { urlWorkId, heardId, bindOk };
}

const aroundWin: PlayBinding['aroundWin'] = (kind, url, scope, currentId, answer, error) => ({
  via: 'js',
  reason: 'around-miss',
  around: 0,
  key: `${error ? 'around-fail' : 'around-miss'}-${kind}`,
  kind,
  scope,
  url: url.slice(0, 80),
  http: answer?.http ?? 0,
  msg: (error?.message || answer?.message || (answer?.success ? '' : 'empty')).slice(0, 40),
  curId: String(currentId ?? ''),
});

export function installPlayBinding(): void {
  window.LumoraAudioAccessFresh = { signedUrlStillFresh };
  window.LmrPlayBindTrack = { aroundWin };
}
