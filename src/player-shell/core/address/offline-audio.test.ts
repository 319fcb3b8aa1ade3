/*
 * Downloads readings, looks up their local addresses and removes them, once as blobs in a browser
 * and once as files through a faked shell. The refusals are covered too: text in place of sound,
 * recordings, and a network that isn't allowed. Which way a download takes depends on
 * `window.LumoraBridge` at that moment, so the tests set it halfway through.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installOfflineStore } from '../../../sync/offline-store';
import { setUpPlayer, tone, works } from '../player-fixture';
import { installAudioCache } from './offline-audio';

const cache = () => window.LumoraAudioCache!;

beforeEach(() => {
  setUpPlayer();
  installOfflineStore();
  // Each test starts as a browser; a bridge left by the one before would send its downloads to the
  // shell.
  delete window.LumoraBridge;
  installAudioCache();
});

test('a downloaded reading plays from the phone until it is removed', async () => {
  const [track] = works(7);
  const copy = await cache().downloadTrack(track!);
  expect(copy).toMatchObject({ work_id: '7', size: tone(3).size });
  const url = await cache().resolveOfflineUrl(track!);
  expect((await (await fetch(url)).blob()).size).toBe(copy.size);
  await cache().removeTrack(7);
  expect(await cache().resolveOfflineUrl(track!)).toBe('');
  // Removal also revokes the blob's address, so one handed out earlier stops working.
  await expect(fetch(url)).rejects.toThrow();
});

test('in the shell the copy is a file, which a failed transfer does not leave behind', async () => {
  const download = vi.fn(async () => ({ path: '' }));
  const uri = async ({ path }: { path: string }) => ({ uri: `file:///data/${path}` });
  const files = { download, uri, makeFolder: async () => {} };
  window.LumoraBridge = { isNative: () => true, plugins: { Files: files } };
  window.LumoraAudioAccess!.resolveTrackUrl = async () => 'https://media.example/a.M4A?Expires=1';
  // Only the first transfer fails; the second falls back to the implementation given above.
  download.mockRejectedValueOnce(new Error('HTTP 403'));
  const [track] = works(812);
  await expect(cache().downloadTrack(track!)).rejects.toThrow('HTTP 403');
  expect(await cache().isCached(812)).toBe(false);
  await cache().downloadTrack(track!);
  // The ending is taken from the address without its query and in lower case: "a.M4A?Expires=1"
  // gives "m4a".
  expect(await cache().resolveOfflineUrl(track!)).toBe('file:///data/lumora-audio/work-812.m4a');
});

// The sentence is there for its length. Its 23 characters take 69 bytes, and the check reads 64,
// which is 21 characters and one byte of the next. That cut byte turns into a replacement sign,
// which must still pass as the end of a text.
test.each([
  ['a page', '\n<!doctype html><title>没有这篇</title>'],
  ['a word', 'Not found'],
  ['a sentence', '抱歉，没有找到这篇作品的音频，请稍后再试一次。'],
  ['nothing', ''],
])('%s that comes in place of the sound is no copy, in a browser and in the shell', async (_, page) => {
  // A new response for each call, since a body can be read only once.
  const request = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response(page));
  await expect(cache().downloadTrack(works(7)[0]!)).rejects.toThrow('下载失败');

  const remove = vi.fn(async () => {});
  const uri = async ({ path }: { path: string }) => ({ uri: `file:///data/${path}` });
  const files = { download: async () => ({ path: '' }), uri, remove, makeFolder: async () => {} };
  window.LumoraBridge = { isNative: () => true, plugins: { Files: files } };
  await expect(cache().downloadTrack(works(7)[0]!)).rejects.toThrow('下载失败');
  // The shell has already written the file when its content is checked, so a refusal has to delete
  // it.
  expect(remove).toHaveBeenCalledWith({ path: 'lumora-audio/work-7.mp3' });
  expect(await cache().isCached(7)).toBe(false);
  request.mockRestore();
});

test.each<[string, () => Promise<{ uri: string }>]>([
  ['has no address for', () => Promise.reject(new Error('no such folder'))],
  ['does not show the page', async () => ({ uri: '/nowhere/work-7.mp3' })],
])('a sound that the shell %s is kept all the same', async (_, uri) => {
  const Files = { download: async () => ({ path: '' }), uri, makeFolder: async () => {} };
  const lost = new Response('<title>404</title>', { status: 404 });
  const request = vi.spyOn(window, 'fetch');
  // A request without an address would get the page itself and be refused as text. The first row
  // therefore passes only if nothing is fetched when the address is unknown.
  request.mockImplementation(async url => (url ? lost : new Response('<title>this very page</title>')));
  window.LumoraBridge = { isNative: () => true, plugins: { Files } };
  await cache().downloadTrack(works(7)[0]!);
  expect(await cache().isCached(7)).toBe(true);
  // A download returns a record that it finds, so one left here could let the next row pass
  // without a transfer.
  await cache().removeTrack(7);
  request.mockRestore();
});

test('recordings of members and of the user are not kept', async () => {
  // The share id alone marks this as a recording. Below, an ordinary work is refused because of
  // what the player is playing.
  await expect(cache().downloadTrack({ id: 1, square_share_id: 5 })).rejects.toThrow('不能缓存跟读录音');
  window.LmrPlayerCore!.getCore().playbackSource = 'myRead';
  await expect(cache().downloadTrack(works(1)[0]!)).rejects.toThrow('不能缓存跟读录音');
});

test('with "only on Wi-Fi" nothing is transferred elsewhere', async () => {
  cache().setWifiOnly(true);
  // Connected, but neither "wifi" nor "ethernet", which are the two types let through.
  const Network = { status: async () => ({ connected: true, connectionType: 'cellular' }) };
  window.LumoraBridge = { isNative: () => true, plugins: { Network } };
  await expect(cache().downloadTrack(works(1)[0]!)).rejects.toThrow('仅 WiFi');
});
