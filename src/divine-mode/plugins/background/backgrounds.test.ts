/*
 * Checks the backgrounds from their parts up to whole plugins in a real page. The first tests take
 * single pieces: fog colours and contrast, the pausing of a layer, and the links between
 * particles. The ink test then compares pixel rows to prove that the picture stands still. The
 * last two mount the plugin manager with two looping backgrounds and count the loops that sound,
 * through `hearLoops`, while the switch, the look and the player change. Spies and replaced
 * globals are undone through `onTestFinished`, apart from the short fake of `document.hidden`.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { pause } from '../../../kernel/pause';
import { heard, setUpPlayer, tone, works } from '../../../player-shell/core/player-fixture';
import { mountDivine } from '../../divine-fixture';
import { FogRenderer } from './fog/fog-renderer';
import { pageColour, readableOpacity, themeOf } from './fog/fog-theme';
import { connectParticles } from './particle-cloud/particle-cloud-drawing';
import { defaultConfig, Particle } from './particle-cloud/particles';
import { PondBackgroundPlugin } from './pond-background-plugin';
import { StageLayer } from './shared/stage-layer';
import { StarfieldBackgroundPlugin } from './starfield/starfield-background-plugin';
import { WaveformBackgroundPlugin } from './waveform-background-plugin';

// The six numbers are two colours of three channels each, from 0 to 1. Text that is no hex colour,
// such as "rgb(1, 2, 3)" and "zzzzzz", ends in one shared fallback, while spaces and capitals
// around a good value are accepted. For "#808080" the first channel is 128 / 255 = 0.502.
test.each([
  ['', [0.6543, 0.78, 0.4132, 0.7047, 0.86, 0.4071]],
  ['rgb(1, 2, 3)', [0.0528, 0.66, 0.6133, 0.076, 0.76, 0.7074]],
  ['zzzzzz', [0.0528, 0.66, 0.6133, 0.076, 0.76, 0.7074]],
  ['#808080', [0.502, 0.4769, 0.4769, 0.602, 0.3612, 0.3612]],
  ['#fff', [1, 0.95, 0.95, 0.86, 0.516, 0.516]],
  [' #C03020 ', [0.7529, 0.1295, 0.0602, 0.8529, 0.1621, 0.0853]],
])('the colours of the fog for "%s"', (hex, channels) => {
  expect(Object.values(themeOf(hex))).toEqual(channels.map(channel => expect.closeTo(channel, 3)));
});

test.each(['#bbc7a4', '#ffffff', '#ffee00', '#c03020', '#20d0e0'])(
  'fog of %s has a dark foot, and white words read on it',
  hex => {
    const fog = new FogRenderer(document.createElement('canvas'));
    onTestFinished(() => fog.release());
    const theme = themeOf(hex);
    // Four bytes for each pixel of a 156 by 337 picture, which is 0.4 of 390 by 844 cut to whole
    // pixels: 337.6 becomes 337.
    const pixels = new Uint8Array(156 * 337 * 4);
    // Turns an sRGB byte, dimmed by the fog's opacity over black, into linear light. The straight
    // piece of the sRGB curve near black is left out, so a zero byte counts as about 0.0008, which
    // errs on the bright side.
    const light = (at: number) => (((pixels[at]! / 255) * readableOpacity(theme) + 0.055) / 1.055) ** 2.4;
    fog.resize(390, 844);
    for (const seconds of [0, 7, 60]) {
      fog.draw(theme, seconds);
      // Read straight after drawing, because WebGL may clear the buffer once the frame has been
      // shown. Rows come from the bottom up, so `pixels[1]` is the green of the bottom left pixel.
      fog.gl.readPixels(0, 0, 156, 337, fog.gl.RGBA, fog.gl.UNSIGNED_BYTE, pixels);
      expect(Math.abs(pixels[1]! - pageColour(theme)[1] * 0.34 * 255)).toBeLessThan(1);
      let lightest = 0;
      for (let at = 0; at < pixels.length; at += 4) {
        lightest = Math.max(lightest, 0.2126 * light(at) + 0.7152 * light(at + 1) + 0.0722 * light(at + 2));
      }
      // The contrast of white against the brightest pixel. A ratio of 4.5 allows a luminance of at
      // most 1.05 / 4.5 - 0.05, about 0.183.
      expect(1.05 / (lightest + 0.05)).toBeGreaterThanOrEqual(4.5);
    }
  },
);

test('a layer rests its motion on a hidden page, and its sound too once it has no box', async () => {
  const layer = new StageLayer('layer');
  const running = new Set<string>();
  const activity = (name: string) => () => {
    running.add(name);
    return () => void running.delete(name);
  };
  layer.whileShown(activity('motion'));
  layer.whileShown(activity('sound'), true);
  // The page counts as hidden for this one event only. With the getter restored, both activities
  // can start again when the box comes back.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  hidden.mockRestore();
  expect([...running]).toEqual(['sound']);
  layer.element.style.display = 'none';
  await expect.poll(() => running.size).toBe(0);
  layer.element.style.display = '';
  await expect.poll(() => running.size).toBe(2);
  // Removal has to stop both activities at once, so nothing is polled here.
  layer.remove();
  expect(running.size).toBe(0);
});

test('a particle takes links from earlier ones on top of those it may make', () => {
  const particles = Array.from({ length: 5 }, (_, x) => Object.assign(new Particle(x, 0, 1, 0), { z: 0 }));
  // Five particles stand in a row, one pixel apart, and each links to at most two later ones. The
  // middle one makes links to 3 and 4 and has already received those from 0 and 1, which gives
  // four. The last makes none and holds the two it received.
  connectParticles(particles, { ...defaultConfig(), maxConnections: 2 });
  expect(particles.map(({ connections }) => connections.length)).toEqual([2, 3, 4, 3, 2]);
});

/** What of the player the ink asks for, while a work sounds that the page may not read. */
const UNREADABLE = {
  audio: { src: 'far.mp3', paused: false, readyState: 4, HAVE_CURRENT_DATA: 2, volume: 1 },
  getState: () => ({ playing: true }),
  getNativePcm: () => null,
  getAnalyser: () => null,
};

test.each(['motion', 'a copy of the sound', 'a sound that may be read'])(
  'the ink lies still without %s',
  async missing => {
    if (missing === 'motion') {
      vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
    } else if (missing === 'a copy of the sound') {
      const before = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'captureStream')!;
      // The method is taken off the prototype altogether, so a check for its presence fails too.
      // The saved descriptor puts it back after the test.
      Reflect.deleteProperty(HTMLMediaElement.prototype, 'captureStream');
      onTestFinished(() => void Object.defineProperty(HTMLMediaElement.prototype, 'captureStream', before));
    }
    // Watched from before the mount, so that the last check covers each frame asked for since
    // then.
    const frames = vi.spyOn(window, 'requestAnimationFrame');
    onTestFinished(() => void vi.restoreAllMocks());
    const manager = mountDivine();
    if (missing === 'a sound that may be read') {
      window.LmrShellDoor!.register('shell.playerCore', { getCore: () => UNREADABLE });
    }
    const ink = new WaveformBackgroundPlugin();
    await ink.init(manager);
    await ink.activate(manager, { dominantColor: '#336699' });
    const canvas = ink.layer!.element.querySelector('canvas')!;
    const row = () => {
      const { width, height } = canvas;
      return canvas.getContext('2d')!.getImageData(0, Math.floor(0.52 * height), width, 1).data;
    };
    // Every fourth byte is alpha and is left out. Waiting for a bright enough channel proves that
    // the ink is drawn; otherwise two blank rows would pass as lying still.
    await expect.poll(() => Math.max(...row().filter((_, at) => at % 4 < 3))).toBeGreaterThan(60);
    const before = row();
    await pause(300);
    expect(row()).toEqual(before);
    await ink.deactivate(manager);
    if (missing === 'motion') expect(frames).not.toHaveBeenCalled();
  },
);

/** The loops that sound at the moment. Each is there when it is first played. */
function hearLoops(): () => number {
  const loop = URL.createObjectURL(tone(1));
  window.resolveZanferAsset = () => loop;
  const { play } = HTMLMediaElement.prototype;
  const played = new Set<HTMLMediaElement>();
  // Collects the looping elements as they are played, so they need not be in the document, and the
  // reading's own audio stays out of the count. The real `play` was taken before the spy, so
  // calling it does not come back here.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(function (this: HTMLMediaElement) {
    if (this.loop) played.add(this);
    return play.call(this);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  return () => [...played].filter(({ paused }) => !paused).length;
}

const [POND, STARS] = ['pond-background', 'starfield-background'] as const;
const mountLoops = () => mountDivine({ PondBackgroundPlugin, StarfieldBackgroundPlugin }).PluginManager;
const button = () => document.querySelector<HTMLElement>('.divine-audio-toggle-btn');

test('a loop that was switched off stays off when its look is put up anew, also at the next start', async () => {
  const loops = hearLoops();
  let plugins = mountLoops();
  await plugins.activate(STARS);
  await expect.poll(() => button()?.title).toBe('音效：开启');
  expect(loops()).toBe(1);
  // Switches off the sound of the stars alone: the pond still sounds after the switch, and the
  // stars come back silent.
  button()!.click();
  await plugins.switchPlugin(STARS, POND);
  expect(loops()).toBe(1);
  await plugins.switchPlugin(POND, STARS);
  await expect.poll(() => button()?.title).toBe('音效：关闭');
  expect(loops()).toBe(0);
  await plugins.deactivateAll();

  // A new manager stands for the next start, so the choice must have outlived the old one.
  plugins = mountLoops();
  await plugins.activate(STARS);
  await expect.poll(() => button()?.title).toBe('音效：关闭');
  expect(loops()).toBe(0);
  button()!.click();
  expect(loops()).toBe(1);
  await plugins.deactivateAll();
});

test('a loop sounds while the reading does, and on from one work to the next', async () => {
  const loops = hearLoops();
  const { core } = setUpPlayer();
  const plugins = mountLoops();
  window.LmrShellDoor!.register('shell.playerCore', { getCore: () => core });
  await plugins.activate(STARS);
  await expect.poll(() => button()?.title).toBe('音效：开启');
  // Off and on again leaves the switch on, yet no loop sounds because the reading has not begun.
  button()!.click();
  button()!.click();
  expect(loops()).toBe(0);
  core.submitQueue(works(1, 2), 0, 'play');
  await core.playAt(0);
  await expect.poll(loops).toBe(1);

  const pausing = vi.spyOn(HTMLMediaElement.prototype, 'pause');
  core.seek(2.9);
  await heard(core, 2);
  expect(loops()).toBe(1);
  // A loop that paused and resumed between two works could slip past the count, so the calls to
  // `pause` are checked as well.
  expect(pausing.mock.contexts.some(audio => (audio as HTMLMediaElement).loop)).toBe(false);

  await core.pause();
  await expect.poll(loops, { timeout: 1000 }).toBe(0);
  core.toggle();
  await expect.poll(loops).toBe(1);
  core.setLoopMode('once');
  core.seek(2.9);
  await expect.poll(loops, { timeout: 4000 }).toBe(0);
  await plugins.deactivateAll();
});
