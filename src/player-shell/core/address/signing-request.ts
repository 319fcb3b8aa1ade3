/*
 * Sends the request that signs an address, and turns the reply into absolute addresses or an error
 * that carries the server's code. A request first waits for the session, then for its turn in the
 * lanes if there are any, and only then goes out. Timings go into the caller's `bag` and into the
 * shared `lastAuth`, which later requests overwrite. Requests to other endpoints use the same
 * headers and session wait, but leave judging the reply to their callers.
 */
import { probe } from '../../../kernel/probe';
import type { AbortFetchOptions, FetchAnswer, FetchTally } from '../../../kernel/request/abort-fetch';
import { APP_HEADER } from '../../../kernel/request/own-servers';
import { encodeFields, type Fields } from '../../../kernel/request/request';
import type { WorkId } from '../../../kernel/work';
import type { PlayLaneOptions } from '../../../lanes/play-direct';
import type { AuthBag, PlayUrlReply, ServerTimes } from '../player-types';
import { isOfflinePlayUrl } from './play-address';

const NO_AUDIO = '无法获取音频';
const SIGN_IN_FIRST = '请先登录后再播放';

/** What became of the latest signing request, of any track. */
export interface LastAuth extends FetchTally {
  sessMs: number;
  fetchMs: number;
  laneMs: number;
  srv: ServerTimes | null;
  delivery: string;
  /**
   * Here `code` and `phase` are filled by failures other than LOGIN_REQUIRED, and emptied when the
   * next signing request starts.
   */
  code?: string;
  phase?: 'abort' | 'http' | 'no-response';
}

type RefusedError = Error & { code?: string; payload?: unknown };

interface SigningRequest extends PlayLaneOptions {
  id?: WorkId;
  index?: number;
  /** Asked for alone when given. */
  ypfId?: WorkId;
}

/**
 * Changed in place and never replaced, because the access object hands out this very reference.
 */
export const lastAuth: LastAuth = {
  http: 0,
  abort: 0,
  sessMs: 0,
  fetchMs: 0,
  laneMs: 0,
  srv: null,
  delivery: '',
};

export function apiUrl(path: string, fields: Fields): string {
  return window.LMR_CONTENT_CONFIG!.apiUrl(path, encodeFields(fields));
}

/**
 * Empty, complete and offline addresses pass unchanged. Others go behind the media base: `a.mp3`
 * gets a slash in between, `/a.mp3` doesn't.
 */
export function absolutePlayUrl(url = ''): string {
  if (!url || /^https?:/i.test(url) || isOfflinePlayUrl(url)) return url;
  return `${window.LMR_CONTENT_CONFIG!.mediaBase}${url.startsWith('/') ? '' : '/'}${url}`;
}

function headers(extra: Record<string, string> = {}): Record<string, string> {
  const own = { [APP_HEADER]: '1', ...extra };
  return window.LumoraNativeApp?.nativeRequestHeaders(own) ?? own;
}

/** A stored session travels in the headers, so only without one does the first sound wait for the cookie. */
export async function sessionReady(): Promise<void> {
  const app = window.LumoraNativeApp;
  // The sync starts even when nobody waits for it, and its failure is swallowed so that it can't
  // stop a play. Outside the app there is nothing to wait for.
  const syncing = app?.syncNativeSessionCookie().catch(() => {});
  if (!app?.readNativeSession()) await syncing;
}

/** JSON from an endpoint other than the signing one. */
export async function askJson<T>(url: string, options: AbortFetchOptions = {}): Promise<FetchAnswer<T>> {
  // Must be a plain object: a `Headers` instance would spread to nothing.
  const given = options.headers as Record<string, string> | undefined;
  if (!window.LmrAbortFetch) throw new Error(NO_AUDIO);
  return window.LmrAbortFetch.run<T>(url, { ...options, headers: headers(given) }, lastAuth);
}

/** Asks the server for the address of a reading. `bag` receives what took how long. */
export async function requestPlayUrl(
  request: SigningRequest,
  bag: AuthBag,
  started: () => void,
): Promise<PlayUrlReply> {
  const { id, ypfId, index } = request;
  if (!ypfId && !id) throw new Error('缺少作品 id');
  const url = apiUrl('api/get_audio.php', ypfId ? { ypf_id: ypfId } : { id, index });

  const asked = performance.now();
  const sinceAsked = () => Math.round(performance.now() - asked);
  const blank = { sessMs: 0, fetchMs: 0, srv: null, delivery: '' };
  Object.assign(lastAuth, blank, { code: '', phase: undefined });
  // Written into the caller's object, since a play that joins this request copies its times from
  // there. A `laneMs` that the caller brought survives; the other figures start from zero.
  Object.assign(bag, { laneMs: 0, ...bag, ...blank, http: 0, abort: 0, measured: 1 } satisfies AuthBag);
  await sessionReady();
  bag.sessMs = lastAuth.sessMs = sinceAsked();

  // The lanes decide when this runs. `started` comes first, so that a play can see from then on
  // that the request may be joined. The delay counts from before the session wait and so includes
  // it.
  const start = (signal?: AbortSignal) => {
    started();
    bag.startDelayMs = sinceAsked();
    return window.LmrPlayAuthFetch!.run<PlayUrlReply>(url, { headers: headers(), signal }, bag);
  };
  const lanes = window.LmrPlayDirectFetch;
  const reply = await (lanes ? lanes.admit(url, request, start) : start());
  // Has to come before the check of the reply, which derives `phase` from these values.
  Object.assign(lastAuth, { fetchMs: bag.fetchMs, http: bag.http, abort: bag.abort });
  refuseFailure(reply);

  const times = serverTimes(request, reply.timing);
  bag.srv = lastAuth.srv = times;
  bag.delivery = lastAuth.delivery = String(reply.delivery ?? '').slice(0, 20);
  return {
    ...reply,
    url: absolutePlayUrl(reply.url),
    proxy_url: reply.proxy_url && absolutePlayUrl(reply.proxy_url),
  };
}

function refuseFailure(reply: FetchAnswer<PlayUrlReply>): void {
  const { code = '', message = '' } = reply;
  // Checked ahead of `success`, so a reply that claims success is refused as well.
  if (code === 'LOGIN_REQUIRED') {
    probe('net.sched', { reason: 'login-required', key: 'get-audio' });
    throw refused(message || SIGN_IN_FIRST, code, reply);
  }
  if (reply.success && reply.url) return;
  probe('net.sched', {
    reason: 'get-fail',
    persist: true,
    key: 'get-audio',
    code: String(code).slice(0, 40),
    msg: message.slice(0, 80),
    http: reply._httpStatus ?? 0,
  });
  lastAuth.code = String(code);
  // An abort outranks a status: aborted gives `abort`, else a status such as 500 gives `http`, and
  // 0 gives `no-response`.
  lastAuth.phase = lastAuth.abort ? 'abort' : lastAuth.http ? 'http' : 'no-response';
  throw refused(message || NO_AUDIO, code, reply);
}

function refused(message: string, code: string, payload: unknown): RefusedError {
  return Object.assign(new Error(message), { code, payload });
}

function serverTimes({ id, ypfId }: SigningRequest, timing: PlayUrlReply['timing'] = {}): ServerTimes {
  // -1 stands for unknown, to keep it apart from a measured 0. Null and the empty string are
  // excluded by name because `Number` would make them 0; '12.6' becomes 13.
  const ms = (name: string) => {
    const value = timing[name];
    const known = value !== null && value !== undefined && value !== '' && Number.isFinite(Number(value));
    return known ? Math.round(Number(value)) : -1;
  };
  return {
    id: String(id ?? ypfId ?? ''),
    boot: ms('bootMs'),
    user: ms('userMs'),
    track: ms('trackMs'),
    perm: ms('permMs'),
    sign: ms('signMs'),
    rest: ms('restMs'),
    total: ms('totalMs'),
  };
}
