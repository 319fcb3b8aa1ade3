/*
 * Lets a picture fail to load, then checks that its replacement content goes once it loads again.
 */
import { expect, test } from 'vitest';
import { installBrokenPictures } from './broken-pictures';

test('a picture that did not come shows nothing, and comes when the network is back', async () => {
  installBrokenPictures();
  const picture = URL.createObjectURL(
    new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>'], { type: 'image/svg+xml' }),
  );
  const image = new Image();
  document.body.append(image);
  image.src = '/gone.webp';
  await expect.poll(() => image.style.content).toContain('url(');
  // The server has it again.
  Object.defineProperty(image, 'src', { value: picture });
  // The handler reads `src`, which now yields the good picture, and writes it to the attribute,
  // which starts the new load.
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => image.style.content).toBe('');
  image.remove();
});
