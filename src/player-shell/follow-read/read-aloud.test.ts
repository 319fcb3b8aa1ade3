/*
 * Drives reading aloud through the page's own buttons and checks the hints, toasts, save question
 * and player state that follow. `setUpReader` brings the page to where the microphone is granted
 * and only the record key is left to press. Time is real, so the pauses between presses are chosen
 * around the 800 ms below which a recording counts as a blink. The last test needs no reader and
 * works on the phone's engine alone.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { pause } from '../../kernel/pause';
import { installUserWorks } from '../../sync/user-works';
import type { LoopMode } from '../core/loop-modes';
import { heardAlone, setUpEngine, works } from '../engine/engine-fixture';
import { $, setUpPage } from '../full/page-fixture';

afterEach(() => {
  // Otherwise the next test would inherit a clock that stands an hour back, or a refused
  // microphone.
  vi.restoreAllMocks();
});

/** A page whose reader has only to press the record key. The text takes longer than its sound. */
async function setUpReader() {
  const opened = await setUpPage();
  installUserWorks();
  const context = new AudioContext();
  onTestFinished(() => void context.close());
  // Each request gets a new stream, because closing the microphone stops the tracks of the old one
  // for good.
  const microphone = () => context.createMediaStreamDestination().stream;
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => microphone());
  // The only cue ends at 1.3 s, so a recording runs 1300 + 2000 = 3300 ms before it ends by
  // itself.
  const srt = '1\n00:00:00,000 --> 00:00:01,300\n床前明月光\n';
  // Two more works stand behind this one, so a player that wrongly went on would have somewhere to
  // go.
  opened.core.setQueue([{ id: 7, title: '静夜思', srt }, ...works(8, 9)], 0);
  await opened.core.playAt(0);
  opened.page.open();
  await vi.waitFor(() => expect($('panel-player').classList).toContain('is-expanded'));
  $('full-btn-study').click();
  $('full-study-sheet').querySelector<HTMLElement>('[data-act="aloud"]')!.click();
  // This hint is the sign that the microphone is armed; a press before it would not record.
  await vi.waitFor(() => expect($('full-follow-read-hint').textContent).toBe('请点击录制键，开始录制'));
  return opened;
}

const isAsked = () => !$('full-follow-save-sheet').hidden;
const drop = () => $('full-follow-save-sheet').querySelector<HTMLElement>('[data-act="drop"]')!.click();

test.each<LoopMode>(['keep', 'single'])(
  'who reads to the end of the text hears nothing in "%s"',
  async mode => {
    const { core, toasts } = await setUpReader();
    core.setLoopMode(mode);
    $('full-btn-play').click();
    await vi.waitFor(() => expect($('full-follow-read-hint').textContent).toBe('录制中'));
    // As the lock screen does.
    core.toggle();
    // The toasts serve as the message if the question never comes.
    await vi.waitFor(() => expect(isAsked(), toasts.join()).toBe(true), 30_000);
    // Time for a wrong start of this or the next work to show.
    await pause(500);
    expect(core.getState()).toMatchObject({ playing: false, track: { id: 7 } });
    expect($('full-follow-save-sheet').textContent).toContain('是否保存这首的录音？');
    drop();
  },
  60_000,
);

test('the screen stays on for a reader, and a clock that is put back keeps nobody from ending', async () => {
  const release = vi.fn(async () => {});
  const request = vi.spyOn(navigator.wakeLock, 'request').mockResolvedValue({ release } as never);
  await setUpReader();
  await vi.waitFor(() => expect(request).toHaveBeenCalledOnce());
  for (const hidden of [true, false]) {
    // The event alone doesn't change `document.hidden`, so the getter has to answer for it.
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden);
    document.dispatchEvent(new Event('visibilitychange'));
  }
  // Going away and coming back costs one release and brings a second request; the end of the
  // reading adds the second release.
  await vi.waitFor(() => expect([request, release].map(({ mock }) => mock.calls.length)).toEqual([2, 1]));

  $('full-btn-play').click();
  await vi.waitFor(() => expect($('full-follow-read-hint').textContent).toBe('录制中'));
  // Longer than a blink, or the press below would be ignored.
  await pause(1000);
  const now = Date.now();
  // The reading is timed by `performance.now()`. Measured by this clock, about -3,599,000 ms would
  // have passed, and the press would count as a blink.
  vi.spyOn(Date, 'now').mockReturnValue(now - 3_600_000);
  $('full-btn-play').click();
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  expect(release).toHaveBeenCalledTimes(2);
  drop();
});

test('whoever is refused the microphone reads what to do', async () => {
  const { toasts } = await setUpReader();
  $('full-btn-follow-exit').click();
  // Takes the place of the granted microphone from `setUpReader`, so the second entry is refused.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new Error('NotAllowedError'));
  window.dispatchEvent(new Event('pagehide'));
  $('full-study-sheet').querySelector<HTMLElement>('[data-act="aloud"]')!.click();
  await vi.waitFor(() => expect(toasts.at(-1)).toContain('在手机设置里允许'));
});

test('the second tap of a double one goes on recording, and a blink is no take', async () => {
  await setUpReader();
  const hint = $('full-follow-read-hint');
  $('full-btn-play').click();
  await vi.waitFor(() => expect(hint.textContent).toBe('录制中'));
  $('full-btn-play').click();
  // No wait here: a press within 800 ms must change nothing.
  expect(hint.textContent).toBe('录制中');
  $('full-btn-follow-exit').click();
  // Leaving this early gives no take, and a question that came all the same would have time to
  // open.
  await pause(300);
  expect([hint.hidden, isAsked()]).toEqual([true, false]);
});

test('on the phone’s engine a silent work that is moved to its end starts no other', async () => {
  const { core, phone } = await setUpEngine();
  core.setQueue(works(1, 2), 0);
  await core.playAt(0);
  await heardAlone(phone, 1);
  // The ratio needs a known length, and more than 4 seconds keeps the end clear of the 3 seconds
  // checked last.
  await vi.waitFor(() => expect(core.getState().duration).toBeGreaterThan(4));
  await core.pause();
  core.seekRatio(1);
  await pause(800);
  expect([phone.engine.state().trackId, core.getState().playing]).toEqual(['1', false]);
  // Who then presses play hears it from its start.
  core.toggle();
  await heardAlone(phone, 1);
  expect(phone.engine.state().currentTime).toBeLessThan(3);
});
