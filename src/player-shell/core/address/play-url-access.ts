import { probe } from '../../../kernel/probe';
import { wholeNumber } from '../../../kernel/text/whole-number';
import { idOf, type WorkId, type WorkTrack } from '../../../kernel/work';
import type { PlayLaneOptions } from '../../../lanes/play-direct';
import { createListenReport, type ListenReport } from '../listen-report';
import type { AuthBag, PlayUrlReply } from '../player-types';
import { applyReply, signedUrlStillFresh } from './play-url-binding';
import {
  absolutePlayUrl,
  apiUrl,
  askJson,
  type LastAuth,
  lastAuth,
  requestPlayUrl,
  sessionReady,
} from './signing-request';

/** Where playable addresses come from. Also counts how long is listened. */
interface AudioAccess extends ListenReport {
  /** The address of a work's reading: the one at hand while it is good, else a newly signed one. */
  resolveTrackUrl(track: WorkTrack, lane?: PlayLaneOptions, bag?: AuthBag): Promise<string>;
  /** Signs ahead of time. Empty on any failure. */
  prefetchTrackUrl(track: WorkTrack | null, lane?: { press?: 0 | 1 }): Promise<string>;
  /** The user's own recording of a work. */
  resolveFollowReadUrl(track: WorkTrack): Promise<string>;
  /** A member's reading in the square. */
  resolveSquareShareUrl(track: WorkTrack): Promise<string>;
  absolutePlayUrl(url: string): string;
  /** Whether the page was opened for this work through a shared link. */
  isWechatSharePlay(workId: WorkId | undefined): boolean;
  lastAuth: LastAuth;
}

declare global {
  interface Window {
    LumoraAudioAccess?: AudioAccess;
  }
}

const JOIN_MS = 120;
const NO_RECORDING = '还没有录音';
const NO_SHARE = '还没有这首投稿';
const NO_WORK = '无效作品';

interface Signing {
  /** Whether its request has gone out; a prefetch may still wait for its turn. */
  fired: boolean;
  answer: Promise<PlayUrlReply>;
  bag: AuthBag;
}

const underWay = new Map<string, Signing>();

/** The address that a press signed for this work, before the track was known here. */
function armedUrl(track: WorkTrack): string {
  const arm = window.LmrPrefetchDoor?.part<{ urlOf?(id: string): string }>('prefetch.arm');
  return arm?.urlOf?.(idOf(track)) ?? '';
}

function setUrl(track: WorkTrack, url: string): void {
  window.LmrStateWrite!.playbackUrl(track, url);
}

async function resolveTrackUrl(
  track: WorkTrack | null,
  lane: PlayLaneOptions = {},
  bag: AuthBag = {},
): Promise<string> {
  if (!track) throw new Error(NO_WORK);
  if (!track.playback_url) setUrl(track, armedUrl(track));
  if (signedUrlStillFresh(track)) return track.playback_url!;
  window.LmrStateWrite!.audioExpiresAt(track, 0);
  setUrl(track, armedUrl(track));
  if (signedUrlStillFresh(track)) return track.playback_url!;

  const audioId = track.ypf_id ?? track.ypfId;
  if (!idOf(track) && !audioId) throw new Error(NO_WORK);
  const earlier = underWay.get(keyOf(track));
  const reply = earlier && (await joined(earlier, lane, bag).catch(() => null));
  if (reply) return applyReply(track, reply);
  const own = sign(track, lane, bag);
  // The earlier request may still be the first to be answered.
  const first = earlier?.fired ? Promise.any([own, earlier.answer]).catch(() => own) : own;
  return applyReply(track, await first);
}

function keyOf(track: WorkTrack): string {
  return [idOf(track), track.ypf_id ?? track.ypfId ?? '', track.audio_index ?? 0].join(':');
}

/** The answer that another caller waits for already, if it comes soon enough. */
async function joined(signing: Signing, lane: PlayLaneOptions, bag: AuthBag): Promise<PlayUrlReply | null> {
  const playsNow = lane.laneScope !== 'prefetch' && lane.lanePri !== 0;
  if (playsNow && !signing.fired) return null;
  const limit = new Promise<null>(resolve => playsNow && setTimeout(resolve, JOIN_MS, null));
  const reply = await Promise.race([signing.answer, limit]);
  if (reply) {
    const { startDelayMs: _, ...times } = signing.bag;
    Object.assign(bag, times, { joined: 1 });
  }
  return reply;
}

function sign(track: WorkTrack, lane: PlayLaneOptions, bag: AuthBag): Promise<PlayUrlReply> {
  const key = keyOf(track);
  const request = {
    ...lane,
    id: track.id,
    ypfId: track.ypf_id ?? track.ypfId,
    index: track.audio_index ?? 0,
  };
  const waits = lane.laneScope === 'prefetch' || lane.lanePri === 0;
  const fire = () => {
    signing.fired = true;
  };
  const signing: Signing = { fired: !waits, bag, answer: requestPlayUrl(request, bag, fire) };
  const forget = () => {
    if (underWay.get(key) === signing) underWay.delete(key);
  };
  underWay.set(key, signing);
  signing.answer.then(forget, forget);
  return signing.answer;
}

async function prefetchTrackUrl(track: WorkTrack | null, lane?: { press?: 0 | 1 }): Promise<string> {
  if (!track) return '';
  try {
    if (track.square_share_id) return await resolveSquareShareUrl(track);
    const waiting = { lanePri: 0, laneScope: 'prefetch', press: lane?.press === 1 ? 1 : 0 } as const;
    return await resolveTrackUrl(track, waiting);
  } catch {
    return '';
  }
}

/** With the server's code: without a session a recording is no more to be had than a work. */
const refusal = (message: string, { code }: PlayUrlReply) => Object.assign(new Error(message), { code });

async function resolveFollowReadUrl(track: WorkTrack): Promise<string> {
  const workId = wholeNumber(track?.id);
  if (workId <= 0) throw new Error(NO_RECORDING);
  const take = wholeNumber(track.take_id) || wholeNumber(track.follow_take_id);
  await sessionReady();
  const fields = { work_id: workId, json: 1, take_id: take > 0 ? take : undefined };
  const reply = await askJson<PlayUrlReply>(apiUrl('api/follow-read/audio.php', fields));
  if (reply.success && reply.url) return absolutePlayUrl(reply.url);
  const { message } = reply;
  throw refusal(!message || message === '没有这首的录音' ? NO_RECORDING : message, reply);
}

function shareOf(track: WorkTrack): number {
  return Math.max(0, wholeNumber(track.square_share_id) || wholeNumber(track.share_id));
}

async function resolveSquareShareUrl(track: WorkTrack): Promise<string> {
  const shareId = shareOf(track);
  if (!shareId) throw new Error(NO_SHARE);
  const tell = (reason: string, fields: object = {}) =>
    probe('share.audio.probe', {
      reason,
      shareId,
      trackId: idOf(track),
      key: `sq-${shareId}-${reason}`,
      ...fields,
    });
  tell('entry');
  await sessionReady();
  const reply = await askJson<PlayUrlReply>(apiUrl('api/square/audio.php', { share_id: shareId, json: 1 }));
  const hasUrl = reply.url ? 1 : 0;
  if (!reply.success || !reply.url) {
    const msg = (reply.message ?? '').slice(0, 60);
    tell('bad-data', { success: reply.success ? 1 : 0, hasUrl, msg });
    throw refusal(reply.message || NO_SHARE, reply);
  }
  tell('ok', { workId: reply.work_id ?? 0, hasUrl });
  if (!idOf(track) && reply.work_id) track.id = reply.work_id;
  return absolutePlayUrl(reply.url);
}

function isWechatSharePlay(workId: WorkId | undefined): boolean {
  if (!/MicroMessenger/i.test(navigator.userAgent)) return false;
  const shared = wholeNumber(new URLSearchParams(location.search).get('id'));
  return shared > 0 && shared === wholeNumber(workId);
}

export function installAudioAccess(): void {
  window.LumoraAudioAccess = {
    resolveTrackUrl,
    prefetchTrackUrl,
    resolveFollowReadUrl,
    resolveSquareShareUrl,
    absolutePlayUrl,
    isWechatSharePlay,
    lastAuth,
    ...createListenReport(),
  };
}
