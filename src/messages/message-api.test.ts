/*
 * Feeds a streamed answer through a mocked fetch and moves the clock by hand, to show that the
 * limit holds for each pause and not for the whole answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { ask } from './message-api';

const LIMIT_MS = 8000;

/** An answer in parts, each a while after the one before. After the last nothing comes any more. */
function answerSlowly(parts: string[], pauseMs: number, ends: boolean): void {
  vi.useFakeTimers();
  Object.assign(window, { LmrNativeConfig: { absApi: String } });
  vi.spyOn(window, 'fetch').mockImplementation(async (_, init) => {
    const body = new ReadableStream({
      async start(controller) {
        // The mock doesn't heed the signal by itself: an abort has to break the stream here, or
        // the reading would go on waiting.
        init!.signal!.addEventListener('abort', () => controller.error(init!.signal!.reason));
        for (const part of parts) {
          await new Promise(resolve => setTimeout(resolve, pauseMs));
          controller.enqueue(new TextEncoder().encode(part));
        }
        if (ends) controller.close();
      },
    });
    return new Response(body);
  });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
}

test('an answer that is long on its way is not cut off; one that has stopped is', async () => {
  const parts = ['{"success":1,', '"messages":[', '],"n":', '1}'];
  answerSlowly(parts, LIMIT_MS * 0.9, true);
  const whole = ask('api/get-messages.php');
  // Four parts at 7200 ms each take 28,800 ms in all, though no pause reaches 8000.
  await vi.advanceTimersByTimeAsync(LIMIT_MS * 4);
  expect(await whole).toMatchObject({ answer: { n: 1 } });

  answerSlowly(parts, 10, false);
  const halted = ask('api/get-messages.php');
  // The parts are in by 40 ms, so the limit runs out at about 8040, within the 8100 that pass.
  await vi.advanceTimersByTimeAsync(LIMIT_MS + 100);
  expect(await halted).toMatchObject({ failure: 'timeout' });
});
