/*
 * Runs the recorder on real audio streams, with the microphone question and the upload replaced. A
 * test arms the recorder, starts and stops a part, and then reads the samples back from the
 * uploaded file, where 16 samples make a millisecond after a header of 44 bytes. Others play
 * through the ways a microphone can fail: refused, answered too late, or taken away in the middle.
 * Sound is told from silence by samples of 99 or more, so the tests depend on real time passing
 * while the stream hums.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { pause } from '../../kernel/pause';
import { installNativeConfig } from '../../native/native-config';
import { createRecorder, type Recorder } from './recorder';
import { inOrder, silence, toWav } from './wav';

/** Somebody who never stops humming. */
function hum(): MediaStream {
  const context = new AudioContext();
  const voice = context.createOscillator();
  const microphone = context.createMediaStreamDestination();
  voice.connect(microphone);
  voice.start();
  onTestFinished(() => void context.close());
  return microphone.stream;
}

/**
 * The lengths fit together: 400 and 300 ms make the 700 of the whole take.
 */
const TAKE = {
  url: '',
  session: '',
  workId: 7,
  cueCount: 2,
  durationMs: 700,
  cueMs: '400,300',
  kind: 'follow',
};

/** One that is through at once. */
class Upload {
  upload = {};
  status = 200;
  responseText = '';
  onload = () => {};
  open(): void {}
  setRequestHeader(): void {}
  send(form: FormData): void {
    uploads.push(form);
    // The answer is read when the form is sent, so a test can change it between two uploads. The
    // load event waits for a microtask, so send has returned before it comes.
    this.responseText = JSON.stringify(answer);
    queueMicrotask(() => this.onload());
  }
}

let recorder: Recorder;
let uploads: FormData[];
let answer: object;
const onRefused = vi.fn();

beforeEach(() => {
  uploads = [];
  answer = { success: true, take_id: 60 };
  installNativeConfig();
  window.LmrSocialCore = { mergeHeaders: () => new Headers() } as never;
  vi.stubGlobal('XMLHttpRequest', Upload);
  onRefused.mockClear();
  recorder = createRecorder({ onVoice() {}, onRefused });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a take is one sound file with every part in its place', async () => {
  // The part fills its 800 ms with sevens, so the first 7 marks where it begins. Part 0 is missing
  // and must stay as 1,200 ms of silence: 1,200 × 16 = 19,200 samples before it, and 2,000 × 16 =
  // 32,000 in all.
  const spoken = silence(800).fill(7);
  const wav = toWav(inOrder(new Map([[1, spoken]]), [1200, 800]));
  const samples = new Int16Array((await wav.arrayBuffer()).slice(44));
  expect([samples.length, samples.indexOf(7)]).toEqual([32_000, 19_200]);
  const sound = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(await wav.arrayBuffer());
  expect(sound.duration).toBe(2);
});

test("what the reader says goes up once, and isn't lost when the server refuses", async () => {
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(hum());
  expect(await recorder.arm(7)).toBe(true);
  await recorder.start(1, 300);
  await pause(500);
  recorder.stop();
  expect([await recorder.count(), recorder.heard()]).toEqual([1, 1]);

  // The refused take must still be there for the second save. Only after that one succeeds does
  // the count fall to 0.
  answer = { success: false, message: '太大了' };
  await expect(recorder.save(TAKE)).rejects.toThrow('太大了');
  answer = { success: true, take_id: 60 };
  expect(await recorder.save(TAKE)).toMatchObject({ take_id: 60 });
  expect(await recorder.count()).toBe(0);

  const file = uploads[1]!.get('file') as File;
  const samples = new Int16Array((await file.arrayBuffer()).slice(44));
  // The file has 700 × 16 = 11,200 samples. Part 0 was never read, so its 400 ms, the first 6,400
  // samples, are silent, and the voice comes after them.
  expect([samples.length, uploads[1]!.get('cue_ms')]).toEqual([11_200, '400,300']);
  const isSilent = (from: number, to: number) =>
    samples.subarray(from, to).every(sample => Math.abs(sample) < 99);
  expect([isSilent(0, 6400), isSilent(6400, 11_200)]).toEqual([true, false]);
});

test('a question that is answered after the reader has left opens no microphone', async () => {
  const stream = hum();
  let allow = (_: MediaStream) => {};
  const answered = new Promise<MediaStream>(resolve => {
    allow = resolve;
  });
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockReturnValue(answered);
  const arming = recorder.arm(7);
  // The reader leaves while the question is still open. The stream that comes afterwards has to be
  // stopped, which is why it must no longer be active.
  recorder.discard();
  allow(stream);
  expect([await arming, stream.active]).toEqual([false, false]);
});

test('without a microphone nothing is recorded, and reading goes on', async () => {
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new Error('NotAllowedError'));
  expect(await recorder.arm(7)).toBe(false);
});

test('a refusal that comes when the reading has begun ends the recording, and leaves no silent part', async () => {
  // Only setTimeout is faked, so promises still run by themselves. The refusal comes after 5,000
  // ms, but arm waits no longer than 4,000 and says true; the refusal is then told through
  // onRefused.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const answered = pause(5000).then(() => Promise.reject(new Error('NotAllowedError')));
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockReturnValue(answered);
  const arming = recorder.arm(7);
  await vi.advanceTimersByTimeAsync(4000);
  expect([await arming, onRefused.mock.calls.length]).toEqual([true, 0]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(onRefused).toHaveBeenCalledOnce();

  expect(await recorder.start(0, 300)).toBe(false);
  recorder.stop();
  expect([await recorder.count(), recorder.hasSound()]).toEqual([0, false]);
});

test('after a call has taken the microphone the next part has no holes', async () => {
  const [first, second] = [hum(), hum()];
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValueOnce(first).mockResolvedValueOnce(second);
  const made = vi.spyOn(AudioContext.prototype, 'createScriptProcessor');
  const unplugged = vi.spyOn(AudioNode.prototype, 'disconnect');
  await recorder.arm(7);
  // Stopping the track ends the first stream, so start has to ask for the second.
  first.getTracks()[0]!.stop();
  await recorder.start(0, 300);
  // The contexts are the nodes on which disconnect was called. Two processors were made and one
  // must be left connected: the old one may not go on listening beside the new one.
  const listening = made.mock.results.filter(({ value }) => !unplugged.mock.contexts.includes(value));
  expect([made.mock.calls.length, listening.length]).toEqual([2, 1]);
  recorder.discard();
});

/** The page goes out of sight, or comes back. */
function show(visible: boolean): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(!visible);
  document.dispatchEvent(new Event('visibilitychange'));
}

test('after a look at another app the recording goes on where the reader is, and says that it has a gap', async () => {
  // Each question gets a new stream, since the one before may have been stopped when the page was
  // hidden.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => hum());
  await recorder.arm(7);
  await recorder.start(0, 4000);
  await pause(500);
  show(false);
  await pause(1000);
  show(true);
  await pause(1000);
  recorder.stop();
  await recorder.count();
  expect([recorder.heard(), recorder.hasGap()]).toEqual([1, true]);
  await recorder.save({ ...TAKE, cueMs: '4000' });
  const samples = new Int16Array((await (uploads[0]!.get('file') as File).arrayBuffer()).slice(44));
  const isSilent = (fromMs: number, toMs: number) =>
    samples.subarray(16 * fromMs, 16 * toMs).every(sample => Math.abs(sample) < 99);
  // The voice is there from 0 to 500 ms, away until 1,500, and back until 2,500. The windows keep
  // about 200 ms or more from those borders, because the timers and the microphone are not exact.
  expect([isSilent(0, 400), isSilent(700, 1300), isSilent(1900, 2300)]).toEqual([false, true, false]);
});

test('a microphone that does not come back ends the recording', async () => {
  const stream = hum();
  const ask = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
  await recorder.arm(7);
  await recorder.start(0, 4000);
  // The first question was granted, so this refusal meets the one asked when the page comes back.
  ask.mockRejectedValue(new Error('NotAllowedError'));
  show(false);
  show(true);
  await vi.waitFor(() => expect(onRefused).toHaveBeenCalledOnce());
});
