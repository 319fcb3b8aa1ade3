/*
 * Tests the library's lists and the sheet that adds a work to one of them, with answers that come
 * late or out of order. Requests to playlists.php and pull.php wait in one array, `answers`, in
 * the order they were asked, and a test settles them by index. Loading, changing and creating
 * lists all go through it, so the tests wait for an exact count of requests before they answer the
 * next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Answer } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { onPageEvent } from '../kernel/page-events';
import { publishLayers } from '../native/layers/overlay-stack';
import { bindAddSheet, showAddSheet } from './add-sheet';
import { setUpLibrary } from './library-fixture';
import { reloadPlaylists, showPlaylists } from './playlists';

let answers: ((answer: Answer) => void)[];
const lists = (...names: string[]) => ({
  success: true,
  created: names.map((name, at) => ({ id: at + 1, name, track_count: 0 })),
});
const shown = () =>
  [...document.querySelectorAll('#library-created .library-card-title')].map(name => name.textContent);
/**
 * A count that has gone past the expected one fails too, which keeps the indexes in the tests
 * true.
 */
const waiting = (count: number) => vi.waitFor(() => expect(answers.length).toBe(count));

beforeEach(async () => {
  answers = [];
  publishLayers();
  await mountMarkup('sync/library.html');
  await mountMarkup('sync/add-to-playlist.html');
  bindAddSheet();
  const later = () => new Promise<Answer>(resolve => void answers.push(resolve));
  setUpLibrary({ 'playlists.php': later, 'pull.php': later });
  await window.LumoraOfflineStore!.clearUserData();
});

test('the lists as they were before a change neither hide what was made since nor are stored', async () => {
  // Request 0 is the pull, 1 and 2 are the two reloads; they are answered newest first.
  const pulled = window.LumoraSync!.init();
  await waiting(1);
  const first = reloadPlaylists();
  const second = reloadPlaylists();
  await waiting(3);
  answers[2]!(lists('甲单', '乙单'));
  expect(await second).toBe(true);
  answers[1]!(lists('甲单'));
  answers[0]!({ success: true, playlists: lists('甲单') });
  // An outdated reload settles with the newest one's result, hence true although its own lists are
  // dropped.
  expect(await first).toBe(true);
  await pulled;
  expect(shown()).toEqual(['甲单', '乙单']);
  // Clears what is drawn, so that the lists seen next come from the stored copy.
  document.getElementById('library-created')!.replaceChildren();
  await showPlaylists();
  expect(shown()).toEqual(['甲单', '乙单']);
});

test('a work that arrives in its list late leaves the sheet of the next work open', async () => {
  const sheet = document.getElementById('add-playlist-modal')!;
  const isOpen = () => sheet.classList.contains('is-open');
  showAddSheet(7, '静夜思');
  await waiting(1);
  answers[0]!(lists('甲单'));
  // Throws and is tried again until the list has been drawn.
  await vi.waitFor(() => sheet.querySelector<HTMLElement>('[data-pl-id]')!.click());
  await waiting(2);
  document.getElementById('btn-add-playlist-cancel')!.click();
  showAddSheet(8, '春晓');
  await waiting(3);
  answers[1]!({ success: true });
  // The late success sets off a reload, the fourth request; by now the sheet belongs to work 8.
  await waiting(4);
  expect(isOpen()).toBe(true);

  answers[3]!(lists('甲单'));
  await vi.waitFor(() => sheet.querySelector<HTMLElement>('[data-pl-id]')!.click());
  await waiting(5);
  answers[4]!({ success: true });
  await vi.waitFor(() => expect(isOpen()).toBe(false));
});

test('"新建听单" answers each tap, and makes each list once', async () => {
  const asked = vi.spyOn(window, 'prompt').mockReturnValue('新单');
  let last = '';
  onPageEvent('lmr-toast', text => {
    last = text;
  });
  const create = () => document.getElementById('btn-add-playlist-create')!.click();
  showAddSheet(7, '静夜思');
  await waiting(1);
  create();
  await waiting(2);
  create();
  // The toast comes within the tap itself, and no second question is asked, as the list for work 7
  // is still under way.
  expect([asked.mock.calls.length, last]).toEqual([1, '正在创建听单']);

  // Another work may want a list of its own before the first one stands.
  document.getElementById('btn-add-playlist-cancel')!.click();
  showAddSheet(8, '春晓');
  await waiting(3);
  create();
  await waiting(4);
  answers[1]!({ success: false, message: '名称已存在' });
  await vi.waitFor(() => expect(last).toBe('名称已存在'));
  answers[3]!({ success: true });
  await vi.waitFor(() => expect(last).toBe('听单已创建'));
  // The refusal has freed work 7, so it may ask again: the third question after one each for 7 and
  // 8.
  showAddSheet(7, '静夜思');
  create();
  expect(asked).toHaveBeenCalledTimes(3);
});

test('a name that the server has not taken is offered again', async () => {
  const asked = vi.spyOn(window, 'prompt').mockReturnValue('唐诗');
  showAddSheet(9, '登高');
  await waiting(1);
  const told: string[] = [];
  onPageEvent('lmr-toast', text => void told.push(text));
  const create = () => document.getElementById('btn-add-playlist-create')!.click();
  for (const [at, success] of [false, true].entries()) {
    create();
    await waiting(at + 2);
    // Request 0 fetched the lists, so the refused creation is 1 and the repeated one 2.
    answers[at + 1]!({ success });
    await vi.waitFor(() => expect(told).toHaveLength(at + 1));
  }
  showAddSheet(9, '登高');
  create();
  // The second question offers the refused name from the draft; success empties the draft, and the
  // third falls back to the default.
  expect(asked.mock.calls.slice(-2).map(([, offered]) => offered)).toEqual(['唐诗', '我的听单']);
});

test('a list takes the next work while the one before is still on its way into it', async () => {
  const pick = () => vi.waitFor(() => document.querySelector<HTMLElement>('[data-pl-id]')!.click());
  showAddSheet(7, '静夜思');
  await waiting(1);
  answers[0]!(lists('甲单'));
  await pick();
  await waiting(2);
  document.getElementById('btn-add-playlist-cancel')!.click();
  showAddSheet(8, '春晓');
  await waiting(3);
  await pick();
  // The fourth request is the adding of work 8, sent while that of work 7 is unanswered.
  await waiting(4);
});
