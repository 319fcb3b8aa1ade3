/*
 * Hands out signed addresses for readings and serves the sound itself. get_audio decides who may
 * listen and signs the id of the work; audio_proxy looks only at whether the address is still
 * valid, not at who asks.
 */
import { type Exchange, Refusal, Reply } from '../exchange';
import type { Server } from '../server';

/** Addresses of readings, and the readings themselves. */
export function audioRoutes({ on, library, recordings, signedUrls, takes, uploads }: Server): void {
  on.get('api/get_audio.php', exchange => {
    const started = performance.now();
    const { query } = exchange;
    // Either name of the id will do; ypf_id wins unless it is missing or 0.
    const text = library.text(query.number('ypf_id') || query.number('id'));
    if (!text) throw new Refusal('作品不存在', { code: 'NOT_FOUND' });
    if (!exchange.user && !opensSharedWork(exchange, text.id))
      throw new Refusal('请先登录后再播放', { code: 'LOGIN_REQUIRED' });
    recordings.warm(text.id);
    const signed = signedUrls.sign({ work_id: text.id }, exchange);
    const ms = Math.round(performance.now() - started);
    return {
      success: true,
      ...signed,
      proxy_url: signed.url,
      work_id: text.id,
      title: text.title,
      access: 'full',
      delivery: 'proxy',
      timing: { bootMs: 0, userMs: 0, trackMs: 0, permMs: 0, signMs: ms, restMs: 0, totalMs: ms },
    };
  });

  on.get('api/audio_proxy.php', async exchange => {
    const { query, headers } = exchange;
    if (!signedUrls.valid(query))
      return new Reply('This address has run out', { status: 403, type: 'text/plain' });
    const take = takes.find(query.number('take_id'));
    // A take with a file of its own is answered from the uploads. If there is none, or that gives
    // null, the recording of the take's work, or of the work named in the address, is sent.
    const recorded = take?.file ? await uploads.answer(take.file, exchange) : null;
    return recorded ?? recordings.answer(take?.workId ?? query.number('work_id'), headers.range);
  });
}

/** Whoever follows a shared link inside WeChat hears that one work without an account. */
function opensSharedWork({ headers }: Exchange, workId: number): boolean {
  // A referer with ?id=12 opens work 12 alone. Without an id, Number(undefined) is NaN, which
  // equals no work.
  const shared = /[?&]id=(\d+)/.exec(headers.referer ?? '')?.[1];
  return /MicroMessenger/i.test(headers['user-agent'] ?? '') && Number(shared) === workId;
}
