/*
 * Runs the sleep timer against a faked clock and a player whose pause is mocked, so that hours
 * pass in no time and stops can be counted. Before each test the session storage is emptied, the
 * layers and sheets are installed and a new timer is made; its toasts land in one shared list. The
 * tests go from the wording of times through the countdown and a reload to picking a time in the
 * real markup.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { loadStyles, mountMarkup } from '../../../test/page';
import { publishLayers } from '../../native/layers/overlay-stack';
import type { PlayerCore } from '../core/player-core';
import { setUpPlayer } from '../core/player-fixture';
import { installPlayerSheets } from './player-sheets';
import { formatRemain, installSleepTimer, type SleepTimer } from './sleep-timer';

let core: PlayerCore;
let timer: SleepTimer;
let toasts: string[];
const $ = (id: string) => document.getElementById(id)!;
const tap = (label: string) => {
  const options = [...document.querySelectorAll<HTMLElement>('.sleep-timer-option')];
  options.find(option => option.textContent === label)!.click();
};
const create = () => window.LmrSleepTimer!.create({ core, onToast: text => toasts.push(text) });

beforeEach(async () => {
  // Faking the time moves Date.now() and the intervals together, and the timer needs both: it
  // stores an absolute end but looks at it on a tick.
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  sessionStorage.clear();
  ({ core } = setUpPlayer());
  vi.spyOn(core, 'pause').mockResolvedValue();
  publishLayers();
  toasts = [];
  installSleepTimer();
  installPlayerSheets();
  timer = create();
});
afterEach(() => {
  vi.useRealTimers();
  for (const sheet of document.querySelectorAll('[id^="sleep-timer"]')) sheet.remove();
});

test.each([
  [3725, '1:02:05'],
  [3600, '1:00:00'],
  [65, '1:05'],
  [0, '0:00'],
  [Number.NaN, '0:00'],
])('%s seconds read %s', (seconds, clock) => expect(formatRemain(seconds)).toBe(clock));

// Whole minutes are spoken from 1 to 59. 3570 s is 59.5 minutes, which rounds to 60 and so falls
// back to the clock, 59:30; 29 s rounds to 0 minutes and does the same.
test.each([
  [1800, '将在 30 分钟后停止播放'],
  [3600, '将在 1:00:00 后停止播放'],
  [3570, '将在 59:30 后停止播放'],
  [29, '将在 0:29 后停止播放'],
  [0, '已关闭定时'],
  [-5, '已关闭定时'],
])('%s seconds are promised as "%s"', (seconds, promise) => {
  timer.setSeconds(seconds);
  expect(toasts).toEqual([promise]);
  expect(timer.isActive()).toBe(seconds > 0);
});

test('it counts down, stops the playback once, and says so', async () => {
  const clocks: string[] = [];
  timer.onChange(({ clock }) => clocks.push(clock));
  timer.setSeconds(2, '', { toast: false });
  // The tick after one second reports 0:01, the one after two expires the timer and reports an
  // empty clock. The third second and both player events then find it off, hence one pause and one
  // toast.
  await vi.advanceTimersByTimeAsync(3000);
  core.emit('timeupdate', 1, 2);
  core.emit('sleephalt');
  expect(clocks).toEqual(['0:02', '0:01', '']);
  expect(toasts).toEqual(['已停止播放']);
  expect(core.pause).toHaveBeenCalledTimes(1);
});

test('a reload goes on counting; one that comes too late only pauses', () => {
  timer.setSeconds(600, '10');
  vi.advanceTimersByTime(200_000);
  // A second timer reads the end from the session storage: 600 s less the 200 s gone leaves 400.
  expect(create().remainingSec()).toBe(400);
  // This moves the clock 500 s on without running the ticks, as for a page that was away when its
  // 400 s ran out.
  vi.setSystemTime(Date.now() + 500_000);
  toasts = [];
  expect([create().isActive(), toasts]).toEqual([false, []]);
  expect(core.pause).toHaveBeenCalled();
});

test('times are picked from the menu and from two wheels', async () => {
  await loadStyles();
  await mountMarkup('player-shell/full/full-player.html');
  timer.bindUi({ btnEl: $('full-btn-sleep') });
  $('full-btn-sleep').click();
  expect($('sleep-timer-menu').textContent).not.toContain('停止计时');
  tap('15分钟');
  expect([timer.remainingSec(), timer.isOpen()]).toEqual([900, false]);
  expect($('full-btn-sleep').title).toBe('定时剩余 15:00');

  $('full-btn-sleep').click();
  expect($('sleep-timer-menu').textContent).toContain('停止计时');
  tap('自定义');
  await vi.advanceTimersByTimeAsync(300);
  tap('确认');
  expect(timer.remainingSec()).toBe(1800);

  await vi.advanceTimersByTimeAsync(300);
  expect(getComputedStyle($('sleep-timer-custom-picker')).display).toBe('none');
  expect(window.LmrOverlayStack!.isOpen()).toBe(false);
});
