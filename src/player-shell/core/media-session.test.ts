/*
 * Plays a work from the fixture and checks both directions: what a track update writes to the
 * browser's media session, and what a pressed button does to the audio.
 */
import { expect, test, vi } from 'vitest';
import { installMediaSession } from './media-session';
import { heard, setUpPlayer, works } from './player-fixture';

const { mediaSession } = navigator;

test('the lock screen shows what sounds, and its buttons reach the player', async () => {
  const { core } = setUpPlayer();
  // Collects the handlers by action name, so that the test can press them; detach later overwrites
  // the entries with null.
  const buttons = new Map<string, MediaSessionActionHandler | null>();
  vi.spyOn(mediaSession, 'setActionHandler').mockImplementation((name, run) => void buttons.set(name, run));
  const positions = vi.spyOn(mediaSession, 'setPositionState');
  installMediaSession();
  const controls = window.LumoraMediaSession!;
  expect(controls.init({ player: core })).toBe(true);
  core.submitQueue(works(1, 2), 0);
  await core.playAt(0);
  await heard(core, 1);

  // The other work is given while the first still sounds, so the title must stay the first's.
  controls.updateTrack(works(2)[0]!, true, core.audio);
  expect(mediaSession.metadata).toMatchObject({ title: '第1篇', artist: 'Lumora', artwork: [] });
  expect(mediaSession.playbackState).toBe('playing');

  const press = (name: string) => buttons.get(name)!({ action: name as MediaSessionAction });
  core.seek(1);
  await vi.waitFor(() => expect(positions.mock.lastCall?.[0]?.position).toBeGreaterThanOrEqual(1));
  press('seekforward');
  // The sound lasts no longer than one skip, so each press runs into an end.
  expect(core.audio.currentTime).toBe(core.audio.duration);
  press('seekbackward');
  expect(core.audio.currentTime).toBe(0);
  press('pause');
  expect(core.getState().playing).toBe(false);

  controls.detach();
  expect([...buttons.values()]).toEqual(Array(6).fill(null));
});
