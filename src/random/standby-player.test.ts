/*
 * Checks that one player at a time begins the first random work: the second one if it holds that
 * work, else the main one. A stubbed core stands for the phone, and its takeOther() decides how
 * the hand-over ends.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PlayerCore } from '../player-shell/core/player-core';
import { createStandby } from './standby-player';

/**
 * A hand-over counts only when ok, ready and sameId are all set, so changing one of them is enough
 * to refuse it.
 */
const READY = { ok: true, ready: 1, sameId: 1 };

function phone(takeOther: () => Promise<object>) {
  const core = {
    _nativePlug: () => ({ takeOther, restoreKept: async () => ({}) }),
    playAt: vi.fn(async () => true),
    engine: { followHandOver: vi.fn() },
  };
  vi.stubGlobal('LmrPlayerCore', { getCore: () => core });
  vi.stubGlobal('LmrPlaySlots', { owner: () => 'random' });
  return core;
}

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['holds the work', async () => READY, true],
  ['holds another', async () => ({ ...READY, sameId: 0 }), false],
  ['fails', () => Promise.reject(new Error('gone')), false],
])('exactly one player begins when the second %s', async (_, takeOther, isAdopted) => {
  const core = phone(takeOther);
  const standby = createStandby();
  await standby.openAt(core as unknown as PlayerCore, [{ id: 7 }]);
  expect(standby.holding()).toBe(isAdopted);
  expect(core.engine.followHandOver).toHaveBeenCalledTimes(isAdopted ? 1 : 0);
  expect(core.playAt).toHaveBeenCalledTimes(isAdopted ? 0 : 1);
});

test('a hand-over that a switch has overtaken is void', async () => {
  phone(async () => READY);
  const standby = createStandby();
  const taking = standby.take('7');
  // take() has already noted generation 0 when drop() raises it to 1. The late answer no longer
  // matches and is treated as none, so nothing is held although the phone said yes.
  void standby.drop();
  expect([(await taking).ok, standby.holding(), window.__lmrStandbyHandoff]).toEqual([false, false, 0]);
});
