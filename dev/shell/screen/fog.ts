/*
 * Gives back a function that draws the fog in a given colour and skips calls that come within 50
 * ms of the last frame.
 */
import { FogRenderer } from '../../../src/divine-mode/plugins/background/fog/fog-renderer';
import { readableOpacity, themeOf } from '../../../src/divine-mode/plugins/background/fog/fog-theme';

const FRAME_MS = 50;

/** Draws the app's own fog on the canvas, a frame at each call that is due. Without WebGL the colour below it stays. */
export function createFog(canvas: HTMLCanvasElement): (hex: string) => void {
  // Undefined means not tried yet and null means that it failed, so a failed start isn't repeated
  // at each call.
  let renderer: FogRenderer | null | undefined;
  let drawnAt = 0;
  let size = '';

  function start(): FogRenderer | null {
    try {
      return new FogRenderer(canvas);
    } catch {
      canvas.hidden = true;
      return null;
    }
  }

  return hex => {
    if (renderer === undefined) renderer = start();
    const passed = Date.now() - drawnAt;
    if (!renderer || passed < FRAME_MS) return;
    drawnAt += passed;
    const { clientWidth, clientHeight } = canvas;
    if (size !== `${clientWidth} ${clientHeight}`) renderer.resize(clientWidth, clientHeight);
    size = `${clientWidth} ${clientHeight}`;
    const theme = themeOf(hex);
    const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
    canvas.style.filter = `brightness(${readableOpacity(theme).toFixed(2)})`;
    // The step is capped at 0.1 seconds, so the fog doesn't jump after a pause of 5 seconds or at
    // the first frame, where `drawnAt` was still 0. With reduced motion it is 0.
    renderer.draw(theme, isStill ? 0 : Math.min(passed, 2 * FRAME_MS) / 1000);
  };
}
