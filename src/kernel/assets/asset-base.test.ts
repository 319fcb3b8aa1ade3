/*
 * Checks where site paths end up in a browser and in the native shell, and that the patched
 * `Audio` and `fetch` use the same rules. The script folder, the font table and the bridge are
 * globals read at each call, so the tests switch between situations by setting them. A test that
 * changes the script folder must put it back itself, because it is set only once for all.
 */
import { afterEach, beforeAll, expect, test } from 'vitest';
import { fakeServer } from '../../../test/fake-server';
import { installAssetBase, isNativeFileUrl, nativeSafeUrl, resolveAsset } from './asset-base';

const ROOT = `${location.origin}/app/lumora`;
const FILES = 'https://localhost/_lumora_file_/';

function runInShell(): void {
  const toPageUrl = (uri: string) => uri.replace('file:///', FILES);
  window.LumoraBridge = { isNative: () => true, toPageUrl };
}

const configured = (contentScriptBase: string) =>
  Object.assign(window, { LMR_CONTENT_CONFIG: { contentScriptBase } });

beforeAll(() => configured('/app/lumora/js/'));
afterEach(() => {
  delete window.LumoraBridge;
  delete window.LMR_CONTENT_FONTS;
});

// The root comes from `/app/lumora/js/` with its `/js/` cut off. Sounds keep their query,
// backgrounds lose it, and paths that match no rule come back unchanged.
test.each([
  ['/sound/xiaye.mp3?v=1', `${ROOT}/zanfer-assets/sound/xiaye.mp3?v=1`],
  ['/background/996.png?v=1', `${ROOT}/zanfer-assets/images/996.jpg`],
  ['/background/12.jpg?v=1', `${ROOT}/zanfer-assets/images/12.jpg`],
  ['/js/engine3d/a.js', `${ROOT}/js/engine3d/a.js`],
  ['/fonts/zhuokai.ttf', '/fonts/zhuokai.ttf'],
  ['/fonts/dakai.ttf', `${location.origin}/lumora/skins/fonts/dakai.ttf`],
  ['/api/get_audio.php', '/api/get_audio.php'],
  ['images/a.png', 'images/a.png'],
  ['HTTPS://a.example/images/a.png', 'HTTPS://a.example/images/a.png'],
  [undefined, ''],
])('%s is found at %s', (path, address) => {
  expect(resolveAsset(path)).toBe(address);
});

test('fonts come from the table of the page, in the shell from the app package', () => {
  window.LMR_CONTENT_FONTS = { zhuokai: '/app/lumora/fonts/zhuokai.ttf', dakai: 'fonts/dakai.ttf' };
  expect(resolveAsset('/fonts/zhuokai.ttf?v=2')).toBe('/app/lumora/fonts/zhuokai.ttf');
  expect(resolveAsset('/fonts/dakai.ttf')).toBe(`${ROOT}/fonts/dakai.ttf`);
  runInShell();
  // In the shell the packaged file wins over the table entry, which is still set here.
  const packaged = 'android_asset/public/app/lumora/fonts/zhuokai.ttf';
  expect(resolveAsset('/fonts/zhuokai.ttf?v=2')).toBe(FILES + packaged);
  delete window.LumoraBridge!.toPageUrl;
  expect(resolveAsset('/fonts/zhuokai.ttf?v=2')).toBe(`file:///${packaged}`);
});

// A relative folder is resolved against the page's own folder, and a final `js/` is dropped in
// either case of letters. An address without one only gains the slash.
test.each([
  ['js/', new URL('.', location.href).href],
  ['/lumora/content/js/', `${location.origin}/lumora/content/`],
  ['https://b.example/app/JS/', 'https://b.example/app/'],
  ['https://b.example', 'https://b.example/'],
])('the folder above the scripts "%s"', (scripts, root) => {
  configured(scripts);
  installAssetBase();
  expect(window.LMR_ZANFER_BUNDLE_ROOT).toBe(root);
  configured('/app/lumora/js/');
});

test('local files of the phone have neither query nor fragment', () => {
  const file = `${FILES}data/a.png?v=1#x`;
  // The same address counts as a local file only once the bridge is there, so before that its
  // query and fragment stay.
  expect([isNativeFileUrl(file), nativeSafeUrl(file)]).toEqual([false, file]);
  runInShell();
  expect([isNativeFileUrl(file), nativeSafeUrl(file)]).toEqual([true, `${FILES}data/a.png`]);
  expect(nativeSafeUrl('https://a.example/a.png?v=1')).toBe('https://a.example/a.png?v=1');
});

test("the page's sounds and requests find their files, however often it is installed", async () => {
  const sent = fakeServer({ 'a.png': {} });
  // Earlier tests have installed the patch already. With the flag still set, `fetch` would not be
  // wrapped again for this test.
  delete window.__LMR_ZANFER_FETCH_PATCHED__;
  installAssetBase();
  installAssetBase();
  await window.fetch('/images/a.png?v=1');
  // Only strings are mapped; a `Request` goes through with the address it was made with.
  await window.fetch(new Request('/images/a.png'));
  expect(sent.map(({ url }) => url)).toEqual([
    `${ROOT}/zanfer-assets/images/a.png?v=1`,
    `${location.origin}/images/a.png`,
  ]);

  const sound = new Audio('/sound/rain.mp3?v=1');
  expect(sound.src).toBe(`${ROOT}/zanfer-assets/sound/rain.mp3?v=1`);
  // The replacement is a proxy around the real constructor, so `instanceof` still works.
  expect(sound).toBeInstanceOf(Audio);
  expect(new Audio().hasAttribute('src')).toBe(false);
  // With a script folder in the shell's own file scheme, the resolved sound is a local file and
  // loses its query.
  configured('lumora-file:///app/js/');
  runInShell();
  expect(new Audio('/sound/rain.mp3?v=1').src).toBe('lumora-file:///app/zanfer-assets/sound/rain.mp3');
  configured('/app/lumora/js/');
});
