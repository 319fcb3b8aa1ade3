/*
 * Runs the heart on the full player's own markup, with a LumoraUserWorks whose answers the tests
 * control. One test lets a lookup answer after a tap, the other lets the save fail, and both
 * compare the heart, the count on the track and the toast.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setUser } from '../../test/become-user';
import { mountMarkup } from '../../test/page';
import type { WorkTrack } from '../kernel/work';
import { setUpPlayer } from '../player-shell/core/player-fixture';
import { favouriteButton } from './favourite-button';
import type { Hub } from './hub-box';

const told = vi.fn();
const heart = () => document.getElementById('full-btn-favorite')!;
/**
 * A timer runs after the waiting promise callbacks, so by then a late answer has had its effect.
 */
const settled = () => new Promise(resolve => setTimeout(resolve));
let track: WorkTrack;
let button: ReturnType<typeof favouriteButton>;
let tellStored: (isFavourite: boolean) => void;
let toggleFavorite: () => Promise<object>;

beforeEach(async () => {
  await mountMarkup('player-shell/full/full-player.html');
  const { core } = setUpPlayer();
  // The count is a string here, so the 6 expected after a tap also shows that it is added to as a
  // number.
  track = { id: 7, title: '静夜思', fav_count: '5' as never };
  core.track = track;
  told.mockClear();
  window.LumoraUserWorks = {
    // The lookup stays open until the test calls tellStored.
    isFavorite: () => new Promise<boolean>(resolve => (tellStored = resolve)),
    toggleFavorite: () => toggleFavorite(),
  } as unknown as Window['LumoraUserWorks'];
  setUser(1);
  button = favouriteButton({
    player: core,
    playerOverlayToast: told,
    refreshUserWorksPanels() {},
  } as Partial<Hub> as Hub);
});

test('the heart keeps what was tapped while the list of favourites was on its way', async () => {
  toggleFavorite = async () => ({ success: true });
  button.updateFavoriteButton(track);
  await button.toggleCurrentFavorite();
  // Answers "not a favourite" after the tap has turned the heart on; the tap has dropped this
  // question, so the heart stays.
  tellStored(false);
  await settled();
  expect([heart().classList.contains('is-on'), track.fav_count, told.mock.calls]).toEqual([
    true,
    6,
    [['已收藏']],
  ]);
});

test('a work that cannot be kept gets its heart and count back', async () => {
  toggleFavorite = () => Promise.reject(new Error('无法收藏'));
  const done = button.toggleCurrentFavorite();
  // Read before done is awaited: the heart and the count change with the tap, not with the save.
  expect([heart().classList.contains('is-on'), track.fav_count]).toEqual([true, 6]);
  await done;
  expect([heart().classList.contains('is-on'), track.fav_count]).toEqual([false, 5]);
  expect(told).toHaveBeenCalledWith('无法收藏');
});
