/*
 * Runs the native surface against a stubbed phone whose preload answers are settled by hand, and
 * checks that a video whose preload was overtaken is prepared afresh.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createNativeSurface } from './native-surface';
import type { Pager } from './pager-state';

test('a preload that answers late does not pass for the one that the phone holds', async () => {
  const answers: (() => void)[] = [];
  const LumoraVideo = {
    preload: () => new Promise<void>(resolve => answers.push(resolve)),
    // Always ready, so only the remembered id can keep video 1 from being taken as preloaded.
    takePreload: async () => ({ ready: true }),
    prepare: vi.fn(async () => {}),
    play: async () => {},
  };
  window.LumoraBridge = { isNative: () => true, plugins: { LumoraVideo } };
  const layer = { setPagerChrome() {}, isLetterboxed: () => false };
  const native = createNativeSurface({ layer } as unknown as Pager);
  onTestFinished(() => {
    native.stopFollowing();
    window.LumoraBridge = undefined;
  });
  const infoOf = (id: number) => ({ id, playback_url: `https://videos.test/${id}.mp4` });

  const preloads = [1, 2].map(id => native.preload(id, infoOf(id)));
  // Video 2 is answered first and video 1 last, although 2 was asked for last.
  for (const answer of answers.reverse()) answer();
  await Promise.all(preloads);
  await native.start({ id: 1, info: infoOf(1), resumeMs: 0, isWanted: () => true });
  expect(LumoraVideo.prepare).toHaveBeenCalledWith(expect.objectContaining({ workId: '1' }));
});
