import { type Exchange, Refusal, Reply } from '../exchange';
import type { Server } from '../server';

/** Addresses of readings, and the readings themselves. */
export function audioRoutes({ on, library, recordings, signedUrls, store }: Server): void {
  const listened = store.part('listened', (): Record<number, number> => ({}));

  on.get('api/get_audio.php', exchange => {
    const started = performance.now();
    const { query } = exchange;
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

  on.get('api/audio_proxy.php', ({ query, headers }) => {
    if (!signedUrls.valid(query))
      return new Reply('This address has run out', { status: 403, type: 'text/plain' });
    return recordings.answer(query.number('work_id'), headers.range);
  });

  on.post('api/report_listen.php', ({ body, user }) => {
    if (user) listened[user.id] = (listened[user.id] ?? 0) + body.number('seconds');
    return { success: true };
  });
}

/** Whoever follows a shared link inside WeChat hears that one work without an account. */
function opensSharedWork({ headers }: Exchange, workId: number): boolean {
  const shared = /[?&]id=(\d+)/.exec(headers.referer ?? '')?.[1];
  return /MicroMessenger/i.test(headers['user-agent'] ?? '') && Number(shared) === workId;
}
