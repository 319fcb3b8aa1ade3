/**
 * Records the sample videos whose files are missing: `npx tsx scripts/record-videos.ts`. A landscape, and a poem
 * as it is read.
 */
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { chromium } from 'playwright-core';
import { CLIPS, clipFile } from '../dev/library/videos/clips';
import { type Room, startServer } from '../dev/server/server';
import type { Cue } from '../dev/server/speech/timeline';
import { CHROMIUM_FLAGS, findChromium } from './chromium.mjs';

type Clip = (typeof CLIPS)[number];

/**
 * Gives the recording page a poem's cues and its spoken sound, both looked up by title.
 */
const readings: Room = ({ on, library, recordings }) => {
  on.get('cues', ({ query }) => library.cues(library.titled(query.text('title')).id));
  on.get('sound', ({ query }) => recordings.answer(library.titled(query.text('title')).id, undefined));
};

/** Runs in the page, and gives the file's bytes. */
async function record({ title, scene, wide }: Clip): Promise<number[]> {
  const [width, height] = wide ? [640, 360] : [360, 720];
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const brush = canvas.getContext('2d', { willReadFrequently: true })!;
  const landscape = Object.assign(new Image(), { src: `background/${scene}.svg` });
  await landscape.decode();
  const cues: Cue[] = await (await fetch(`cues?title=${title}`)).json();
  const audio = new AudioContext();
  const voice = audio.createBufferSource();
  voice.buffer = await audio.decodeAudioData(await (await fetch(`sound?title=${title}`)).arrayBuffer());
  const sound = audio.createMediaStreamDestination();
  voice.connect(sound);

  // The first cue is the title. Each clause of the others is a column, from the right.
  const columns = cues.slice(1).flatMap(({ text, startMs, endMs }) =>
    text.match(/\p{Script=Han}+/gu)!.map((words, at, all) => ({
      words,
      from: startMs + ((endMs - startMs) * at) / all.length,
    })),
  );
  // Joins the drawn picture, at up to 15 frames a second, and the voice into one stream. The voice
  // is connected to this stream alone, not to the loudspeaker.
  const stream = new MediaStream([...canvas.captureStream(15).getTracks(), ...sound.stream.getTracks()]);
  const quality = { videoBitsPerSecond: 80_000, audioBitsPerSecond: 24_000 };
  const recorder = new MediaRecorder(stream, { mimeType: 'video/mp4;codecs=vp9,opus', ...quality });
  // Started without a time slice, the recorder hands over its data in one piece after `stop()`, so
  // this single event holds the whole file.
  const file = new Promise<BlobEvent>(resolve => recorder.addEventListener('dataavailable', resolve));
  recorder.start();
  voice.start();
  const began = performance.now();
  // The time comes from the clock and not from a count of frames, so the writing keeps pace with
  // the voice even when drawing is slow.
  for (let ms = 0; ms < voice.buffer.duration * 1000; ms = performance.now() - began) {
    // The larger ratio makes the landscape cover the canvas. It then grows slowly: after 15 s, `ms
    // / 150_000` is 0.1, so it is 10 % larger.
    const scale = Math.max(width / landscape.width, height / landscape.height) * (1 + ms / 150_000);
    const [w, h] = [landscape.width * scale, landscape.height * scale];
    brush.globalAlpha = 1;
    // What sticks out is cut evenly at the sides. In a wide clip 74 % of the surplus height is cut
    // at the top; otherwise it is half.
    brush.drawImage(landscape, (width - w) / 2, (height - h) * (wide ? 0.74 : 0.5), w, h);
    // The green value of one pixel near the top, read before any text is drawn, chooses dark ink
    // for a bright picture and light ink for a dark one.
    brush.fillStyle = brush.getImageData(width / 2, 20, 1, 1).data[1]! > 140 ? '#23302c' : '#f3efe2';
    brush.font = '28px "Noto Serif CJK SC"';
    for (const [column, { words, from }] of columns.entries()) {
      for (const [row, character] of [...words].entries()) {
        // Characters fade in over 500 ms, each 200 ms after the one above. In a column from 1000
        // ms, the third starts at 1400 ms, is half visible at 1650 ms and full at 1900 ms.
        brush.globalAlpha = Math.max(0, Math.min(1, (ms - from - row * 200) / 500));
        brush.fillText(
          character,
          (wide ? width - 90 : width / 2 + 55) - column * 46,
          height * 0.17 + row * 36,
        );
      }
    }
    // Hands control back to the browser, so that the stream can take up the new picture.
    await new Promise(resolve => setTimeout(resolve, 60));
  }
  recorder.stop();
  // The bytes travel from the page to Node as a plain array of numbers, which `Buffer.from` turns
  // back into a file.
  return [...new Uint8Array(await (await file).data.arrayBuffer())];
}

const server = await startServer({ quiet: true, routes: [readings] });
/**
 * The autoplay flag among these lets the `AudioContext` run without a tap.
 */
const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
const page = await browser.newPage();
// Opened for its address: `cues`, `sound` and `background/` in `record` are relative and resolve
// against `/lumora/`.
await page.goto(`${server.url}/lumora/cues?title=${CLIPS[0]!.title}`);
for (const [index, clip] of CLIPS.entries()) {
  const file = new URL(`../dev/library/videos/${clipFile(index)}`, import.meta.url);
  // A clip already on disk is kept, so a file has to be deleted before it is recorded anew.
  if (existsSync(file)) continue;
  const bytes = Buffer.from(await page.evaluate(record, clip));
  await writeFile(file, bytes);
  console.log(`${clip.title}: ${Math.round(bytes.length / 1024)} KB`);
}
await browser.close();
await server.close();
