/*
 * Asks for 300 missing faces at once and counts the pictures decoded for copying. The room of 100
 * falls to 0 at the hundredth face, so the 101st starts no copy.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { avatarSources } from './avatar-cache';

test('of hundreds of faces only as many are copied as the phone keeps', async () => {
  onTestFinished(() => void vi.restoreAllMocks());
  const AvatarHelper = { getValidAvatarUrl: (path: string) => location.origin + path, DEFAULT_AVATAR: '' };
  Object.assign(window, { AvatarHelper });
  vi.spyOn(window, 'requestIdleCallback').mockImplementation(run => setTimeout(run));
  const decode = vi.spyOn(HTMLImageElement.prototype, 'decode').mockRejectedValue(new Error('No picture'));
  const sourceOf = avatarSources(5);
  for (let face = 0; face < 300; face++) sourceOf(`/none/${face}.webp`);
  await expect.poll(() => decode.mock.calls.length).toBeGreaterThanOrEqual(100);
  // Copies are made one after another, so a surplus one would show only after the poll has ended.
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(decode).toHaveBeenCalledTimes(100);
});
