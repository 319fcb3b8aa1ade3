/*
 * Drives the player's page in a real browser: a test gets its core and page from `setUpPage`,
 * loads works, then clicks, seeks or emits the core's events by hand and reads the outcome from
 * the DOM. Where the order of network answers matters, they are held back until the test releases
 * them. Opening, closing and requests finish after the call that starts them, hence the polling
 * with `vi.waitFor`. Checks that something did not happen need a fixed wait first, as polling
 * would pass at once. What a test changes outside its page, such as the address or viewport, it
 * puts back itself.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as phone, userEvent } from 'vitest/browser';
import { pause } from '../../kernel/pause';
import type { WorkTrack } from '../../kernel/work';
import { REST_MS, watchTaps } from '../../native/layers/tap-shield';
import { heard, works } from '../core/player-fixture';
import { sampleSrt } from '../lyrics-panel/lyrics-fixture';
import { installPlayerSheets } from '../sheets/player-sheets';
import { $, setUpPage } from './page-fixture';

/**
 * The title is also the first of the three cues, so the line lit at the start of the sound is the
 * title, not the poem's first line.
 */
const WORK: WorkTrack = {
  id: 7,
  title: '静夜思',
  artist: '李白',
  yuanwen: '床前明月光，<br>疑是地上霜。',
  srt: sampleSrt(['静夜思', '床前明月光，', '疑是地上霜。']),
};
const panel = () => $('panel-player');
/**
 * `open()` returns before the page has risen; the class marks the end of that way, as `hidden`
 * does for closing.
 */
const opened = () => vi.waitFor(() => expect(panel().classList).toContain('is-expanded'));
const closed = () => vi.waitFor(() => expect(panel().hidden).toBe(true));

// The two globals are removed so that a test doesn't inherit them from the one before.
afterEach(() => {
  vi.restoreAllMocks();
  for (const name of ['LmrAudioStandby', 'LmrPlaySlots'] as const) delete window[name];
});

test('the page opens with the work that plays, and gives the app back when it closes', async () => {
  const { core, page, miniBar, onClose } = await setUpPage();
  // With no work loaded the page refuses to open and says so by its answer.
  expect(page.open()).toBe(false);
  core.setQueue([WORK], 0);
  expect(page.open()).toBe(true);
  await opened();
  expect([$('full-player-title').textContent, $('full-player-meta').textContent]).toEqual(['静夜思', '李白']);
  await vi.waitFor(() => expect(miniBar.setVisible).toHaveBeenLastCalledWith(false));

  page.close();
  await closed();
  // Joins the classes of both root elements, so one check finds any leftover class with `open` in
  // its name.
  expect(document.documentElement.className + document.body.className).not.toContain('open');
  expect(miniBar.setVisible).toHaveBeenLastCalledWith(true);
  expect(onClose).toHaveBeenCalledTimes(1);
  expect(window.LmrOverlayStack!.isOpen()).toBe(false);
});

test('opened again while it sinks, the page stays; closed before it could rise, it stays away', async () => {
  const { core, page, onClose } = await setUpPage();
  core.setQueue([WORK], 0);
  page.open();
  await opened();
  page.close();
  // Called in the same turn as `close()`, so the page is still sinking. Opening has to call off
  // the rest of that close, including its `onClose`.
  page.open();
  await opened();
  // Gives a close that was not called off the time to hide the page after all.
  await new Promise(resolve => setTimeout(resolve, 400));
  expect([panel().hidden, onClose.mock.calls.length]).toEqual([false, 0]);

  page.close(true);
  await closed();
  page.open();
  page.close(true);
  await new Promise(resolve => setTimeout(resolve, 400));
  // The count is still 0 after two calls of `close(true)`: unlike the plain `close()` of the first
  // test, this one doesn't report to `onClose`.
  expect([panel().hidden, page.isOpen(), onClose.mock.calls.length]).toEqual([true, false, 0]);
});

test("when the phone's own player page doesn't come up, this one shows", async () => {
  const { core, page } = await setUpPage(
    {},
    {
      // The phone claims it can show its own page and prepares for it, but then entering fails and
      // the page is not up. Only the last two answers tell the truth, and the page must go by
      // them.
      nativeOverlayCapable: () => true,
      prepareNativePlayerOpen: () => true,
      isNativePlayerUiOpen: () => false,
      enterNativeSurface: async () => false,
    },
  );
  core.setQueue([WORK], 0);
  page.open();
  await opened();
  expect(panel().hidden).toBe(false);
});

test('words beside the record or alone: the choice comes back with the next opening', async () => {
  const { core, page } = await setUpPage();
  core.setQueue([WORK], 0);
  page.open();
  await opened();
  expect([page.getLyricLayout(), panel().classList.contains('is-long-lyrics')]).toEqual(['short', false]);
  $('full-lyrics-panel').click();
  expect(panel().classList).toContain('is-long-lyrics');

  // The next work of a list gets its words a moment later.
  const next: WorkTrack = { id: 8, title: '春晓' };
  core.setQueue([next], 0);
  // The track is set before the event is sent by hand, because listeners may read `core.track` as
  // well as the argument.
  core.track = next;
  core.emit('trackchange', next);
  // A work without words can't fill the long layout, so the class goes, though the user's choice
  // is kept.
  expect(panel().classList).not.toContain('is-long-lyrics');
  // The same object gains its words and is announced again under the same id. A page that skipped
  // a repeated id would stay without the long layout.
  Object.assign(next, { yuanwen: '春眠不觉晓，处处闻啼鸟。' });
  core.emit('trackchange', next);
  expect(panel().classList).toContain('is-long-lyrics');

  page.close();
  await closed();
  // What changes it now is for the next opening: the app below is not laid out for the player.
  page.setLyricLayout('long');
  expect(document.body.className).not.toMatch('lmr-full-player');
  page.open();
  // The choice made while closed is used now, and only now does the body get the class that the
  // check above found missing.
  expect(page.getLyricLayout()).toBe('long');
  expect(document.body.classList).toContain('lmr-full-player-lyrics');
});

test('a search plays what was found, and shows the answer to the newest words only', async () => {
  const { core, onPlayQueue } = await setUpPage();
  const found = [
    { id: 1, title: '春晓', artist: '孟浩然' },
    { id: 2, full_title: ' ', title: '春望', artist: '佚名' },
    { id: 3, full_title: '春雪·韩愈', artist: '韩愈' },
  ];
  // A request stays open until the test calls the function stored under its words, so the answers
  // can arrive in reverse order.
  const answers = new Map<string, (items: object[]) => void>();
  vi.spyOn(window, 'fetch').mockImplementation(async url => {
    const words = new URL(String(url)).searchParams.get('q')!;
    const items = await new Promise<object[]>(resolve => answers.set(words, resolve));
    return Response.json({ items });
  });
  const input = $<HTMLInputElement>('player-search-input');
  const type = async (text: string) => {
    input.value = text;
    input.dispatchEvent(new Event('input'));
    // Waits until the request is really out; otherwise the next word could replace this one before
    // it was ever asked.
    await vi.waitFor(() => expect(answers.has(text)).toBe(true));
  };
  $('player-search-trigger').click();
  await type('春');
  await type('春天');
  answers.get('春天')!(found);
  const rows = () => Array.from($('player-search-results').children, row => row.textContent!.trim());
  // The three hits cover the ways to write a row: title and artist joined; a blank `full_title`
  // passed over for the title, with the artist 佚名 (anonymous) left out; and a `full_title` that
  // already names its artist, which isn't added again.
  await vi.waitFor(() => expect(rows()).toEqual(['春晓，孟浩然', '春望', '春雪·韩愈']));
  // The older question is answered last and with an empty list. If it were accepted, the three
  // rows would vanish.
  answers.get('春')!([]);
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(rows()).toHaveLength(3);

  const pause = vi.spyOn(core, 'pause');
  $('player-search-results').querySelector('a')!.click();
  expect(pause).toHaveBeenCalled();
  // The queue holds just the hit that was tapped, not the whole list of results.
  expect(onPlayQueue).toHaveBeenCalledWith([found[0]], 0, { keepTingdan: true, from: 'search' });
  expect($('player-search-container').classList).not.toContain('active');
  vi.restoreAllMocks();
});

test('a tap beside the hits only takes them away; the next one counts, and Back leaves the search alone', async () => {
  const { core, page } = await setUpPage();
  core.setQueue([WORK], 0);
  page.open();
  await opened();
  vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json({ items: [WORK] }));
  page.openSearch();
  const [input, hits] = [$<HTMLInputElement>('player-search-input'), $('player-search-results')];
  input.value = '静';
  input.dispatchEvent(new Event('input'));
  await vi.waitFor(() => expect(hits.textContent).toContain('静夜思'));

  // A real click in the middle of the bar's surroundings, not on a hit: it empties the list and
  // hides its box.
  await userEvent.click($('full-seek-bar').parentElement!);
  expect([hits.childElementCount, getComputedStyle(hits).display]).toEqual([0, 'none']);
  // The words are still in the field, so a tap on it is enough to bring the hits back.
  input.click();
  await vi.waitFor(() => expect(hits.textContent).toContain('静夜思'));
  $('full-lyrics-panel').click();
  // The same tap would normally change the layout. With hits on show it is used up by closing
  // them, so the layout stays `short` until the second tap.
  expect([hits.childElementCount, page.getLyricLayout()]).toEqual([0, 'short']);
  $('full-lyrics-panel').click();
  expect(page.getLyricLayout()).toBe('long');

  // Takes away the topmost layer only: the search goes, and the page beneath it remains open.
  window.LmrOverlayStack!.closeTop();
  expect([page.isSearchOpen(), page.isOpen()]).toEqual([false, true]);
});

test('a keyboard that makes the page lower than wide is no turn of the phone', async () => {
  await phone.viewport(360, 640);
  onTestFinished(() => phone.viewport(390, 844));
  const { core, page } = await setUpPage();
  core.setQueue([WORK], 0);
  page.open();
  await opened();
  // The listener is added before the size changes, or the event could be missed. The page's own
  // listener is older and runs first, so the layout read here is the new one.
  const resizedTo = async (width: number, height: number) => {
    const resized = new Promise(resolve => window.addEventListener('resize', resolve, { once: true }));
    await phone.viewport(width, height);
    await resized;
    return [page.getLyricLayout(), panel().classList.contains('is-long-lyrics')];
  };
  // 360 by 320 is wider than high, but the width is that of the upright phone, so it stays
  // `short`. At 640 by 200 the width has changed too, and the page takes `land`.
  expect(await resizedTo(360, 320)).toEqual(['short', false]);
  expect(await resizedTo(640, 200)).toEqual(['land', true]);
  // Back upright, with the keyboard still open, the layout is the user's choice again.
  await resizedTo(360, 320);
  page.setLyricLayout('short');
  expect(await resizedTo(360, 640)).toEqual(['short', false]);
  // Turning the phone wins over the `short` that the user has just picked, as it did before the
  // pick.
  expect(await resizedTo(640, 360)).toEqual(['land', true]);
});

test('the keys stay under the finger, whatever words the next work has', async () => {
  const { core, page } = await setUpPage();
  // The first work has a translation and so shows the key for the next kind of words; the second
  // has no words, and that key hides.
  core.setQueue(
    [
      { ...WORK, yiwen: '床前的月光' },
      { id: 8, title: '无题' },
    ],
    0,
  );
  page.open();
  await opened();
  const lefts = () =>
    ['full-btn-like', 'full-btn-favorite', 'full-btn-next'].map(id => $(id).getBoundingClientRect().left);
  // The positions are measured only once the extra key is there, as otherwise both measurements
  // could be of the same row of keys.
  await vi.waitFor(() => expect($('full-btn-next-lyric').hidden).toBe(false));
  const before = lefts();
  void core.next();
  await vi.waitFor(() => expect($('full-btn-next-lyric').hidden).toBe(true));
  // Exact equality: a hidden key has to keep its room, or a finger aiming at the heart would meet
  // its neighbour.
  expect(lefts()).toEqual(before);
});

test('the seek bar follows the sound, but not under a finger', async () => {
  const { core, page } = await setUpPage();
  core.setQueue([WORK], 0);
  page.open();
  // More is buffered than the work is long: 150 of 120 seconds would be 125%, and the page must
  // stop at 100%.
  const state = { ...core.getState(), currentTime: 30, duration: 120, buffered: 150 };
  const now = vi.spyOn(core, 'getState').mockReturnValue(state);
  // Stubbed, so that the sound doesn't move and the call itself can be examined.
  const seek = vi.spyOn(core, 'seekRatio').mockImplementation(() => {});
  const bar = $<HTMLInputElement>('full-seek-bar');
  const shown = () => [bar.value, bar.style.getPropertyValue('--lmr-buf-pct')];
  const times = () => [$('full-time-current').textContent, $('full-time-duration').textContent];

  core.emit('timeupdate', 30, 120);
  // 30 of 120 seconds is a quarter, which is 250 on a bar that runs to 1000.
  expect([shown(), times()]).toEqual([
    ['250', '100%'],
    ['0:30', '2:00'],
  ]);
  bar.value = '500';
  // `input` alone counts as a finger on the bar, even without a `pointerdown` before it, because
  // its handler holds the bar first.
  bar.dispatchEvent(new Event('input'));
  now.mockReturnValue({ ...state, currentTime: 31, buffered: 90 });
  core.emit('timeupdate', 31, 120);
  // The time moves to 31, yet the bar stays at 500, which seeks to ratio 0.5. The buffered part
  // isn't held back: 90 of 120 gives 75%.
  expect([shown(), seek.mock.lastCall]).toEqual([['500', '75%'], [0.5]]);
  // Lets the bar go, so what follows tests an unknown length and not a held bar.
  bar.dispatchEvent(new Event('change'));
  now.mockReturnValue({ ...state, currentTime: 0, duration: Number.NaN, buffered: 0 });
  core.emit('timeupdate', 0, Number.NaN);
  // With no length there is no ratio to show: the bar keeps 500 instead of turning into NaN, and
  // the length reads as dashes.
  expect([shown(), times()]).toEqual([
    ['500', '0%'],
    ['0:00', '--:--'],
  ]);
});

test('comments and their count belong to the work that plays now', async () => {
  const answers = new Map<string, (answer: object) => void>();
  // Files a request under what follows its last `=`, here the work's id. A path without `=` is
  // filed whole, which is how the sent comment is found further down.
  const hold = (path: string) => new Promise(resolve => answers.set(path.split('=').pop()!, resolve));
  const { core, toasts } = await setUpPage({ 'api/library/comments.php': hold });
  for (const id of [1, 2]) {
    core.track = { id, title: `第${id}篇` };
    core.emit('trackchange', core.track);
    await vi.waitFor(() => expect(answers.has(String(id))).toBe(true));
  }
  answers.get('2')!({ success: true, count: 120 });
  // The first work's answer comes after the second's. Accepted, it would turn `99+`, the short
  // form of 120, into 3.
  answers.get('1')!({ success: true, count: 3 });
  await vi.waitFor(() => expect($('full-comment-count').textContent).toBe('99+'));
  await new Promise(resolve => setTimeout(resolve, 20));
  expect($('full-comment-count').textContent).toBe('99+');

  $('full-btn-comment').click();
  expect($('full-comment-title').textContent).toBe('第2篇 · 评论');
  const hostile = '<img src=x onerror=alert(1)>';
  const comment = { sjid: 5, uid: 9, nicheng: '听雨', time: '昨天', neirong: hostile };
  // A promise settles once, so this reaches a new request, made when the sheet opened and filed
  // under the same `2`.
  answers.get('2')!({ success: true, count: 1, comments: [comment] });
  // The markup must appear letter for letter as text; parsed as HTML, it would be missing from
  // `textContent`.
  await vi.waitFor(() => expect($('full-comment-list').textContent).toContain(hostile));

  $('full-comment-list').querySelector('button')!.click();
  const field = $<HTMLTextAreaElement>('full-cmt-textarea');
  expect(field.placeholder).toBe('回复 @听雨');
  field.value = '说得好';
  $('full-cmt-send').click();
  await vi.waitFor(() => expect(answers.has('api/library/comments.php')).toBe(true));
  answers.get('api/library/comments.php')!({ success: false, message: '太快了' });
  await vi.waitFor(() => expect(toasts).toContain('太快了'));
  // A refused comment stays in the field, so the user can send it again without retyping.
  expect(field.value).toBe('说得好');
});

test('a tap on its way to the heart of a work that ends marks no other', async () => {
  const { core, page } = await setUpPage();
  watchTaps();
  core.submitQueue(works(1, 2, 3), 0);
  page.open();
  await opened();
  await core.playAt(0);
  await heard(core, 1);
  // Lets any rest left from starting the work run out, so that a swallowed tap below can only come
  // from the change of work.
  await pause(REST_MS);
  const marked: unknown[] = [];
  $('full-btn-favorite').addEventListener('click', () => marked.push(core.track!.id));
  // Built by hand to fire in the same turn as the change. The events bubble and can be cancelled,
  // so a listener above the key can stop them, and they carry a position like a real tap.
  const tap = (key: string) => {
    const { x, y } = $(key).getBoundingClientRect();
    const at = { clientX: x + 10, clientY: y + 10, bubbles: true, cancelable: true, detail: 1 };
    $(key).dispatchEvent(new PointerEvent('pointerdown', at));
    $(key).dispatchEvent(new MouseEvent('click', at));
  };
  // Listens before the seek, as the change could otherwise come first, and passes over events for
  // other works.
  const changed = new Promise(done => core.on('trackchange', track => track?.id === 2 && done(track)));
  // The work has to run out by itself: only after `ended` does the page shield its keys at the
  // next `trackchange`. Skipping to work 2 by hand would leave the tap valid.
  core.seek(2.9);
  await changed;
  tap('full-btn-favorite');
  expect(marked).toEqual([]);
  await heard(core, 2);
  await pause(REST_MS);
  // The same tap after the rest counts, and for the work that plays now: the shield lasts a moment
  // and doesn't lock the key.
  tap('full-btn-favorite');
  expect(marked).toEqual([2]);
});

test('a work whose comments cannot be counted shows no count, least of all that of the last one', async () => {
  const count = (path: string) => (path.endsWith('=1') ? { success: true, count: 6 } : Promise.reject());
  const { core } = await setUpPage({ 'api/library/comments.php': count });
  // The assignment is evaluated before `emit` runs, so `core.track` is already the new work when
  // the listeners are called.
  core.emit('trackchange', (core.track = { id: 1 }));
  await vi.waitFor(() => expect($('full-comment-count').textContent).toBe('6'));
  core.emit('trackchange', (core.track = { id: 2 }));
  // Checked in the same turn, before the refusal can arrive: the old 6 has to go with the change
  // of work, not with the failed answer.
  expect($('full-comment-count').hidden).toBe(true);
});

test('an address that asks for an own reading means its work, not the one that waits', async () => {
  const before = location.href;
  // Must come before `setUpPage`, because the page reads its address once, when it starts to
  // follow the player.
  history.replaceState(history.state, '', '?id=2&myRead=1');
  onTestFinished(() => history.replaceState(history.state, '', before));
  const { core, asked } = await setUpPage();
  const readings = () => asked.filter(path => path.includes('follow-read/list'));
  core.emit('trackchange', (core.track = { id: 1 }));
  // Work 1 isn't the one the address names, so the wish is kept for later and not spent on it.
  expect(readings()).toEqual([]);
  core.emit('trackchange', (core.track = { id: 2 }));
  // The wish is dropped before the request is made, so announcing the work again doesn't ask a
  // second time.
  core.emit('trackchange', core.track);
  expect(readings()).toEqual(['api/follow-read/list.php?work_id=2']);
});

const pick = (sheet: string, act: string) =>
  $(sheet).querySelector<HTMLElement>(`[data-act="${act}"]`)!.click();

test('reading along: the transport rests, and the words stay where the reader is', async () => {
  const { core, page, toasts } = await setUpPage();
  core.setQueue([WORK], 0);
  await core.playAt(0);
  page.open();
  await opened();
  $('full-btn-study').click();
  pick('full-study-sheet', 'read');
  // Refusing to be recorded still starts the reading along, only without the microphone.
  pick('full-follow-rec-sheet', 'deny');
  await vi.waitFor(() => expect(toasts).toContain('跟读已开启：点播放开始'));
  const rests = () =>
    ['full-btn-prev', 'full-btn-next', 'full-seek-bar'].map(id => $<HTMLButtonElement>(id).disabled);
  expect([rests(), $('full-follow-read-hint').textContent]).toEqual([
    [true, true, true],
    '请点击播放，开始跟读',
  ]);

  core.emit('timeupdate', 0, 15);
  // The time passes through the reading part before it reaches the words. That part may hold it
  // back, which is why the title is still lit at 5 seconds.
  core.emit('timeupdate', 5, 15);
  expect(document.querySelector('.lyric-line.active')?.textContent).toContain('静夜思');
  expect($('full-follow-read-hint').textContent).toBe('跟读中');
  $('full-btn-follow-exit').click();
  // Leaving frees the keys at once, with no wait for the sound or a save.
  expect(rests()).toEqual([false, false, false]);
});

test('reading aloud: the next work waits, however long the reader takes', async () => {
  const { core, page } = await setUpPage();
  const context = new AudioContext();
  onTestFinished(() => void context.close());
  // A real stream that needs neither a device nor a permission, and whose state can be checked
  // after the recording.
  const microphone = context.createMediaStreamDestination().stream;
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(microphone);
  core.setQueue([WORK, { ...WORK, id: 8 }], 0);
  page.open();
  await opened();
  $('full-btn-study').click();
  pick('full-study-sheet', 'aloud');
  const hint = $('full-follow-read-hint');
  // `dispatchEvent` gives false when a listener cancels the event. So true means the page may be
  // left freely, and false that the browser would ask first.
  const mayLeave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  await vi.waitFor(() => expect(hint.textContent).toBe('请点击录制键，开始录制'));
  expect(mayLeave()).toBe(true);
  $('full-btn-play').click();
  await vi.waitFor(() => expect(hint.textContent).toBe('录制中'));
  expect(mayLeave()).toBe(false);
  // Reports the end of the sound without playing to it. The queue has a second work, so only the
  // recording can keep the player on 7.
  core._onTrackEnded();
  await pause(900);
  expect([core.track?.id, hint.textContent]).toEqual([7, '录制中']);
  $('full-btn-follow-exit').click();
  expect([hint.hidden, core.audio.volume]).toEqual([true, 1]);
  await vi.waitFor(() => expect($('full-follow-save-sheet').hidden).toBe(false));
  // A stream is inactive once all its tracks have stopped, so this shows that the microphone is
  // released while the question about saving is still open.
  expect(microphone.active).toBe(false);
  pick('full-follow-save-sheet', 'drop');
});

test('a layout of the words that nobody knows is ignored', async () => {
  const { core, page } = await setUpPage();
  core.setQueue([WORK], 0);
  page.open();
  await opened();
  page.setLyricLayout('long');
  // Sent right after a valid value: falling back to a default would show as `short`.
  page.setLyricLayout('nonsense');
  await vi.waitFor(() => expect(page.getLyricLayout()).toBe('long'));
});

test('a sheet that closes before the log can look at it is no fault', async () => {
  const { core, page } = await setUpPage();
  core.setQueue([WORK], 0);
  page.open();
  await opened();
  // Without the sheets, `openPlaylist()` can't open its list at once; they are installed 200 ms
  // later, below.
  delete window.LmrPlayerSheets;
  // Stands in the document as a sheet that is already hidden again, which is what the log would
  // find if it looked.
  const sheet = Object.assign(document.createElement('div'), { id: 'mini-queue-sheet', hidden: true });
  document.body.append(sheet);
  const accept = vi.fn();
  window.LumoraCrashLog = { accept } as unknown as Window['LumoraCrashLog'];
  onTestFinished(() => {
    sheet.remove();
    delete window.LumoraCrashLog;
  });
  page.openPlaylist();
  await pause(200);
  installPlayerSheets();
  await pause(100);
  // Other reports are allowed; only one with the reason `hidden` would call the closed sheet a
  // fault.
  expect(accept.mock.calls.filter(([, { reason }]) => reason === 'hidden')).toEqual([]);
});
