/*
 * Runs `seekProgress` in a page without the phone's engine and checks two things: which positions
 * reach `core.seek`, and that the answer of `after` comes back whether or not a seek took place.
 */
import { expect, test, vi } from 'vitest';
import { setUpPlayer, works } from '../../player-shell/core/player-fixture';
import { installLyricSteps } from './lyric-steps';

// `[[30]]` means one call with the single argument 30, and `[]` means no call. The playing work
// has id 1, so the row with id 2 must not seek.
test.each([
  ['goes back to a place', 30, 1, 'work', [[30]]],
  ['does not go back by a few seconds', 4.9, 1, 'work', []],
  ['leaves another work alone', 30, 2, 'work', []],
  ['leaves a recording alone', 30, 1, 'myRead', []],
] as const)(
  'a page that restores a position %s, and then goes on',
  async (_what, seconds, id, source, sought) => {
    const { core } = setUpPlayer();
    installLyricSteps();
    core.track = works(1)[0]!;
    core.playbackSource = source;
    const seek = vi.spyOn(core, 'seek').mockReturnValue();
    const { seekProgress } = window.LmrLyricRetry!;
    expect(await seekProgress(core, seconds, id, () => 'done')).toBe('done');
    expect(seek.mock.calls).toEqual(sought);
  },
);
