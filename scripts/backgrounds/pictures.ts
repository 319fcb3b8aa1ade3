/** Paints the pictures of the immersive looks anew: `npx tsx scripts/backgrounds/pictures.ts`. */
import { writeFile } from 'node:fs/promises';
import { chromium } from 'playwright-core';
import { CHROMIUM_FLAGS, findChromium } from '../chromium.mjs';
import { encodeGif } from './gif';
import { HEIGHT, hearth, ink, night, pond, WIDTH } from './scenes';

/**
 * At 140 ms a frame, one round lasts 4.2 seconds.
 */
const POND_FRAMES = 30;

/** Runs in the page. Without a type it gives the bare pixels. */
async function paint({ svg, type, scale }: { svg: string; type: string; scale: number }): Promise<string> {
  // The width and height are known only after decoding, and the canvas needs them.
  const picture = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(svg)}` });
  await picture.decode();
  const [width, height] = [picture.width * scale, picture.height * scale];
  const canvas = new OffscreenCanvas(width, height);
  const brush = canvas.getContext('2d', { willReadFrequently: true })!;
  brush.drawImage(picture, 0, 0, width, height);
  const reader = new FileReader();
  reader.readAsDataURL(
    type
      ? await canvas.convertToBlob({ type, quality: 0.86 })
      : new Blob([brush.getImageData(0, 0, width, height).data]),
  );
  // The load event comes in a later task, so a listener added after the reading has begun still
  // hears it.
  await new Promise(resolve => reader.addEventListener('load', resolve));
  return String(reader.result).split(',')[1]!;
}

const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
try {
  const page = await browser.newPage();
  // Playwright sends `paint` to the page as source text, so it can use nothing from this module
  // but its argument. The bytes come back as base64, because the result has to be serialised.
  const render = async (svg: string, type = '', scale = 1) =>
    Buffer.from(await page.evaluate(paint, { svg, type, scale }), 'base64');
  const save = (name: string, bytes: Buffer) =>
    writeFile(new URL(`../../public/zanfer-assets/images/${name}`, import.meta.url), bytes);
  // A scale of 1.5 makes 2400 × 1800 pixels, and 0.75 makes 1200 × 900. `night` and `hearth` draw
  // from one row of random numbers, so swapping them changes both pictures.
  await save('996.jpg', await render(night(), 'image/jpeg', 1.5));
  await save('bilu.jpg', await render(hearth(), 'image/jpeg', 1.5));
  await save('shuimo.png', await render(ink(), 'image/png', 0.75));
  await save('hetang.png', await render(pond(0), 'image/png', 0.75));
  const frames: Uint32Array[] = [];
  // The phase stops at 29/30, since phase 1 would repeat the first frame. Copying the bytes gives
  // each frame a buffer of its own that starts at zero, which the 32-bit view needs.
  for (let at = 0; at < POND_FRAMES; at++)
    frames.push(new Uint32Array(new Uint8Array(await render(pond(at / POND_FRAMES))).buffer));
  await save('hetang.gif', encodeGif(frames, WIDTH, HEIGHT, 140));
} finally {
  await browser.close();
}
