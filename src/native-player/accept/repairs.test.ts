/*
 * Runs three repairs against stubbed globals: reloading an engine that holds another work,
 * uncovering the page after a close, and filling a lyric box that a cut left empty. The repairs
 * read their state from classes on the root element and from globals, so each test sets both up
 * first. Both are cleared after each test, or a leftover class would decide the next one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { EngineState } from '../../kernel/native-bridge';
import { PlayerCore } from '../../player-shell/core/player-core';
import { settleCut } from '../lyrics/cut-settlement';
import { installLyricSteps } from '../lyrics/lyric-steps';
import { mismatch } from './engine-repair';
import { settleHomeTopChromeAccept } from './home-repair';

const root = document.documentElement;

afterEach(() => {
  root.className = '';
  vi.unstubAllGlobals();
});

test('an engine on another work is loaded again once, and only when two polls agree', () => {
  root.classList.add('lmr-native-player-ui');
  const load = vi.fn(async () => true);
  // The real oncePerFault is borrowed from the prototype, so the limit to one load is the player's
  // own and not the mock's.
  const core = {
    track: { id: 3 },
    load,
    oncePerFault: PlayerCore.prototype.oncePerFault,
  } as unknown as PlayerCore;
  const poll = (engine: string, want: string) =>
    mismatch(core, { showing: 1, currentTime: 0 } as EngineState, engine, want);
  // The polls want 2 and then 3, which don't agree, so nothing loads. The next 3 agrees and loads,
  // and the last one shows that the same fault doesn't load again.
  poll('1', '2');
  poll('1', '3');
  expect(load).not.toHaveBeenCalled();
  poll('1', '3');
  poll('1', '3');
  expect(load).toHaveBeenCalledTimes(1);
});

test.each([true, false])(
  'after a close the page stays covered only for an open web player: %s',
  async isOpen => {
    vi.stubGlobal('LmrFullPlayerView', { active: { isOpen: () => isOpen } });
    root.classList.add('lmr-full-player-open');
    await settleHomeTopChromeAccept('close');
    expect(root.classList.contains('lmr-full-player-open')).toBe(isOpen);
  },
);

test.each([
  { lost: 0, pushes: 2, reason: 'cut-ok' },
  { lost: 1, pushes: 3, reason: 'cut-ok' },
  { lost: 99, pushes: 6, reason: 'repush-nat-miss' },
])(
  'a lyric box that a cut left empty is filled, but not for ever: $lost pushes lost',
  async ({ lost, pushes, reason }) => {
    root.classList.add('lmr-native-player-ui');
    // The ids come out as 200, 201 and 299, so no two cases share a work.
    const track = { id: 200 + lost, yuanwen: '床前明月光' };
    const id = String(track.id);
    const update = vi.fn();
    const accept = vi.fn();
    // The box stays empty until more pushes have come than are lost. With `lost` at 1, the first
    // push still reads 0 and the second reads 1.
    const count = () => Number(update.mock.calls.length > lost);
    const getState = async () => ({ trackId: id, playing: true, lyricsCount: count(), paintCue0: '' });
    const getLyricsState = async () => ({ count: count(), drawn: count() });
    vi.stubGlobal('LumoraBridge', { plugins: { LumoraPlayerUi: { getLyricsState } } });
    vi.stubGlobal('LumoraNativeApp', { updateNativePlayerUi: update });
    vi.stubGlobal('LumoraCrashLog', { accept });
    vi.stubGlobal('LmrLyricsPanel', { cuesFromTrack: () => ({ cues: [{ text: track.yuanwen }] }) });
    installLyricSteps();
    const engine = {
      _engineTrackId: id,
      _loadWantId: id,
      _engineQueueTrack: () => track,
      _nativePlug: () => ({ getState }),
    };
    await settleCut({ track, queue: [track], ...engine } as unknown as PlayerCore, '1', id);
    // The 99 case never sees a filled box, so its 6 pushes show where the repair gives up.
    expect(update).toHaveBeenCalledTimes(pushes);
    expect(accept.mock.lastCall![1]).toMatchObject({ reason, key: `${id}:eng` });
  },
);
