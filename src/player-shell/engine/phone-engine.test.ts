import { expect, test, vi } from 'vitest';
import { idOf } from '../../kernel/work';
import type { AudioCache } from '../core/address/offline-audio';
import type { PlayerCore } from '../core/player-core';
import { installPlayerCore } from '../core/player-facade';
import { heardAlone, setUpEngine, works } from './engine-fixture';
import { PhoneEngine } from './phone-engine';

function playList(core: PlayerCore, ids: number[], index = 0): Promise<boolean> {
  core.submitQueue(works(...ids), index, 'play');
  return core.playAt(index);
}

const shown = (core: PlayerCore) => idOf(core.track);

test('ten quick taps end on the right work, with one sound', async () => {
  const { core, phone, told } = await setUpEngine();
  await playList(core, [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]);
  await heardAlone(phone, 1);
  for (let taps = 0; taps < 10; taps++) {
    void core.next();
    await new Promise(resolve => setTimeout(resolve, 15));
  }
  await heardAlone(phone, 11);
  expect(shown(core)).toBe('11');
  expect(told.filter(([event]) => event === 'error')).toEqual([]);
});

test('a tap back on the first work while the second is still on its way goes on with the first', async () => {
  const { core, phone } = await setUpEngine();
  await playList(core, [1, 2, 3]);
  await heardAlone(phone, 1);
  void core.playAt(2);
  void core.playAt(0);
  await heardAlone(phone, 1);
  expect(shown(core)).toBe('1');
  await vi.waitFor(() => expect(core._cutPending).toBe(0));
});

test.for([
  { name: 'hears the engine', suspended: false },
  { name: 'is suspended', suspended: true },
])('a page that sleeps for three works and $name wakes up on the right one', async ({ suspended }) => {
  const { core, phone } = await setUpEngine({ seconds: 1 });
  await playList(core, [1, 2, 3, 4, 5, 6]);
  await heardAlone(phone, 1);
  phone.sleep({ suspended });
  await heardAlone(phone, 4);
  phone.wake();
  await vi.waitFor(() =>
    expect(core.getState()).toMatchObject({ track: { id: 4 }, index: 3, playing: true }),
  );
  await heardAlone(phone, 5);
  expect(shown(core), 'the page has gone on, not the engine').toBe('5');
});

test('with the screen dark and no network, downloaded works play on', async () => {
  const { core, phone } = await setUpEngine({
    seconds: 1,
    address: () => {
      if (!phone.state.online) throw new TypeError('Failed to fetch');
    },
  });
  const copies = new Map<string, string>();
  for (const work of works(1, 2, 3, 4)) {
    copies.set(idOf(work), await window.LumoraAudioAccess!.resolveTrackUrl(work));
  }
  window.LumoraAudioCache = { resolveOfflineUrl: async track => copies.get(idOf(track)) ?? '' } as AudioCache;
  phone.setOnline(false);
  await playList(core, [1, 2, 3, 4]);
  await heardAlone(phone, 1);
  phone.sleep({ suspended: true });
  await heardAlone(phone, 4);
});

test('a downloaded copy that is gone gives way to the reading on the server', async () => {
  const { core, phone, told } = await setUpEngine();
  let copy = 'file:///data/lumora/lumora-audio/work-1.mp3';
  window.LumoraAudioCache = {
    resolveOfflineUrl: async () => copy,
    async removeTrack() {
      copy = '';
    },
  } as Partial<AudioCache> as AudioCache;
  await playList(core, [1]);
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('tones/work-1');
  expect(told.filter(([event]) => event === 'error')).toEqual([]);
});

test('a pause on the lock screen is still one when the page is back', async () => {
  const { core, phone } = await setUpEngine();
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  phone.sleep();
  phone.engine.toggle();
  phone.wake();
  await vi.waitFor(() => expect(core.wantsPlaying()).toBe(false));
  expect(phone.engine.state().isPlaying).toBe(false);
  phone.engine.toggle();
  await heardAlone(phone, 1);
  phone.engine.skip('next');
  await heardAlone(phone, 2);
  expect(shown(core)).toBe('2');
});

test('a work that the engine refuses sounds from the audio element, the next one from the engine', async () => {
  const { core, phone, shell, told } = await setUpEngine();
  shell.fail('LumoraPlayback.prepare', '解码失败');
  await playList(core, [1, 2]);
  await vi.waitFor(() => expect(core.getState()).toMatchObject({ track: { id: 1 }, playing: true }));
  expect(told).toContainEqual(['error', '解码失败']);
  expect(core._usingNative).toBe(false);
  shell.mend();
  void core.next();
  await heardAlone(phone, 2);
  await vi.waitFor(() => expect(core._cutPending).toBe(0));
});

test('an engine that dies is started anew by the next press', async () => {
  const { core, phone } = await setUpEngine();
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  phone.engine.stop();
  await vi.waitFor(() => expect(core.getState().playing).toBe(false), 4000);
  core.toggle();
  await heardAlone(phone, 1);
});

test('an engine that leaves questions unanswered holds nobody up', async () => {
  const { core, phone, shell } = await setUpEngine();
  await playList(core, [1, 2, 3]);
  await heardAlone(phone, 1);
  await vi.waitFor(() => expect(phone.engine.state().nextId).toBe('2'));
  shell.silence('LumoraPlayback.getState', 'LumoraPlayback.seekToTrack');
  void core.next();
  await heardAlone(phone, 2);
  await vi.waitFor(() => expect(core._cutPending).toBe(0));
});

test('a work is readied under the finger, and the tap only starts it', async () => {
  const { core, phone } = await setUpEngine();
  const prepare = vi.spyOn(phone.engine, 'prepare');
  const addNext = vi.spyOn(phone.engine, 'addNext');
  const [work] = works(7);
  core.engine.armNext(work!);
  await vi.waitFor(() => expect(phone.engine.state()).toMatchObject({ trackId: '7', ready: true }));
  expect(phone.engine.state().isPlaying).toBe(false);
  await playList(core, [7, 8]);
  await heardAlone(phone, 7);
  expect(prepare).toHaveBeenCalledTimes(1);

  core.engine.armNext(works(9)[0]!);
  await vi.waitFor(() => expect(addNext).toHaveBeenCalledWith(expect.objectContaining({ trackId: '9' })));
  await playList(core, [9]);
  await heardAlone(phone, 9);
  expect(prepare, 'it waited in the playlist').toHaveBeenCalledTimes(1);
});

test('an own recording is never taken for the reading that the engine holds of the same work', async () => {
  const { core, phone } = await setUpEngine();
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  await core.setPlaybackSource('myRead', { takeId: 5 });
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('own-1');
  expect(phone.engine.chrome.title).toBe('第1篇 · 我的跟读');
  core.stateSource('work');
  await core.playAt(1);
  await heardAlone(phone, 2);
  await core.playAt(0);
  await heardAlone(phone, 1);
  expect(phone.engine.state().url, 'coming back from another work').toContain('work-1');
  await core.setPlaybackSource('myRead', { takeId: 5 });
  await core.setPlaybackSource('work');
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('work-1');
});

test('a work that a lost connection kept back begins by itself when the connection is there again', async () => {
  const { core, phone, told } = await setUpEngine({
    address: () => {
      if (!phone.state.online) throw new TypeError('Failed to fetch');
    },
  });
  await playList(core, [1, 2, 3]);
  await heardAlone(phone, 1);
  phone.setOnline(false);
  expect(await core.playAt(2)).toBe(false);
  expect(told).toContainEqual(['error', '网络异常，请检查网络后重试']);
  expect(core.getState()).toMatchObject({ track: { id: 3 }, playing: false, currentTime: 0 });
  expect([core._cutPending, phone.engine.state().isPlaying], 'the work before stays silent').toEqual([
    0,
    false,
  ]);
  phone.setOnline(true);
  await heardAlone(phone, 3);
});

test('a page that starts anew takes over the engine that still sounds', async () => {
  const { core: before, phone } = await setUpEngine();
  await playList(before, [1, 2, 3], 1);
  await heardAlone(phone, 2);
  before._setUsingNative(false);

  installPlayerCore(core => new PhoneEngine(core));
  const core = window.LmrPlayerCore!.getCore(new Audio());
  expect(await core.tryAdoptNativeSession()).toBe(true);
  expect(core.getState()).toMatchObject({ track: { id: 2 }, index: 1, playing: true });
  core.next();
  await heardAlone(phone, 3);
  core.engine.leave();
  core.engine.catchUp = async () => {};
});

test('an own recording that a new start finds sounding is still one', async () => {
  const { core: before, phone } = await setUpEngine();
  await playList(before, [1, 2]);
  await heardAlone(phone, 1);
  await before.setPlaybackSource('myRead', { takeId: 5 });
  await heardAlone(phone, 1);
  before._setUsingNative(false);

  installPlayerCore(core => new PhoneEngine(core));
  const core = window.LmrPlayerCore!.getCore(new Audio());
  await core.tryAdoptNativeSession();
  expect([core.getPlaybackSource(), core.getLoopMode()]).toEqual(['myRead', 'once']);
  core.stateSource('work');
  await core.playAt(0);
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('work-1');
  expect(core.getLoopMode()).toBe('keep');
  core.engine.leave();
  core.engine.catchUp = async () => {};
});

test('a shell without the engine plays from the audio element, and waits for it only once', async () => {
  const { core, shell } = await setUpEngine();
  shell.without('LumoraPlayback');
  await playList(core, [1, 2]);
  const asked = performance.now();
  await core.playAt(1);
  expect(performance.now() - asked).toBeLessThan(1000);
  expect(core._usingNative).toBe(false);
  expect(core.getState()).toMatchObject({ track: { id: 2 }, playing: true });
});
