/*
 * Runs the repair of pictures in a real page, once for an image element and once for a CSS
 * background. Both tests play the return of the network by dispatching an online event by hand.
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
  // The handler writes image.src into the attribute. The property defined above answers with the
  // blob address, so that is what loads, and the load event clears the style.
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => image.style.content).toBe('');
  image.remove();
});

test('a background that did not come is asked for anew when the network is back', async () => {
  installBrokenPictures();
  const disc = document.createElement('div');
  disc.style.setProperty('--cover-url', 'url("/gone-background.webp")');
  disc.style.background = 'var(--cover-url)';
  document.body.append(disc);
  const asked = () => performance.getEntriesByName(`${location.origin}/gone-background.webp`).length;
  await expect.poll(asked).toBe(1);
  window.dispatchEvent(new Event('online'));
  // The property reads the same before and after, so a second timing entry is what proves a new
  // request.
  await expect.poll(asked).toBe(2);
  expect(disc.style.getPropertyValue('--cover-url')).toContain('gone-background');
  disc.remove();
});
