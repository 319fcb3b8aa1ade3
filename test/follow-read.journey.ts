/*
 * Drives the player through reading along and reading aloud, and checks what becomes of the
 * recording. Most tests make a take, leave or stop in some way, answer the question whether to
 * save it, and then compare the notice on the page with the list the server gives. Uploads are
 * held, dropped or answered wrongly by a route that applies once, so that the next try reaches the
 * server. Waits for a request or response are set up before the step that causes it. The last
 * tests turn to the sheets of the player: comments, layout reports, notes and the printed
 * document.
 */
import { buffer } from 'node:stream/consumers';
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DevServer } from '../dev/server/server.ts';
import { tapControl } from './control.ts';
import { openApp } from './journey.ts';
import { told } from './notices.ts';
import { recordAloud, study } from './study.ts';
import { enterSession, switchAccount } from './users.ts';

/**
 * The tests below meet two answers: 'work' for the reader's own sound and 'myRead' for the
 * learner's take.
 */
const source = (page: Page) => page.evaluate(() => window.__lmrMiniCore!.getPlaybackSource());

test('a learner repeats a verse after the reader, keeps it, and hears it', async () => {
  const { page, server, errors, picture } = await openApp({ user: 'demo', path: '?id=101' });
  // The route is made to fail further down, and the console error of that must not count as a
  // surprise.
  errors.expect(/has\.php/);
  await page.locator('#panel-player.is-expanded').waitFor();

  await study(page, '跟读');
  await page.getByText('开始录音').tap();
  await page.getByText('请点击播放，开始跟读录制').first().waitFor();
  await tapControl(page, 'full-btn-play');
  // The dot on the main key marks the learner's turn. The test leaves after the dot has come and
  // gone, so one whole turn has been recorded.
  await page.locator('.full-transport-btn--main.is-rec-dot:visible').waitFor();
  await picture('the reader’s turn');
  await page.locator('.full-transport-btn--main:not(.is-rec-dot):visible').waitFor();
  await page.locator('#full-btn-follow-exit').tap();
  await page.locator('#full-follow-save-sheet').getByText('保存', { exact: true }).tap();

  const key = page.locator('#full-btn-my-read');
  await key.waitFor();
  // Nothing happens for a while, so the learner presses again.
  server.weather.set('api/follow-read/has.php', 'slow', { ms: 1500 });
  // The second press comes after 800 ms, while the first answer still needs 1500 ms. Both answers
  // are awaited, and the take must still be playing half a second later: the late answer may not
  // stop what the first one started.
  let answers = 0;
  page.on('response', response => response.url().includes('has.php') && answers++);
  await key.tap();
  await page.waitForTimeout(800);
  await key.tap();
  await expect.poll(() => answers).toBeGreaterThan(1);
  await page.locator('#full-btn-my-read.is-on').waitFor();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
  await page.waitForTimeout(500);
  expect(await page.evaluate(() => window.__lmrMiniCore!.getState().playing)).toBe(true);
  expect(await source(page)).toBe('myRead');
  // Once the take has been loaded, pausing it and going on must work without an answer from this
  // route.
  server.weather.set('api/follow-read/has.php', 'fail');
  await key.tap();
  await page.waitForFunction(() => !window.__lmrMiniCore!.getState().playing);
  await key.tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
  expect(await source(page)).toBe('myRead');
  // The main key leads back to the work itself, and the key of the take goes out.
  await tapControl(page, 'full-btn-play');
  await page.locator('#full-btn-my-read:not(.is-on)').waitFor();
  expect(await source(page)).toBe('work');
});

const UPLOAD = '**/api/follow-read/upload.php';
const question = (page: Page) => page.locator('#full-follow-save-sheet');
const answer = (page: Page, text: string) => question(page).getByText(text, { exact: true }).tap();

test('a recording outlasts Back, a closing player and a server that is down', async () => {
  const { page, picture, errors } = await openApp({ user: 'demo', path: '?id=101' });
  errors.expect(/upload\.php|ERR_FAILED/);
  // A route that is put here is neither answered nor dropped, so the upload hangs until the test
  // aborts it.
  const held: Route[] = [];
  await page.route(UPLOAD, route => void held.push(route), { times: 1 });
  await recordAloud(page);
  await page.goBack();
  await question(page).waitFor();
  // The player is told to close in both ways while the question is open, and the question must
  // still take an answer afterwards.
  for (const skipNav of [true, false]) {
    await page.evaluate(skip => window.LmrFullPlayerView!.active!.close(skip), skipNav);
  }
  await answer(page, '保存');
  await expect.poll(() => held.length).toBe(1);

  // Back may be pressed only once the player has its own history entry again; before that it would
  // lead somewhere else.
  await page.waitForFunction(() => history.state?.lmrOverlay === 'full-player');
  await page.goBack();
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  // The upload fails when the player is already hidden. Both the question and the player have to
  // come back, and the second try goes to the server because the route applied once.
  await held[0]!.abort();
  await question(page).waitFor();
  await page.locator('#panel-player.is-expanded').waitFor();
  await picture('asked again');
  await answer(page, '保存');
  await told(page, '录音已保存');
  await page.locator('#full-btn-my-read').waitFor();
});

/** How long the recordings of a work are, as another phone of the same user lists them. */
async function elsewhere(server: DevServer, workId = 101): Promise<string[]> {
  // Signs in on its own, apart from the page, so the list shows what the server has and not what
  // the page believes.
  const headers = { 'X-Lumora-Session': server.signIn('demo') };
  const list = await fetch(`${server.url}/lumora/api/follow-read/list.php?work_id=${workId}`, { headers });
  const { items } = (await list.json()) as { items: { duration_label: string }[] };
  return items.map(({ duration_label }) => duration_label);
}

test.each([
  ['a browser', {}],
  ['the shell', { shell: true }],
])('in %s whoever presses Back until they are out is still asked about their recording', async (_, phone) => {
  const { page, server } = await openApp({ user: 'demo', path: '?id=101', ...phone });
  await recordAloud(page);
  // The waits grow, so Back is pressed at different moments while the question is coming up. After
  // the three presses it must still be there to answer.
  for (const ms of [250, 600, 1000]) {
    await page.evaluate(() => (window.__shell ? window.__shell.back() : history.back()));
    await page.waitForTimeout(ms);
  }
  await answer(page, '保存');
  await told(page, '录音已保存');
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  expect(await elsewhere(server)).toHaveLength(1);
});

test('Back leaves the question open over the phone’s own player, too', async () => {
  const { page } = await openApp({ user: 'demo', screen: true });
  // The phone's own player is drawn in a frame, so its keys can't be found from the page directly.
  const key = (name: string) => page.frameLocator('#phone-player').locator(`.key[data-key="${name}"]`);
  await page.locator('#home-work-grid .home-work-item').first().waitFor();
  await page.evaluate(async () => {
    await window.LmrContentApp!.playWork({ id: 101, title: '江州重别薛六柳八二员外' });
    window.LmrFullPlayerView!.active!.open();
  });
  await key('study').tap();
  await page.locator('#full-study-sheet').getByText('朗读', { exact: true }).tap();
  await key('followOff').waitFor();
  await key('play').tap();
  // Gives the recording more than a second of sound before Back is pressed.
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 1.5);
  for (const ms of [600, 1000]) {
    await page.evaluate(() => window.__shell!.back());
    await page.waitForTimeout(ms);
  }
  await answer(page, '保存');
  await told(page, '录音已保存');
});

// In the first case the route is left alone, so the request never reaches the server. In the
// second the server gets the request and stores the take, but its answer is not handed to the
// page. Both must end with one recording.
test.each<[string, (route: Route) => Promise<unknown>]>([
  ['before the server has it', async () => {}],
  ['before its answer has come', route => route.fetch()],
])('a recording whose app ends %s is with the server once, after the next start', async (_, meet) => {
  const { page, server } = await openApp({ user: 'demo', shell: true, path: '?id=101' });
  await recordAloud(page);
  await tapControl(page, 'full-btn-play');
  // Resolves when the request has been met, not when the page has an answer, which it does not get
  // in either case.
  const sent = new Promise(resolve => {
    void page.route(UPLOAD, route => meet(route).then(resolve), { times: 1 });
  });
  await answer(page, '保存');
  await sent;
  // A page that is left could still write down what it has. This one hears nothing more.
  const next = await page.context().newPage();
  await next.goto(`${server.url}/lumora/`);
  // Opening the profile is what makes the new page send the take that was left.
  await next.locator('#bottom-nav [data-tab="profile"]').tap();
  await expect.poll(() => elsewhere(server)).toHaveLength(1);
  // A further sync must not send the take a second time.
  await next.evaluate(() => window.LumoraUserWorks!.syncQuiet(true));
  expect(await elsewhere(server)).toHaveLength(1);
});

/** Somebody else in the family reads the same work, on their own phone and with the same account. */
async function saveElsewhere(server: DevServer): Promise<void> {
  const form = new FormData();
  for (const [name, value] of Object.entries({ work_id: 101, kind: 'aloud' })) form.set(name, String(value));
  // The server is given a file that starts like a WAV and holds plain text, which is enough to be
  // listed as a second recording.
  form.set('file', new Blob(['RIFF\0another voice'], { type: 'audio/wav' }), 'session.wav');
  const headers = { 'X-Lumora-Session': server.signIn('demo') };
  await fetch(`${server.url}/lumora/api/follow-read/upload.php`, { method: 'POST', headers, body: form });
}

// The number is how many recordings must be listed at the end. In the first case the server stores
// the take before the page sees a failure, so the second try must add nothing: 1. In the second
// the page's take is dropped while another phone saves one, so the second try must add its own: 2.
test.each<[string, number, (route: Route, server: DevServer) => Promise<unknown>]>([
  ['whose answer was lost on the way is there once', 1, route => route.fetch()],
  ['that was lost is not taken for the one of another phone', 2, (_, server) => saveElsewhere(server)],
])('a recording %s', async (_, count, meet) => {
  const { page, server, errors } = await openApp({ user: 'demo', path: '?id=101' });
  errors.expect(/upload\.php|ERR_FAILED/);
  await recordAloud(page);
  await tapControl(page, 'full-btn-play');
  // Whatever the server did, the page sees a failed request, and the next upload passes untouched.
  await page.route(UPLOAD, route => meet(route, server).then(() => route.abort()), { times: 1 });
  await answer(page, '保存');
  await told(page, '没保存成功');
  await answer(page, '保存');
  await told(page, '录音已保存');
  expect(await elsewhere(server)).toHaveLength(count);
});

test.each([
  ['a browser', {}],
  ['the shell', { shell: true }],
])(
  'in %s a line of a long poem is no longer than it took, and the listener finds their place',
  async (_, phone) => {
    const { page, server } = await openApp({ user: 'demo', path: '?id=540', ...phone });
    await page.locator('#panel-player.is-expanded').waitFor();
    await page.waitForFunction(() => window.__lmrMiniCore!.getState().duration > 900);
    await page.evaluate(() => window.__lmrMiniCore!.seek(800));
    // Counts in hundreds of seconds, so small shifts don't matter: 800 gives 8, and so does
    // anything from 750 up to just under 850.
    const place = () => page.evaluate(() => Math.round(window.__lmrMiniCore!.getState().currentTime / 100));
    await expect.poll(place).toBe(8);
    await recordAloud(page);
    // The exit key has two forms, and the filter takes the one that is on screen.
    await page.locator('#full-btn-follow-exit-long, #full-btn-follow-exit').locator('visible=true').tap();
    await answer(page, '保存');
    await told(page, '录音已保存');
    // The label must be below ten seconds: 0:07 or 00:07 fits, while 0:10 does not. A length
    // counted from the start of the poem would be over 13 minutes.
    expect(await elsewhere(server, 540)).toEqual([expect.stringMatching(/^0?0:0\d$/)]);
    // After saving, the player must stand near second 800 again.
    expect(await place()).toBe(8);
  },
);

test.each(['cloud', 'color'])('in the long view of "%s" the corner key records, and ends it', async look => {
  const { page, picture } = await openApp({ user: 'demo', path: '?id=101' });
  // With less motion asked for, the pictures don't depend on the moment of an animation.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.locator('#panel-player.is-expanded .lyric-line').first().waitFor();
  await page.evaluate(id => window.LmrFullPlayerView!.active!.setMode(id), look);
  await study(page, '朗读');
  // A tap on the text brings up the long view, where the corner key takes over from the main one.
  await page.locator('#full-lyrics-body').tap({ position: { x: 150, y: 60 } });
  const corner = page.locator('#mini-play-btn');
  await corner.tap();
  // The same element must carry the label for recording, so the key itself shows that it has
  // begun.
  await corner.and(page.locator('[aria-label="录音中"]')).waitFor();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 1.5);
  await picture(`corner key ${look}`);
  // The key that started the recording also ends it, and that brings up the question.
  await corner.tap();
  await answer(page, '保存');
  await told(page, '录音已保存');
});

test('in the shell the key of a take stays with its work, and another work ends reading aloud', async () => {
  const { page } = await openApp({ user: 'demo', shell: true, path: '?id=101' });
  await recordAloud(page);
  await tapControl(page, 'full-btn-play');
  await answer(page, '保存');
  const key = page.locator('#full-btn-my-read');
  await key.waitFor();
  await tapControl(page, 'full-btn-play');
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
  // Listened for before the tap, as the request could otherwise be over before anyone waits for
  // it.
  const askedNext = page.waitForRequest(/has\.php/);
  await page.locator('#full-btn-next').tap();
  // The end of the pattern matters: work_id=101 is refused, while a longer id such as 1015 would
  // pass.
  expect((await askedNext).url()).not.toMatch(/work_id=101$/);
  await key.waitFor({ state: 'hidden' });
  await page.locator('#full-btn-prev').tap();
  await key.waitFor();

  await study(page, '朗读');
  await page.getByText('请点击录制键，开始录制').first().waitFor();
  // The answer for the new work has to be in before the key is looked at, or its absence would
  // prove nothing.
  const asked = page.waitForResponse(/has\.php\?work_id=124/);
  await page.evaluate(() => window.LmrContentApp!.playWork({ id: 124, title: '将进酒' }));
  await asked;
  await page.waitForFunction(() => {
    const { track, playing, currentTime } = window.__lmrMiniCore!.getState();
    // Time beyond half a second shows that the new work really plays and was not merely chosen
    // while reading aloud was on.
    return String(track?.id) === '124' && playing && currentTime > 0.5;
  });
  expect(await key.isVisible()).toBe(false);
});

test('whoever reads aloud is asked about the recording by whatever road they leave', async () => {
  const { page, picture } = await openApp({ user: 'demo', path: '?id=101' });
  const setHidden = (hidden: boolean) =>
    page.evaluate(value => {
      // `configurable` lets the second call define the property again. The event is sent by hand,
      // since a changed property alone tells the page nothing.
      Object.defineProperty(document, 'hidden', { configurable: true, value });
      document.dispatchEvent(new Event('visibilitychange'));
    }, hidden);
  await recordAloud(page);
  // One second hidden and one second seen leave a gap in the middle, which the question has to
  // mention.
  await setHidden(true);
  await page.waitForTimeout(1000);
  await setHidden(false);
  await page.waitForTimeout(1000);
  await page.locator('#full-btn-follow-exit').tap();
  await question(page).getByText('中间有一段没录上声音').waitFor();
  await picture('a recording with a gap');
  await answer(page, '丢弃');

  await recordAloud(page);
  await page.locator('#player-search-trigger').tap();
  await page.locator('#player-search-input').fill('将进酒');
  await page.locator('.player-search-item').first().tap();
  // The next work already plays while the question is open, and the question must name the work
  // that was read and not the one that is heard.
  await question(page).waitFor();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
  await question(page).getByText('是否保存《江州重别薛六柳八二员外》的录音？').waitFor();
  await picture('the question over the next work');
  await answer(page, '保存');
  await told(page, '录音已保存');
  // The takes kept in the browser for account 1. The first must belong to 101, although another
  // work was playing when it was saved.
  const [take] = await page.evaluate(() => JSON.parse(localStorage['lumora_my_reads_v1:1']));
  expect(take.work_id).toBe(101);
  // Answering the question must not stop the work that has begun.
  expect(await page.evaluate(() => window.__lmrMiniCore!.getState().playing)).toBe(true);

  await page.locator('#full-btn-prev').waitFor();
  await recordAloud(page);
  await page.locator('#full-btn-open-playlist').tap();
  // Another road out: an item of the queue that is not the current one, so that the work does
  // change.
  await page.locator('#mini-queue-sheet [data-tab="genre"] .mini-queue-item:not(.is-active)').first().tap();
  await answer(page, '丢弃');
});

test.each([
  ['a browser', false],
  ['the shell', true],
])('in %s nobody who wants silence in the reader’s turn is overruled', async (_, shell) => {
  const { page } = await openApp({ user: 'demo', shell, path: '?id=101' });
  await page.locator('#panel-player.is-expanded').waitFor();
  const isPlaying = () => page.evaluate(() => window.__lmrMiniCore!.getState().playing);
  const turn = page.getByText('跟读中', { exact: true }).first();
  await study(page, '跟读');
  await page.getByText('不录音').tap();
  await page.getByText('请点击播放，开始跟读').first().waitFor();
  await tapControl(page, 'full-btn-play');
  await turn.waitFor();
  // Notes each hint from inside the page, as a short one could come and go between two looks of
  // the test.
  const hints = await page.evaluateHandle(() => {
    const line = document.getElementById('full-follow-read-hint')!;
    const seen: (string | null)[] = [];
    new MutationObserver(() => seen.push(line.textContent)).observe(line, { childList: true });
    return seen;
  });
  await page.getByText('范读中').first().waitFor();
  await turn.waitFor();
  // The set drops repeats and keeps the order of first appearance. A request to press play between
  // the two turns would show up as a third entry.
  expect([...new Set(await hints.jsonValue())]).toEqual(['范读中', '跟读中']);
  // As the sleep timer does.
  await page.evaluate(() => window.__lmrMiniCore!.pause());
  // The hint must ask for the play key again, and half a second later nothing may have started by
  // itself.
  await page.getByText('请点击播放，开始跟读').first().waitFor();
  await page.waitForTimeout(500);
  expect(await isPlaying()).toBe(false);

  await tapControl(page, 'full-btn-play');
  await turn.waitFor();
  await page.goBack();
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  // Leaves six seconds for a start that was still due, so that a closed player which begins to
  // sound is noticed.
  await page.waitForTimeout(6000);
  expect(await isPlaying()).toBe(false);
});

test('a take stays with who spoke it: over a sign-out and a failed upload, and never for another account', async () => {
  const { page, server, errors } = await openApp({ user: 'demo', shell: true, path: '?id=101' });
  errors.expect(/upload\.php/);
  const key = page.locator('#full-btn-my-read');
  // Reads the property and not what is visible, since the player is closed later in the test and
  // would hide the key in any case.
  const isKeyOffered = () => key.evaluate(button => !(button as HTMLElement).hidden);
  await recordAloud(page);
  await page.evaluate(() => void window.LumoraNativeApp!.logout());
  await page.waitForFunction(() => !window.LumoraNativeApp!.currentUser().logged_in);
  // The question must outlive both the sign-out and the closing of the player.
  await page.evaluate(() => window.LmrFullPlayerView!.active!.close(true));
  await answer(page, '保存');
  await page.locator('#loginModal.show').waitFor();
  // An answer that arrives but is no JSON must count as a failed upload. It is given once, so the
  // sync below reaches the server.
  await page.route(UPLOAD, route => route.fulfill({ body: '<html>' }), { times: 1 });
  await switchAccount(page, 1, server.signIn('demo'));
  await page.evaluate(() => window.LumoraLoginModal!.hide());

  await told(page, '没保存成功，下次打开我的录音会再试');
  // The key is offered once the server has the take, and not while it merely waits on the phone.
  expect(await isKeyOffered()).toBe(false);
  await page.evaluate(() => window.LumoraUserWorks!.syncQuiet(true));
  await expect.poll(isKeyOffered).toBe(true);

  await switchAccount(page, 2, server.signIn('demo2'));
  expect(await isKeyOffered()).toBe(false);
});

test('a take whose reader has to sign in first is kept for them when another account comes', async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true, path: '?id=101' });
  await recordAloud(page);
  await tapControl(page, 'full-btn-play');
  await page.evaluate(() => window.LumoraNativeApp!.logout());
  // Saving needs an account, so the sign-in window opens and the take waits for its reader.
  await answer(page, '保存');
  await page.locator('#loginModal.show').waitFor();
  await switchAccount(page, 2, server.signIn('demo2'));
  await told(page, '刚才的录音已留给原来的账号');
  // Asks from within the page, so the list is that of the account signed in there, while
  // `elsewhere` asks as demo.
  const taken = () =>
    page.evaluate(async () => {
      const { items } = await (await fetch('api/follow-read/list.php?work_id=101')).json();
      return items.length;
    });
  expect(await taken()).toBe(0);
  await switchAccount(page, 1, server.signIn('demo'));
  // The return of the first account is enough to send the take; the question is not answered
  // again.
  await told(page, '录音已保存');
  expect(await taken()).toBe(1);
});

test('in a browser a take outlasts another tab in which its reader signs in anew', async () => {
  const { page, server } = await openApp({ user: 'demo', path: '?id=101' });
  await recordAloud(page);
  await tapControl(page, 'full-btn-play');
  await question(page).waitFor();
  const other = await page.context().newPage();
  await other.goto(`${server.url}/lumora/`);
  await other.waitForFunction(() => window.LumoraNativeApp?.currentUser().logged_in);
  // The first tab asks for its state again after the sign-in in the other one. Saving waits for
  // that answer, so it happens under the new session.
  const asked = page.waitForResponse(/app-state\.php/);
  await enterSession(other, server.signIn('demo'));
  await asked;
  await other.close();
  await answer(page, '保存');
  await told(page, '录音已保存');
  expect(await elsewhere(server)).toHaveLength(1);
});

test('whoever pauses while they read along keeps what they have read when it begins anew', async () => {
  const { page, server } = await openApp({ user: 'demo', path: '?id=101' });
  const turn = '.full-transport-btn--main.is-rec-dot:visible';
  await page.locator('#panel-player.is-expanded').waitFor();
  await study(page, '跟读');
  await page.getByText('开始录音').tap();
  const hint = page.getByText('请点击播放，开始跟读录制').first();
  await hint.waitFor();
  await tapControl(page, 'full-btn-play');
  // The dot has to come and go, so one whole turn is recorded before the pause.
  await page.locator(turn).waitFor();
  await page.locator(turn).waitFor({ state: 'hidden' });
  await tapControl(page, 'full-btn-play');
  await page.waitForFunction(() => !window.__lmrMiniCore!.getState().playing);
  await page.waitForTimeout(500);
  // Playing after a pause begins anew, so what was read before has to be asked about first. When
  // it is saved, the hint for a fresh start returns.
  await tapControl(page, 'full-btn-play');
  await answer(page, '保存');
  await told(page, '录音已保存');
  await hint.waitFor();
  expect(await elsewhere(server)).toEqual(['0:06']);
});

test('a question comes to the front of the document, and a closed player leaves no page behind', async () => {
  const { page, errors } = await openApp({ user: 'demo', path: '?id=101' });
  errors.expect(/upload\.php|ERR_FAILED/);
  const held: Route[] = [];
  await page.route(UPLOAD, route => void held.push(route), { times: 1 });
  await recordAloud(page);
  await tapControl(page, 'full-btn-play');
  await answer(page, '保存');
  // The document is opened while the upload still hangs, so the failure finds it lying over the
  // player.
  await study(page, '下载文档');
  await page.locator('#lmr-doc-export:focus').waitFor();
  await held[0]!.abort();
  // A tap reaches the question only if it has come in front of the document.
  await answer(page, '保存');
  await told(page, '录音已保存');

  await study(page, '相关资料');
  await page.locator('#study-extras-overlay:focus').waitFor();
  // Closing the player from a script has to take the page opened over it along.
  await page.evaluate(() => window.LmrFullPlayerView!.active!.close(true));
  await page.locator('#study-extras-overlay').waitFor({ state: 'hidden' });
});

test('the phone’s own screen returns when the document fails, and reading along ends with it', async () => {
  const { page, errors } = await openApp({ user: 'demo', screen: true });
  errors.expect(/player-document|ERR_FAILED/);
  // No limit is set here, so each request for the document fails.
  await page.route(/player-document/, route => route.abort());
  const key = (name: string) => page.frameLocator('#phone-player').locator(`.key[data-key="${name}"]`);
  async function choose(choice: string): Promise<void> {
    await key('study').tap();
    await page.locator('#full-study-sheet').getByText(choice, { exact: true }).tap();
  }
  await page.locator('#home-work-grid .home-work-item').first().waitFor();
  await page.evaluate(async () => {
    await window.LmrContentApp!.playWork({ id: 124, title: '将进酒' });
    window.LmrFullPlayerView!.active!.open();
  });
  await choose('下载文档');
  // The phone's own keys can be pressed again only if its screen has returned after the failed
  // document.
  await choose('跟读');
  await page.getByText('不录音', { exact: true }).tap();
  await key('followOff').waitFor();
  await key('close').tap();
  // Opened once more, the player must show its usual sleep key, which means that reading along
  // ended when it was closed.
  await page.locator('#mini-track-info').tap();
  await key('sleep').waitFor();
});

test('in the shell the count of comments is that of the new work', async () => {
  const { page } = await openApp({ user: 'demo', shell: true, path: '?id=101' });
  await page.waitForFunction(() => window.__lmrMiniCore?.getState().playing);
  const counted = (count: number) => (route: Route) => route.fulfill({ json: { success: true, count } });
  // The lookahead leaves out the address that ends in id=101, so 77 can only come from another
  // work.
  await page.route(/comments\.php\?id=(?!101$)/, counted(77));
  await page.locator('#full-btn-next').tap();
  await page.locator('#full-comment-count', { hasText: '77' }).waitFor();
});

test('the sheets tell the log of a broken layout, and of no sound one', async () => {
  const { page } = await openApp({ user: 'demo', path: '?id=101' });
  await page.locator('#panel-player.is-expanded').waitFor();
  // The handle keeps the list alive in the page, so names that are added later are seen at each
  // poll.
  const heard = await page.evaluateHandle(() => {
    const names: string[] = [];
    window.LumoraCrashLog!.accept = name =>
      void (/study\.(wrap|height|clip|pin)/.test(name) && names.push(name));
    return names;
  });
  // Forces a height on the icons so that something is cut off. Exactly one report of that kind is
  // expected; a name for wrapping, height or pinning would break the comparison.
  await page.addStyleTag({ content: '.full-share-opt__icon { height: 40px !important }' });
  await page.locator('#full-btn-study').tap();
  await expect.poll(() => heard.jsonValue(), { timeout: 10_000 }).toEqual(['player.study.clip']);
});

test('what editors wrote about a work opens over the player, and its text as pages to print', async () => {
  const { page, picture } = await openApp({ user: 'demo', dark: true, path: '?id=124' });
  await page.locator('#panel-player.is-expanded').waitFor();
  await study(page, '相关资料');
  await page.locator('.study-extras-body').first().waitFor();
  await picture('notes');
  await page.goBack();

  await study(page, '下载文档');
  await page.getByText('译文', { exact: true }).tap();
  await page.getByText('东方大楷').tap();
  await page.locator('.lmr-doc-paper[data-doc-font="dakai"]').first().waitFor();
  await picture('paper');
  // The wait for the download starts together with the tap, so a quick file is not missed.
  const [file] = await Promise.all([page.waitForEvent('download'), page.getByText('生成文档').tap()]);
  expect(file.suggestedFilename()).toBe('将进酒-Lumora.pdf');
  // Latin-1 gives one character per byte, so a byte offset written in the file can be used as an
  // index into the string.
  const pdf = (await buffer(await file.createReadStream())).toString('latin1');
  // A PDF ends with the offset of its cross-reference table, and the text at that offset must be
  // the table itself.
  const [, table] = /startxref\n(\d+)\n%%EOF\n$/.exec(pdf)!;
  expect(pdf.slice(Number(table))).toMatch(/^xref\n/);
  // The space after the name keeps /Type /Pages, the parent node, out of the count. There must be
  // one page for each sheet in the preview.
  expect(pdf.match(/\/Type \/Page /g)).toHaveLength(await page.locator('.lmr-doc-paper').count());

  await page.locator('.lmr-doc-preview-slot').first().tap();
  await picture('paper from near');
  // The first Back leaves the near view and the second the document; the player underneath must
  // stay.
  await page.goBack();
  await page.goBack();
  await page.locator('#lmr-doc-export').waitFor({ state: 'detached' });
  expect(await page.locator('#panel-player').isVisible()).toBe(true);
});
