/*
 * Opens listening lists against a fake server and checks the rows on the panel: paging while
 * scrolling, the removal of one work, and answers that come too late. The server has the same 130
 * works for whatever list is asked for. It passes each request for them through `gate`, which a
 * test can replace to decide when the answers arrive.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Answer } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { installLayers } from '../native/layers/overlay-stack';
import { setUpLibrary } from './library-fixture';
import { openPlaylist } from './playlist-page';

const WORKS = Array.from({ length: 130 }, (_, at) => ({ id: at + 1, title: `第${at + 1}篇` }));

/** What holds an answer back. */
let gate: () => Promise<unknown>;
const panel = () => document.getElementById('panel-playlist')!;
const titles = () => [...panel().querySelectorAll('.work-title')].map(title => title.textContent);

beforeEach(async () => {
  gate = async () => {};
  installLayers();
  await mountMarkup('sync/library.html');
  await mountMarkup('sync/playlist.html');
  panel().style.height = '600px';
  setUpLibrary({
    'playlist.php': async ({ url }): Promise<Answer> => {
      await gate();
      const { id, offset, per_page } = Object.fromEntries(new URL(url).searchParams);
      // The last page is short: offset 120 with 50 a page gives the 10 works left.
      const items = WORKS.slice(Number(offset), Number(offset) + Number(per_page));
      const total = WORKS.length;
      const playlist = { id: Number(id), name: `听单${id}`, is_mine: true };
      return { success: true, playlist, items, total };
    },
    'playlists.php': () => ({ success: true }),
  });
  await window.LumoraOfflineStore!.clearUserData();
});

async function scrollDown(): Promise<void> {
  const before = titles().length;
  panel().querySelector('.playlist-page-scroll')!.scrollBy(0, 4000);
  await vi.waitFor(() => expect(titles().length).toBeGreaterThan(before));
}

test('a long list grows as it is scrolled, every work once and in its place', async () => {
  await openPlaylist(5);
  expect(titles()).toHaveLength(20);
  for (const length of [70, 120, 130]) {
    await scrollDown();
    expect(titles()).toHaveLength(length);
  }
  expect(titles()).toEqual(WORKS.map(work => work.title));
  window.LmrOverlayStack!.closeTop();
});

test('a work that leaves the list takes only its own row along', async () => {
  await openPlaylist(5, { from: 'library' });
  await scrollDown();
  // Row 9 is the tenth, with id 10. The remove button needs both `is_mine` from the server and the
  // origin 'library'.
  panel().querySelectorAll<HTMLElement>('.library-track-remove')[9]!.click();
  await vi.waitFor(() => expect(titles()).not.toContain('第10篇'));
  // More may follow by now.
  const left = WORKS.filter(({ id }) => id !== 10).map(({ title }) => title);
  // 70 rows less one. The fake server still sends the removed work, so a page asked from offset 69
  // begins with work 70 again, and rows past the 69th prove nothing.
  expect(titles().slice(0, 69)).toEqual(left.slice(0, 69));
  const copy = await window.LumoraOfflineStore!.getPlaylistDetail(5);
  expect(copy!.items.map(({ id }) => id)).not.toContain(10);
  window.LmrOverlayStack!.closeTop();
});

test('a late answer neither opens a closed page nor reaches another list', async () => {
  const held: (() => void)[] = [];
  const hold = () => new Promise<void>(resolve => held.push(resolve));
  await openPlaylist(5);
  gate = hold;
  panel().querySelector('.playlist-page-scroll')!.scrollBy(0, 4000);
  await vi.waitFor(() => expect(held).toHaveLength(1));
  const second = openPlaylist(6);
  await vi.waitFor(() => expect(held).toHaveLength(2));
  held[1]!();
  await second;
  // The next page of list 5 arrives while list 6 is on show; its works would make 70 rows instead
  // of 20.
  held[0]!();
  const third = openPlaylist(7);
  await vi.waitFor(() => expect(held).toHaveLength(3));
  expect(panel().querySelector('h1')!.textContent).toBe('听单6');
  expect(titles()).toHaveLength(20);
  window.LmrOverlayStack!.closeTop();
  // List 7 answers after the page was closed, and must not bring it back.
  held[2]!();
  await third;
  expect(panel().hidden).toBe(true);
});
