import { strToU8, zipSync } from 'fflate';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DURABLE_CACHE, installDurableCache } from '../../../kernel/assets/durable-cache';
import { base64Of, bytesOfBase64 } from '../../../kernel/text/base64';
import { sha256Hex } from '../../../kernel/text/sha256';
import { createDownloads } from './downloads';
import { packUrlOk } from './pack-address';
import { installPackFetch } from './pack-download';
import { createThemeEngine } from './theme-engine';
import { siteBase } from './theme-manifest';
import { keep } from './theme-storage';

const THEME = {
  id: 'plum',
  chrome: 'immersive',
  bg: 'gif',
  lyric: 'immersive',
  extras: { bgAsset: '/images/plum.png' },
};
const FILES = { 'theme.json': JSON.stringify(THEME), 'zanfer-assets/images/plum.png': 'blossom'.repeat(99) };

interface Case {
  files?: Record<string, string>;
  item?: object;
  /** Bytes missing at the archive's end. */
  cut?: number;
  /** How many files the disk still takes. */
  room?: number;
  /** Comes down in the archive's place. */
  served?: string;
}

let disk: Map<string, string>;
let told: string[];

async function phoneWith({ files = FILES, item, cut = 0, room = 9, served }: Case = {}) {
  const whole = zipSync(
    Object.fromEntries(Object.entries(files).map(([path, text]) => [path, strToU8(text)])),
  );
  const archive = served ? strToU8(served) : whole.slice(0, whole.length - cut);
  const pack = `${siteBase()}/skins/packs/plum.zip`;
  const catalog = {
    version: 1,
    items: [null, { id: 'plum', name: null, pack, sha256: await sha256Hex(archive), ...item }],
  };
  vi.stubGlobal('fetch', async (url: string) =>
    Response.json(url.includes('catalog') ? catalog : { ok: true, url: pack }),
  );
  const download = vi.fn(async () => ({ http: 200, len: archive.length }));
  const readChunk = async ({ offset }: { offset: number }) => {
    const piece = archive.slice(offset, offset + 100);
    return { n: piece.length, b64: await base64Of(new Blob([piece])), eof: offset + 100 >= archive.length };
  };
  const saveSkinFile = async ({ id, path, base64 }: Record<string, string>) => {
    const ok = id === '_catalog' || room-- > 0;
    if (ok) disk.set(`lumora-skins/${id}/${path}`, new TextDecoder().decode(bytesOfBase64(base64!)));
    return { ok };
  };
  const plugins = {
    LmrSkinZip: { download, readChunk },
    LumoraPlayerUi: { skinEngine: async () => ({ disk: true }), saveSkinFile },
    Files: {
      readText: async ({ path }: { path: string }) => ({ data: disk.get(path) }),
      readBase64: async ({ path }: { path: string }) => ({ data: btoa(disk.get(path)!) }),
      stat: async ({ path }: { path: string }) => ({ size: disk.get(path)?.length }),
    },
  };
  vi.stubGlobal('LumoraBridge', { plugins });
  const engine = createThemeEngine();
  await engine.refreshCatalog();
  return { engine, download, catalog, plugins };
}

async function restarted() {
  const engine = createThemeEngine();
  await engine.whenDiskReady();
  return engine;
}

beforeEach(async () => {
  await caches.delete(DURABLE_CACHE);
  installDurableCache();
  disk = new Map();
  told = [];
  indexedDB.deleteDatabase('lmr-theme-v1');
  installPackFetch();
  const accept = (name: string, { reason, err }: Record<string, string>) => {
    if (name === 'player-skin.pack') told.push([reason, err].join(' ').trim());
  };
  vi.stubGlobal('LumoraCrashLog', { accept });
});

afterEach(() => vi.unstubAllGlobals());

test('two who ask share one download, and the theme is there after a restart without a network', async () => {
  const { engine, download } = await phoneWith();
  const shares: number[] = [];
  const asked = [
    engine.ensurePack('plum'),
    engine.ensurePack('plum', { onProgress: share => shares.push(share) }),
  ];
  expect(await Promise.all(asked)).toEqual([true, true]);
  expect([download.mock.calls.length, shares]).toEqual([1, [0.03, 0.95, 1]]);
  expect(disk.get('lumora-skins/plum/zanfer-assets/images/plum.png')).toBe('blossom'.repeat(99));

  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  const next = await restarted();
  await next.refreshCatalog();
  expect([next.cardState('plum'), next.apply('plum')]).toEqual(['ready', true]);
  const host = document.createElement('div');
  await next.paintWebGif(host, 'plum', () => false);
  expect(host.style.backgroundImage).toBe('');
  await next.paintWebGif(host, 'plum');
  expect(host.style.backgroundImage).toContain('blob:');
});

test('a share that is told late takes nothing back', async () => {
  const shares: number[] = [];
  const work = async (emit: (share: number) => void) => {
    for (const share of [0.5, 0.95, 0.9]) emit(share);
    return true;
  };
  await createDownloads().join('plum', { onProgress: share => shares.push(share) }, work);
  expect(shares).toEqual([0.5, 0.95, 0.95, 1]);
});

test('a start that keeps the thread busy for seconds costs no theme', async () => {
  await (await phoneWith()).engine.ensurePack('plum');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const next = createThemeEngine();
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await next.whenDiskReady();
  expect([next.nativeDisk(), next.apply('plum')]).toEqual([true, true]);
});

const FONT = 'OTTO glyphs';
const FONT_PATH = 'lumora-skins/_fonts/fonts/dakai.ttf';

test.each<[string, Case]>([
  ["a portal's page", { served: '<html>' }],
  ['a full disk', { served: FONT, room: 0 }],
])('after %s a font is not ready, and the next try brings it', async (_, given) => {
  const { engine } = await phoneWith(given);
  expect([await engine.ensureFont('dakai'), engine.fontState('dakai')]).toEqual([false, 'idle']);
  expect(await (await phoneWith({ served: FONT })).engine.ensureFont('dakai')).toBe(true);
  expect([disk.get(FONT_PATH), (await restarted()).fontState('dakai')]).toEqual([FONT, 'ready']);
});

test("a portal's page that the cache holds under a font's address is not taken for the font", async () => {
  const { engine } = await phoneWith({ served: FONT });
  await (await caches.open(DURABLE_CACHE)).put(engine.fontUrl('dakai'), new Response('<html>'));
  await engine.ensureFont('dakai');
  expect(disk.get(FONT_PATH)).toBe(FONT);
});

test.each<[string, Case, RegExp]>([
  ['a wrong digest', { item: { sha256: 'ab' } }, /^sha-miss$/],
  ['no digest', { item: { sha256: null } }, /^reject-empty-sha$/],
  ['a cut archive', { cut: 160 }, /^fetch-fail zip-cut$/],
  ['a path that leads out', { files: { ...FILES, 'zanfer-assets/../../x': '' } }, /^fetch-fail unzip-path$/],
  ['a manifest that is no JSON', { files: { ...FILES, 'theme.json': '<html>' } }, /^fetch-fail .*JSON/],
  [
    "another theme's manifest",
    { files: { ...FILES, 'theme.json': '{"id":"pond"}' } },
    /^fetch-fail theme-id$/,
  ],
  ['no background', { files: { 'theme.json': FILES['theme.json'] } }, /^fetch-fail apply-reject$/],
  ['a foreign host', { item: { pack: 'https://evil.example/skins/packs/plum.zip' } }, /^reject-pack-url$/],
  ['a disk that fills up half-way', { room: 1 }, /^fetch-fail write-fail$/],
])('%s installs nothing, not after a restart either', async (_, given, message) => {
  const { engine } = await phoneWith(given);
  expect(await engine.ensurePack('plum')).toBe(false);
  expect(told[told.length - 1]).toMatch(message);
  expect([engine.cardState('plum'), (await restarted()).cardState('plum')]).toEqual(['idle', 'idle']);
});

test('a theme goes with a new catalogue that lacks it, but not with an empty one or one of the same version', async () => {
  const { engine, catalog } = await phoneWith();
  await engine.ensurePack('plum');
  const others = [{ ...catalog.items[1]!, id: 'pear' }];
  for (const [items, version] of [[others, 1] as const, [[], 2] as const]) {
    Object.assign(catalog, { items, version });
    expect([await engine.refreshCatalog(), engine.apply('plum')]).toEqual([false, true]);
  }
  // Also on a phone that has lost the catalogue before.
  await keep('catalog', null);
  const next = await restarted();
  expect([await next.refreshCatalog(), next.apply('plum')]).toEqual([false, true]);
  Object.assign(catalog, { items: others, version: 3 });
  expect([await engine.refreshCatalog(), engine.apply('plum')]).toEqual([true, false]);
});

test.each([
  ['https://www.lumora.example/skins/packs/a.zip?v=2', true],
  ['https://bucket.region.object-storage.example/skins/packs/a.zip', true],
  ['http://lumora.example/skins/packs/a.zip', false],
  ['https://lumora.example/skins/packs/b.zip', false],
  ['https://lumora.example/uploads/skins/packs/a.zip', false],
  ['https://lumora.example@evil.example/skins/packs/a.zip', false],
  ['https://evil-object-storage.example/skins/packs/a.zip', false],
])('a pack from %s: %s', (url, passes) => expect(packUrlOk('a', url)).toBe(passes));

test('a page that is killed between two files leaves no theme behind', async () => {
  const { engine, plugins } = await phoneWith();
  const { saveSkinFile } = plugins.LumoraPlayerUi;
  await new Promise<void>(killed => {
    plugins.LumoraPlayerUi.saveSkinFile = async file => {
      const answer = await saveSkinFile(file);
      if (file['id'] !== 'plum') return answer;
      killed();
      return new Promise(() => {});
    };
    void engine.ensurePack('plum');
  });
  expect((await restarted()).cardState('plum')).toBe('idle');
});
