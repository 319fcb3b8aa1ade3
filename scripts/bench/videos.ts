/*
 * Compares the time from a swipe in the video pager to a moving picture with the time a bare video
 * element needs for the same kind of source. The clock runs inside the page, where bare and app
 * turns alternate, so a slow spell of the machine falls on both. The pager has to be open first,
 * which the tap on a card sees to.
 */
import { type Bench, type Figure, newPhone, ratio } from './bench';

const ROUNDS = 11;

/** Runs in the page: until the second frame, since the first may be a still. */
async function timeSwipes(rounds: number) {
  const pager = window.__lmrVideoPager!;
  const times = { app: [] as number[], plain: [] as number[] };
  for (let round = 0; round < rounds * 2; round++) {
    await new Promise(resolve => setTimeout(resolve, 1200));
    const isPlain = round % 2 === 0;
    // The standby element is fetched before `move(1)`, because the frames are awaited on this same
    // element after the swipe.
    const video = isPlain ? document.createElement('video') : pager.html.standby();
    const start = performance.now();
    if (isPlain) {
      pager.layer.root.append(Object.assign(video, { src: pager.html.standby().src }));
      void video.play();
    } else pager.nav.move(1);
    // A frame callback fires once per request, so it is asked for anew for the second frame.
    for (let frame = 0; frame < 2; frame++)
      await new Promise(resolve => video.requestVideoFrameCallback(resolve));
    times[isPlain ? 'plain' : 'app'].push(performance.now() - start);
    if (isPlain) video.remove();
  }
  return times;
}

export async function measureVideos(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench, { user: 'demo' });
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/?page=video`);
  await page.locator('.home-video-card').first().tap();
  await page.locator('#lmr-video-pager').waitFor();
  // Playwright sends the function to the page as text, where `ROUNDS` doesn't exist, so it goes
  // along as an argument. 11 rounds make 22 turns, 11 of each kind.
  const { app, plain } = await page.evaluate(timeSwipes, ROUNDS);
  await context.close();
  return [ratio('from a swipe to a moving video', app, plain, 1.3)];
}
