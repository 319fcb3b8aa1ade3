/*
 * Keeps the heart of the full player in step with the current work, and shows a tap before it is
 * saved. updateFavoriteButton paints the mark last kept on the track, then asks LumoraUserWorks
 * for the stored one. toggleCurrentFavorite drops that question, paints the new state, saves it
 * and puts the old one back on failure. Both pass their result to show, which keeps the mark on
 * the track and touches the controls just while that track is current.
 */
import { isMember, watchAccount } from '../kernel/account';
import { createLatest } from '../kernel/request/latest';
import { sentenceOf } from '../kernel/request/message-of';
import { wholeNumber } from '../kernel/text/whole-number';
import { idOf, sameWork, type WorkTrack } from '../kernel/work';
import { byId, type Hub } from './hub-box';

export interface FavouriteButton {
  updateFavoriteButton(track: WorkTrack | null): void;
  toggleCurrentFavorite(): Promise<void>;
  addCurrentToPlaylist(): void;
}

declare module '../kernel/work' {
  interface WorkTrack {
    /** What the heart showed last. */
    _favorited?: boolean;
  }
}

const BUTTON = 'full-btn-favorite';

/**
 * Carries its own track, so a state can be put back on the work it belongs to after the player has
 * moved on.
 */
interface Wish {
  on: boolean;
  /** How many keep the work then. */
  count: number;
  track: WorkTrack;
}

function paintHeart(on: boolean, title = on ? '取消收藏' : '收藏'): void {
  const button = byId(BUTTON);
  if (!button) return;
  button.classList.toggle('is-on', on);
  button.title = title;
  button.setAttribute('aria-pressed', String(on));
  const icon = button.querySelector('.lmr-i');
  icon?.classList.toggle('lmr-i-heart-on', on);
  icon?.classList.toggle('lmr-i-heart', !on);
}

export function favouriteButton(hub: Hub): FavouriteButton {
  const latest = createLatest();
  const isCurrent = (track: WorkTrack) => sameWork(hub.player.track, track);

  function show(track: WorkTrack, on: boolean): void {
    // Kept even when another work is current by now, so the heart starts out right when this one
    // comes back.
    track._favorited = on;
    if (!isCurrent(track)) return;
    paintHeart(on);
    hub.player.syncNativeChrome({ track, favorited: on });
    window.LumoraNativeApp?.setNativeActionChrome({ favorited: on });
  }

  function set({ on, count, track }: Wish): void {
    track.fav_count = count;
    show(track, on);
    if (isCurrent(track)) window.LmrRandomActCount?.show(track.like_count, count);
  }

  async function updateFavoriteButton(track: WorkTrack | null): Promise<void> {
    const button = byId(BUTTON);
    if (button) button.hidden = !idOf(track);
    if (!track || !idOf(track)) return;
    const works = window.LumoraUserWorks;
    if (!isMember() || !works) {
      show(track, false);
      // After show, which would otherwise leave the ordinary title in place of the one about
      // signing in.
      paintHeart(false, '登录后可收藏');
      return;
    }
    // Not the last work's heart while the list of favourites is still on its way.
    paintHeart(Boolean(track._favorited));
    // The answer counts just if no newer lookup or tap has come since and the account is still the
    // same; otherwise it could paint another work's or another user's heart.
    const isNewest = latest.begin();
    const sameAccount = watchAccount();
    const on = await works.isFavorite(true, track.id);
    if (isNewest() && sameAccount()) show(track, on);
  }

  async function toggleCurrentFavorite(): Promise<void> {
    const { track } = hub.player;
    if (!track || !idOf(track)) return hub.playerOverlayToast('请先播放作品');
    if (!isMember()) {
      hub.playerOverlayToast('请先登录');
      return hub.openLogin();
    }
    const works = window.LumoraUserWorks;
    if (!works) return;
    // Taken before the change below, as that overwrites both the mark and the count on the track.
    const before = { on: Boolean(track._favorited), count: wholeNumber(track.fav_count), track };
    const on = !before.on;
    // What was asked before the tap is out of date.
    latest.drop();
    // Turning it on makes 5 into 6, turning it off makes 5 into 4, and a count of 0 stays 0.
    set({ on, count: Math.max(0, before.count + (on ? 1 : -1)), track });
    try {
      await works.toggleFavorite(idOf(track), on, track);
      hub.playerOverlayToast(on ? '已收藏' : '已取消收藏');
      hub.refreshUserWorksPanels();
    } catch (error) {
      // Goes to the track that was tapped. If another is current by now, its heart on screen isn't
      // touched.
      set(before);
      hub.playerOverlayToast(sentenceOf(error, '操作失败'));
    }
  }

  return {
    updateFavoriteButton: track => void updateFavoriteButton(track),
    toggleCurrentFavorite,
    addCurrentToPlaylist() {
      const { track } = hub.player.getState();
      if (!track || !idOf(track)) return hub.playerOverlayToast('请先播放作品');
      window.LumoraLibrary?.showAddSheet(track.id, track.title ?? '');
    },
  };
}

/**
 * Hands the function itself to both listeners, so the hub must have toggleCurrentFavorite before
 * this runs.
 */
export function bindFavouriteButton(hub: Hub): void {
  byId(BUTTON)?.addEventListener('click', hub.toggleCurrentFavorite);
  // The phone's own controls have a heart too.
  hub.player.on('nativeFavorite', hub.toggleCurrentFavorite);
}
