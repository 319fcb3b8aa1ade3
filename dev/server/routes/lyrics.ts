import { createHash } from 'node:crypto';
import type { Server } from '../server';

interface Split {
  /** Of the text that was split. */
  hash: string;
  cues: object[];
}

/** Texts cut into sentences by one phone, kept for all. */
export function lyricRoutes({ on, library, store }: Server): void {
  const splits = store.part('lyricSplits', (): Record<number, Split> => ({}));

  const textHash = (workId: number) => {
    const text = library.text(workId);
    const { yuanwen = '', yiwen = '' } = text ? library.lyrics(text) : {};
    return createHash('sha1').update(`${yuanwen}\n\n${yiwen}`).digest('hex').slice(0, 16);
  };

  on.get('api/lyric-split.php', ({ query }) => {
    const text = library.text(query.number('id'));
    if (!text) return { success: true, hit: 0, reason: 'no-work' };
    const hash = textHash(text.id);
    const split = splits[text.id];
    if (split?.hash === hash) return { success: true, hit: 1, cues: split.cues, hash, reason: 'hit' };
    return { success: true, hit: 0, hash, yuanwen: text.lines.join('\n'), reason: 'miss' };
  });

  /** What is kept is shown to everyone, so only members write, and only for the text as it stands. */
  on.post('api/lyric-split.php', ({ body, user }) => {
    const workId = body.number('workId');
    const hash = body.text('hash');
    const cues = body.records<{ text: unknown }>('cues');
    const refuse = (reason: string) => ({ success: true, saved: false, hit: 0, reason });
    if (!user) return refuse('login');
    if (!library.text(workId) || hash !== textHash(workId)) return refuse('stale');
    if (cues.length < 2 || cues.some(cue => typeof cue.text !== 'string')) return refuse('bad-cues');
    splits[workId] = { hash, cues };
    return { success: true, saved: true, hit: 1, reason: 'put' };
  });
}
