/** What stands around the picture: title, author, like, favourite, comments. */

import { isMember, watchAccount } from '../kernel/account';
import { html, toElement } from '../kernel/html';
import { onAccountChange } from '../kernel/page-events';
import { flag, probe } from '../kernel/probe';
import { encodeFields } from '../kernel/request/request';
import { labelWithCount } from '../kernel/text/counted-label';
import { flagOf } from '../kernel/text/ragged';
import { toast } from '../kernel/toast';
import type { WorkId } from '../kernel/work';
import { part } from './pager-layer';
import { currentId, type Pager } from './pager-state';
import {
  apiRoot,
  askVideos,
  fmtN,
  parseArtist,
  parsePiece,
  type VideoFeedItem,
  type VideoPlayInfo,
} from './video-records';

/**
 * Paints the texts, counts and switches around the current video, and handles taps on like,
 * favourite and comments. During a load the feed row is painted first and the play information
 * later, over it. The variable liked keeps the like painted last, which decides what the next tap
 * asks for. Before an answer is painted, the code checks that the account and the video in view
 * are still those it was asked for. A change of account empties the cache and the switches, then
 * asks again.
 */
const POP_MS = 650;

function paintSwitch(name: string, icon: string, on: boolean): void {
  const button = part(name);
  button.classList.toggle('is-on', on);
  button.setAttribute('aria-pressed', String(on));
  // Replaces the whole class of the button's first child, which must therefore be the icon. The
  // heart switched on becomes lmr-i-heart-on.
  button.firstElementChild!.className = `lmr-i lmr-i-${icon}${on ? '-on' : ''}`;
}

export function createMeta({ state, infos, layer }: Pager) {
  let liked = false;
  /** Those whose like is on its way. */
  const asking = new Set<WorkId>();

  // False once the pager has closed, even though the index still points to that video.
  const isShown = (id: WorkId) => state.open && currentId(state) === id;

  function paintMeta(row: VideoFeedItem, info?: VideoPlayInfo): void {
    // An empty value in the play information falls back to the feed row, and a field missing in
    // both gives an empty string.
    const field = (name: keyof VideoFeedItem) => String(info?.[name] || row[name] || '').trim();
    const piece = field('piece') || parsePiece(field('title'));
    const artist = field('artist') || (field('title') && parseArtist(field('title')));
    const avatar = part<HTMLImageElement>('ava');
    part('title').textContent = piece;
    part('artist').textContent = artist;
    avatar.hidden = !field('author_ava');
    // Without this the picture of the author before would stay loaded in the hidden element.
    if (avatar.hidden) avatar.removeAttribute('src');
    else avatar.src = field('author_ava');
    const told = { piece: piece.slice(0, 40), artist: artist.slice(0, 20), ava: flag(!avatar.hidden) };
    probe('video.title', { reason: 'parse', key: `t-${row.id}`, id: row.id, ...told });
  }

  function paintSocial({ is_liked, like_count, comment_count }: Partial<VideoPlayInfo>): void {
    liked = flagOf(is_liked);
    paintSwitch('like', 'like', liked);
    paintCount('like', '赞', like_count);
    // The answer to a like carries no comment count, so the number on screen is left alone then.
    if (comment_count !== undefined) paintCount('cmt', '评论', comment_count);
    void paintFavState();
  }

  function paintCount(key: 'like' | 'cmt', name: string, count: Parameters<typeof fmtN>[0]): void {
    part(`${key}-n`).textContent = fmtN(count);
    labelWithCount(part(key), name, fmtN(count));
  }

  async function paintFavState(): Promise<void> {
    // Both are taken before the wait, to be compared after it. For a guest the favourites are not
    // asked and the switch goes off.
    const [id, mine] = [currentId(state), watchAccount()];
    const isFavorite = isMember() && (await window.LumoraUserWorks?.isFavorite(true, id));
    if (isShown(id) && mine()) paintSwitch('fav', 'heart', Boolean(isFavorite));
  }

  /** Reads the counts anew; without an answer those on screen stay. */
  async function refresh(): Promise<void> {
    const [id, mine] = [currentId(state), watchAccount()];
    // Must precede the fetch, which would otherwise return the cached counts. If the pager is
    // closed, nothing is asked now.
    infos.forget(id);
    const info = state.open ? await infos.fetchPlay(id, state.land).catch(() => null) : null;
    if (info && isShown(id) && mine()) paintSocial(info);
  }

  // A toggle sends the state it wants, not a flip: while liked is false it sends set with liked 1.
  // An add doesn't depend on liked.
  async function postLike(action: 'add' | 'toggle'): Promise<void> {
    // A second tap on the same video is dropped while its like is on its way; another video can
    // still be liked.
    if (asking.has(currentId(state))) return;
    const [id, mine] = [currentId(state), watchAccount()];
    // A tap after a lost answer must not take the like back.
    const wish = action === 'add' ? { action } : { action: 'set', liked: Number(!liked) };
    try {
      asking.add(id);
      const url = `${apiRoot()}/api/work-like.php`;
      const answer = await askVideos<{ liked: boolean; like_count: number }>(
        url,
        '赞失败',
        encodeFields({ id, ...wish }),
      );
      if (!mine()) return;
      const news = { is_liked: answer.liked, like_count: answer.like_count };
      // Done even if the user has swiped on, so that coming back to this video shows the new like.
      // Both the upright and the landscape entry are changed.
      infos.update(id, news);
      if (isShown(id)) paintSocial(news);
      const told =
        action === 'add'
          ? { reason: 'dbl-add', key: 'lk-add' }
          : { reason: answer.liked ? 'on' : 'off', key: 'lk-t' };
      probe('video.like', { ...told, id });
    } catch {
      probe('video.like', { reason: 'fail', key: 'lk-fail', id, persist: true });
      if (mine()) toast('点赞失败');
    }
    asking.delete(id);
  }

  /** True for a member. A guest is asked to sign in. */
  function mayAct(name: string, key: string): boolean {
    if (isMember()) return true;
    probe(name, { reason: 'need-login', key: `${key}-login`, id: currentId(state) });
    window.LmrContentApp!.openLogin();
    return false;
  }

  async function toggleFav(): Promise<void> {
    // The row is held from the start, so a swipe during the waits can't turn the favourite to
    // another video.
    const row = state.feed[state.index]!;
    const report = (reason: string, key: string) => probe('video.fav', { reason, key, id: row.id });
    const [works, mine] = [window.LumoraUserWorks, watchAccount()];
    if (!mayAct('video.fav', 'fv')) return;
    if (!works) return report('no-api', 'fv-miss');
    try {
      // The wish is the opposite of what is stored, not of what the button shows, so a stale
      // button can't reverse it.
      const wanted = !(await works.isFavorite(true, row.id));
      if (!mine()) return;
      // The row of a shared link has nothing but the id.
      await works.toggleFavorite(row.id, wanted, { ...row, title: row.title || infos.known(row.id)?.title });
      // Reads the stored state again for the video now in view, which may no longer be this row.
      await paintFavState();
      report(wanted ? 'on' : 'off', 'fv');
    } catch {
      report('fail', 'fv-fail');
    }
  }

  function openComments(): void {
    if (!mayAct('video.comment', 'cmt')) return;
    const id = currentId(state);
    const view = window.LmrFullPlayerView?.active;
    // A row may have an empty title, and then the one on screen serves. Without an active view
    // nothing opens, and only the probe is told.
    view?.openCommentsForWork(id, state.feed[state.index]!.title || part('title').textContent!);
    probe('video.comment', { reason: view ? 'open' : 'no-ui', key: view ? 'cmt' : 'cmt-miss', id });
  }

  part('like').addEventListener('click', () => void postLike('toggle'));
  part('fav').addEventListener('click', () => void toggleFav());
  part('cmt').addEventListener('click', openComments);
  onAccountChange(() => {
    // Comes before the refresh, which by itself forgets only the current video; the others would
    // keep the likes of the account before.
    infos.forgetAll();
    liked = false;
    // The switches go off at once, so the former account's marks don't stand while the new answer
    // is awaited.
    paintSwitch('like', 'like', false);
    paintSwitch('fav', 'heart', false);
    void refresh();
  });

  return {
    paintMeta,
    paintSocial,
    refresh,
    /** A double tap likes, and never takes a like away. */
    likeOnce(x: number, y: number): void {
      const pop = toElement(html`<span class="lmr-vp-heart-pop" aria-hidden="true">👍</span>`);
      Object.assign(pop.style, { left: `${x}px`, top: `${y}px` });
      // The thumb pops up on each double tap, even when the video is already liked and no request
      // follows.
      layer.root.append(pop);
      setTimeout(() => pop.remove(), POP_MS);
      if (liked) probe('video.like', { reason: 'dbl-keep', key: 'lk-keep', id: currentId(state) });
      else void postLike('add');
    },
  };
}
