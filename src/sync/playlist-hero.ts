/** The head of a listening list: cover, maker, and what the user can do with it. */
import { watchAccount } from '../kernel/account';
import { element } from '../kernel/element';
import { probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import { toast } from '../kernel/toast';
import { coverSource } from '../kernel/work';
import { demand, REFUSED } from './ask';
import { claimLibrary } from './library-owner';
import type { Playlist } from './playlists';
import { runOnTap } from './run-on-tap';
import { DEFAULT_COVER } from './work-row';

function paintCover({ name, cover_url }: Playlist): void {
  const cover = element<HTMLImageElement>('playlist-cover')!;
  cover.alt = name;
  // Set before the source, so that a failing cover meets this handler. It takes itself off first:
  // a default picture that fails as well would otherwise call it again without end.
  cover.onerror = () => {
    cover.onerror = null;
    cover.src = DEFAULT_COVER;
  };
  cover.src = coverSource(cover_url) || DEFAULT_COVER;
}

function paintActions({ is_mine, is_favorited, can_recommend, is_home_rec }: Playlist): void {
  const keep = element('btn-playlist-favorite')!;
  // A list whose is_mine is missing counts as somebody else's, so the button shows.
  keep.hidden = is_mine === true;
  keep.textContent = is_favorited ? '已收藏' : '收藏';
  const recommend = element('btn-playlist-recommend')!;
  recommend.hidden = !can_recommend;
  recommend.textContent = is_home_rec ? '已推荐' : '推荐';
  // The reason is 'hid' whenever can_recommend is not set, even for a list on the home page:
  // is_home_rec true without can_recommend reports on 0 and hid 1.
  const state = is_home_rec ? 'on' : 'off';
  reportRecommend('rec-btn', can_recommend ? state : 'hid', can_recommend && is_home_rec);
}

function reportRecommend(key: string, reason: string, on: boolean | undefined): void {
  probe('playlist.home-rec', { reason, on: on ? 1 : 0, hid: reason === 'hid' ? 1 : 0, key });
}

const hero = () => document.querySelector<HTMLElement>('.playlist-hero')!;

/** Nothing is known of the list yet. */
export function clearHero(): void {
  element('playlist-page-title')!.textContent = '听单';
  element('btn-playlist-recommend')!.hidden = true;
  hero().hidden = true;
  for (const part of ['name', 'creator', 'favs']) element(`playlist-hero-${part}`)!.textContent = '';
}

/**
 * Paints from the object alone, so a toggle just changes its fields and leaves the painting to
 * bindHero.
 */
export function paintHero(playlist: Playlist): void {
  hero().hidden = false;
  const { name, creator_name, favorite_count } = playlist;
  const texts = {
    'playlist-page-title': name || '听单',
    'playlist-hero-name': name || '听单',
    'playlist-hero-creator': `创建者：${creator_name || '未知'}`,
    'playlist-hero-favs': `${favorite_count || 0} 人收藏`,
  };
  for (const [id, text] of Object.entries(texts)) element(id)!.textContent = text;
  paintCover(playlist);
  paintActions(playlist);
}

/**
 * Changes the object itself, and not before the server has agreed. A refusal goes up to bindHero,
 * which tells the user.
 */
async function toggleFavorite(playlist: Playlist): Promise<void> {
  if (!claimLibrary()) {
    toast('请先登录');
    return window.LmrContentApp?.openLogin();
  }
  const on = !playlist.is_favorited;
  const sameAccount = watchAccount();
  await window.LumoraLibrary!.changePlaylists(on ? 'favorite' : 'unfavorite', { tingdan_id: playlist.id });
  if (!sameAccount()) return;
  playlist.is_favorited = on;
  // The count may come as text or not at all: '3' becomes 4 when favourited, and a missing one
  // ends at 0 when unfavourited, not at -1.
  playlist.favorite_count = Math.max(0, (Number(playlist.favorite_count) || 0) + (on ? 1 : -1));
  toast(on ? '已收藏' : '已取消收藏');
}

async function toggleHomeRecommend(playlist: Playlist): Promise<void> {
  const on = !playlist.is_home_rec;
  const fields = { action: on ? 'recommend' : 'unrecommend', tingdan_id: playlist.id };
  try {
    const { message } = await demand('api/library/home-tingdan.php', fields, REFUSED);
    playlist.is_home_rec = on;
    reportRecommend('rec-toggle', on ? 'on' : 'off', on);
    toast(message || (on ? '已加入首页推荐' : '已移出首页推荐'));
  } catch (error) {
    // The state that still stands: a failed recommend reports on 0, a failed unrecommend on 1.
    reportRecommend('rec-toggle', 'fail', !on);
    throw error;
  }
  // Reached after a success alone, and not waited for, so the button is repainted without it.
  void window.LmrHomeShell?.loadHomeTingdanRec?.();
}

/** `current` gives the list on show. */
export function bindHero(current: () => Playlist | undefined): void {
  const onTap = (id: string, change: (playlist: Playlist) => Promise<void>) =>
    runOnTap(element(id)!, async () => {
      // Held from the tap on: a server answer may put another object on show during the wait, even
      // for the same list. The change then stays with the old object, and painting that would
      // overwrite the newer one.
      const playlist = current()!;
      await change(playlist).catch(error => toast(sentenceOf(error, REFUSED)));
      if (playlist === current()) paintHero(playlist);
    });
  onTap('btn-playlist-favorite', toggleFavorite);
  onTap('btn-playlist-recommend', toggleHomeRecommend);
}
