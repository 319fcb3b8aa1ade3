/*
 * Runs the bar on the real markup with a player from the fixture, and checks what reaches the
 * page. Most cases emit the player's events by hand or click the bar's elements, then read text,
 * labels, classes and style properties. Each case gets fresh markup, a new player and a new bar,
 * while flags on the window and classes on the body have to be put back by hand.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeServer } from '../../../test/fake-server';
import { mountMarkup } from '../../../test/page';
import { html, toElement } from '../../kernel/html';
import type { WorkTrack } from '../../kernel/work';
import { installFetchLane } from '../../lanes/fetch-lane';
import type { PlayerCore } from '../core/player-core';
import { setUpPlayer } from '../core/player-fixture';
import { installPlayerSheets } from '../sheets/player-sheets';
import { installLoadingMark } from './loading-mark';
import { createMiniBar, type MiniBar } from './mini-player-bar';

const WORK: WorkTrack = { id: 1, title: '江雪', artist: '柳宗元', genre_name: '五言绝句' };

let core: PlayerCore;
let bar: MiniBar;
/**
 * The listener that the bar gives to the sleep timer; calling it plays the part of the clock.
 */
let tick: (state: { active: boolean; clock: string }) => void;
const onExpand = vi.fn();
const $ = (id: string) => document.getElementById(id)!;
const cover = () => $('mini-album-art').style.getPropertyValue('--cover-url');

beforeEach(async () => {
  await mountMarkup('player-shell/mini/mini-player.html');
  await mountMarkup('player-shell/full/full-player.html');
  // isHeld reads the body's classes, so one left by an earlier case would keep the bar hidden.
  document.body.className = '';
  ({ core } = setUpPlayer());
  window.LMR_CONTENT_CONFIG = { mediaBase: 'https://m.example' } as Window['LMR_CONTENT_CONFIG'];
  fakeServer({});
  installFetchLane();
  // A new mark knows no player yet, which the last case needs for its first expectation.
  installLoadingMark();
  onExpand.mockClear();
  installPlayerSheets();
  bar = createMiniBar({
    core,
    images: { play: 'play.png', pause: 'pause.png', defaultCover: 'images/none.png' },
    sleepTimer: { onChange: listener => void (tick = listener) },
    onExpand,
    onPlayQueue: async () => true,
  });
});

test('the bar shows the work, and the time that is left until sleep', () => {
  expect($('mini-player').hidden).toBe(true);
  core.emit('trackchange', WORK);
  expect([$('mini-player').hidden, $('mini-title').textContent]).toEqual([false, '江雪']);
  expect($('mini-meta').textContent).toBe('柳宗元 · 五言绝句');
  tick({ active: true, clock: '29:59' });
  expect($('mini-meta').textContent).toBe('柳宗元 · 五言绝句 · 29:59');
  tick({ active: false, clock: '' });
  // A track owned by random listening is passed over, so the earlier title stays; the clock has
  // gone because the tick before was inactive.
  core.emit('trackchange', { ...WORK, _lmrSlotOwner: 'random', title: '别的' });
  expect([$('mini-title').textContent, $('mini-meta').textContent]).toEqual(['江雪', '柳宗元 · 五言绝句']);
  core.emit('trackchange', null);
  expect($('mini-player').hidden).toBe(true);
});

test.each([
  ['pressed again', () => $('mini-play').click()],
  ['told that it failed', () => core.emit('error', '音频加载失败')],
])('a button that promised sound takes it back when %s', async (_, happens) => {
  core.track = WORK;
  // The load comes to nothing, so the label 暂停 after the first click is only the button's own
  // promise.
  vi.spyOn(core, 'load').mockResolvedValue(false);
  $('mini-play').click();
  expect($('mini-play').getAttribute('aria-label')).toBe('暂停');
  happens();
  expect($('mini-play').getAttribute('aria-label')).toBe('播放');
});

test('another player on the screen keeps the bar away, unless it is called for', () => {
  document.body.classList.add('lmr-full-player-open');
  core.emit('trackchange', WORK);
  bar.setVisible(true);
  expect($('mini-player').hidden).toBe(true);
  window.__lmrForceMiniBar = 1;
  bar.setVisible(true);
  // Put back before the expectation, so that a failure here can't leave the flag set for later
  // cases.
  window.__lmrForceMiniBar = 0;
  expect($('mini-player').hidden).toBe(false);
});

test('the play button answers before the player does, and does what it shows', () => {
  // The mock does nothing, so the new label can come only from the click handler. The second click
  // reads that label and pauses instead of toggling again.
  const toggle = vi.spyOn(core, 'toggle').mockImplementation(() => {});
  const pause = vi.spyOn(core, 'pause').mockResolvedValue();
  $('mini-play').click();
  expect([$('mini-play').getAttribute('aria-label'), toggle.mock.calls.length]).toEqual(['暂停', 1]);
  expect($('mini-album-art').style.getPropertyValue('--animation-state')).toBe('running');
  $('mini-play').click();
  expect([pause.mock.calls.length, toggle.mock.calls.length]).toEqual([1, 1]);
});

// Paths under /tu/ and /YP/ go to the media host, other rooted paths to the page's origin, and
// complete addresses stay as they are. Quotes and backslashes are escaped for CSS, and an empty
// cover falls back to the default picture.
test.each([
  ['/tu/work/1.webp', 'https://m.example/tu/work/1.webp'],
  ['/YP/1.jpg', 'https://m.example/YP/1.jpg'],
  ['/covers/1.jpg', `${location.origin}/covers/1.jpg`],
  ['//c.example/1.jpg', '//c.example/1.jpg'],
  ['data:image/png;base64,"\\', 'data:image/png;base64,\\"\\\\'],
  ['', new URL('images/none.png', document.baseURI).href],
])('the cover %s', (cover_url, address) => {
  core.emit('trackchange', { ...WORK, cover_url });
  expect(cover()).toBe(`url("${address}")`);
});

test('a picture of the work that shows already serves as its cover', async () => {
  const card = document.createElement('div');
  card.dataset['workId'] = '1';
  // This icon comes first in the card, so the case also shows that the search passes over images
  // of the tingdan button.
  card.append(
    toElement(html`<button class="tingdan-btn"><img src="/images/tingdan-icon.png" alt=""></button>`),
  );
  const picture = card.appendChild(new Image());
  picture.src = 'data:image/gif;base64,R0lGODlhAQABAAAAACw=';
  // The search reads currentSrc, which the browser fills while it loads the picture; whether
  // decoding succeeds doesn't matter.
  await picture.decode().catch(() => {});
  $('mini-player').parentElement!.append(card);
  core.emit('trackchange', { ...WORK, cover_url: '/tu/1.webp' });
  expect(cover()).toContain('R0lGOD');
});

test('a tap on the title opens the full player, if there is a work', () => {
  $('mini-player').hidden = false;
  $('mini-track-info').click();
  expect(onExpand).not.toHaveBeenCalled();
  core.track = WORK;
  // The check stands inside the callback because the pending tap has to be there already when
  // onExpand runs.
  onExpand.mockImplementation(() => {
    expect(window.__lmrMiniExpandPending).toMatchObject({ reason: 'click', zone: 'info', hasTrack: 1 });
  });
  $('mini-track-info').click();
  expect(onExpand).toHaveBeenCalledOnce();
});

test('while a wanted work is silent the bar is marked', () => {
  const mark = () => $('mini-player').classList.contains('is-cut-loading');
  core._wantPlaying = true;
  core.emit('trackchange', WORK);
  expect(mark(), 'before the first switch').toBe(false);
  window.LmrMiniSyncTrack!.show(core);
  core.emit('trackchange', WORK);
  expect(mark()).toBe(true);
  core._wantPlaying = false;
  // Either way through show clears the mark: with a track, sync finds that no sound is wanted;
  // without one, the mark is hidden outright.
  bar.syncNow();
  expect(mark()).toBe(false);
});
