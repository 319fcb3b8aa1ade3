/*
 * Runs downloadMissingAnimation against a fake server and a made-up Files plugin, and judges it by
 * what it downloads. The first test keeps a small disk in memory across three starts; the others
 * let stat fail, so that the animation looks missing, and vary the catalogue or let the download
 * fail.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { fakeServer } from '../../../test/fake-server';
import { createNativeConfig } from '../native-config';
import { downloadMissingAnimation } from './splash-disk';

/**
 * Only B.GIF and empty.gif are to be fetched: a.gif is on the disk, fallback.gif is the package's
 * own whatever its case, and notes.txt and the path with slashes fail the name pattern.
 */
const ANIMATIONS = ['a.gif', 'B.GIF', 'fallback.gif', 'notes.txt', '../../escape.gif', 'empty.gif'];

test('one missing animation a start is fetched, from where the catalogue says', async () => {
  window.LmrNativeConfig = createNativeConfig();
  window.LmrNativeConfig.nativePartRegister('native.appConfig', { apiBase: 'https://a.example/l' });
  fakeServer({
    'l/splash/catalog.json': 502,
    'images/splash/catalog.json': { apkFallback: 'Fallback.gif', ota: ['B.GIF'], gifs: ANIMATIONS },
  });
  const disk: Record<string, string | number> = {
    'lumora-splash/a.gif': '120',
    'lumora-splash/empty.gif': 0,
  };
  const fetched: string[] = [];
  const Files = {
    stat: async ({ path }: { path: string }) => {
      if (!(path in disk)) throw new Error('missing');
      return { size: disk[path], type: 'file' };
    },
    uri: async ({ path }: { path: string }) => ({ uri: `file:///data/${path}` }),
    download: async ({ url, path }: { url: string; path: string }) => {
      disk[path] = 1;
      fetched.push(url);
    },
  };
  window.LumoraBridge = { isNative: () => true, plugins: { Files } };
  // The first two starts fetch one each in random order, hence the sort below; the third finds
  // nothing missing.
  for (let start = 0; start < 3; start++) await downloadMissingAnimation();
  expect(fetched.sort()).toEqual([
    'https://a.example/l/app/mobile/native/zanfer-assets/images/splash/B.GIF',
    'https://a.example/l/splash/empty.gif',
  ]);
});

// A gifs field that is no array counts as an empty list, so nothing is fetched.
test.each([
  [{ apkFallback: null, gifs: ['a.gif'] }, 1],
  [{ gifs: { 0: 'a.gif' } }, 0],
])('a catalogue like %j stops nothing', async (catalogue, fetched) => {
  window.LmrNativeConfig = createNativeConfig();
  fakeServer({ 'catalog.json': catalogue });
  const download = vi.fn(async () => {});
  const Files = {
    stat: () => Promise.reject(new Error('missing')),
    uri: async () => ({ uri: '' }),
    download,
  };
  window.LumoraBridge = { isNative: () => true, plugins: { Files } };
  await downloadMissingAnimation();
  expect(download).toHaveBeenCalledTimes(fetched);
});

test('a phone that is full is left alone for a day', async () => {
  // Only the date is faked, so real timers go on running.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  window.LmrNativeConfig = createNativeConfig();
  fakeServer({ 'catalog.json': { gifs: ['a.gif'] } });
  const download = vi.fn(() => Promise.reject(new Error('No space left on the disk')));
  const Files = {
    stat: () => Promise.reject(new Error('missing')),
    uri: async () => ({ uri: '' }),
    download,
  };
  window.LumoraBridge = { isNative: () => true, plugins: { Files } };
  // The failure at hour 0 starts the rest, which still holds at 12 and is over at exactly 24.
  for (const hours of [0, 12, 24]) {
    vi.setSystemTime(Date.parse('2026-03-05T08:00') + hours * 3_600_000);
    await downloadMissingAnimation();
    expect(download).toHaveBeenCalledTimes(hours < 24 ? 1 : 2);
  }
});
