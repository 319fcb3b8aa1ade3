/*
 * Follows a cover's colour from the moment a work becomes current to the values the page reads.
 * `fetch` is replaced by a small server that answers from `known` and notes each cover in `asked`,
 * so the tests can tell a remembered colour from a requested one. `player` stands in for the core:
 * `go` changes the work and reports it, `play` wakes the listeners. Where the server knows
 * nothing, a drawn picture is measured instead.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../core/player-core';
import { type CoverColorExtractor, installCoverColour } from './queue-colour';

/** A picture of one colour, with a white edge and a black spot that don't count. */
async function picture(colour: string): Promise<string> {
  const canvas = new OffscreenCanvas(80, 80);
  const brush = canvas.getContext('2d')!;
  // Later fills cover earlier ones: the colour spans 8 to 72, the black spot 36 to 44. On an 80
  // pixel picture `colourOf` looks at every eighth pixel, so the black is really met, at 40, and
  // must be passed over as too dark.
  const fills: [string, number, number][] = [
    ['#fff', 0, 80],
    [colour, 8, 64],
    ['#000', 36, 8],
  ];
  for (const [style, at, size] of fills) {
    brush.fillStyle = style;
    brush.fillRect(at, at, size, size);
  }
  return URL.createObjectURL(await canvas.convertToBlob());
}

const work = (id: number, more: Partial<WorkTrack> = {}): WorkTrack => ({
  id,
  cover_url: `/covers/${id}.png`,
  ...more,
});

let colours: CoverColorExtractor;
/** What the server knows; it answers when the test lets it. */
let known: Record<string, string>;
let asked: string[];

beforeEach(() => {
  known = {};
  asked = [];
  window.LMR_CONTENT_CONFIG = {
    mediaBase: location.origin,
    apiUrl: (name: string, query: string) => `${location.origin}/none/${name}?${query}`,
  } as Window['LMR_CONTENT_CONFIG'];
  vi.spyOn(window, 'fetch').mockImplementation(async address => {
    const cover = new URL(String(address)).searchParams.get('u') ?? '';
    const name = cover.split('/').pop()!;
    asked.push(name);
    // Looked up at the time of the request, so a test can still add a colour after its first work
    // has started.
    const hex = known[name];
    return Response.json(hex ? { ok: true, hex } : { ok: false });
  });
  installCoverColour();
  colours = window.LmrCoverColorExtractor!;
});

function player(queue: WorkTrack[]) {
  const heard: ((playing: boolean) => void)[] = [];
  // The event's name is ignored: whatever listener is registered hears `play`.
  const core = { queue, index: 0, on: (_: string, listener: () => void) => heard.push(listener) };
  return {
    core: core as unknown as PlayerCore,
    go(index: number) {
      core.index = index;
      colours.noteTrack(core as unknown as PlayerCore);
    },
    play() {
      for (const listener of heard) listener(true);
    },
  };
}

test('a colour that is found ahead is shown when its work comes', async () => {
  known = { '1.png': '#336699', '2.png': '#bb4433' };
  const { go, play } = player([work(1), work(2)]);
  go(0);
  await vi.waitFor(() => expect(colours.lastNaturalHex).toBe('#336699'));
  play();
  // The second start must not ask again, which the list of requests below proves.
  play();
  await vi.waitFor(() => expect(colours.hexForUrl('/covers/2.png?v=3')).toBe('#bb4433'));
  expect([colours.lastNaturalHex, asked]).toEqual(['#336699', ['1.png', '2.png']]);
  // No waiting after this: the remembered colour has to be there as soon as the work changes.
  go(1);
  expect([colours.lastNaturalHex, colours.lastNaturalHexUrl]).toEqual(['#bb4433', '/covers/2.png']);
});

test('after a jump the page keeps its colour until that of the new work has come', async () => {
  known = { '1.png': '#336699', '3.png': '#bb4433' };
  const { go } = player([work(1), work(2), work(3)]);
  // No work is current yet, so this colour is remembered but not shown. The query is cut from the
  // key, so the plain address finds it.
  colours.prefetchUrl('/covers/3.png?ahead');
  await vi.waitFor(() => expect(colours.hexForUrl('/covers/3.png')).toBe('#bb4433'));
  expect(colours.lastNaturalHex).toBe('');
  go(0);
  await vi.waitFor(() => expect(colours.lastNaturalHex).toBe('#336699'));
  known['2.png'] = '#22aa66';
  go(1);
  // Checked before the answer can arrive; an empty value here would make the page flash.
  expect(colours.lastNaturalHex).toBe('#336699');
  await vi.waitFor(() => expect(colours.lastNaturalHex).toBe('#22aa66'));
});

// The field's mere presence settles the matter. An empty or unreadable value means no colour, not
// a search of the cover.
test.each([
  ['#AA3344', '#AA3344'],
  ['', ''],
  ['blue', ''],
])('a work that says "%s" has the colour "%s", whatever its cover shows', async (fog_hex, hex) => {
  const { go } = player([work(1, { fog_hex })]);
  go(0);
  expect(colours.lastNaturalHex).toBe(hex);
  expect(Boolean(await colours.getDominantColor('/covers/1.png'))).toBe(hex !== '');
  expect(asked).toEqual([]);
});

test('without the server the colour comes from the picture', async () => {
  const cover = await picture('#336699');
  player([work(1, { cover_url: cover })]).go(0);
  expect(await colours.getDominantColor(cover)).toBe('#dcfdff');
  expect(colours.lastNaturalHex).toBe('#336699');
  // A picture with no usable spot gives a white tint, but nothing is learned from it and the
  // current work's colour stays.
  expect(await colours.getDominantColor(await picture('#fff'))).toBe('#ffffff');
  expect(colours.lastNaturalHex).toBe('#336699');
});

test.each([
  '',
  '/images/changpian.png',
  'https://x.example/default_ava.png',
  './',
  'index.html',
  '/a.php?x=1',
  'http://[',
])('"%s" is no cover', async address => {
  expect(await colours.getDominantColor(address)).toBeNull();
  expect(asked).toEqual([]);
});
