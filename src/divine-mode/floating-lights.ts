/** Small lights in the work's colour that rise slowly, one every few seconds. */
import { clamp } from '../kernel/clamp';
import { DivineModeUtils } from './colours';
import type { DivineModeManager } from './manager';
import { isDivine, wantsStillness } from './page-marks';
import { between } from './plugins/background/shared/stage-layer';

const LAYER_ID = 'divine-light-points';
const TIMER = 'lightGenerationInterval';
const START_HEIGHT = 110;

/** 0 to 100. */
function progress(): number {
  // The player's clock comes first. At second 0, or while the duration is still unknown, the test
  // fails and the drawn bar is measured instead. With 30 of 120 seconds played this gives 25.
  const clock = window.LmrPlayerCore?.readClock();
  if (clock?.currentTime && clock.duration > 0) return (clock.currentTime / clock.duration) * 100;
  const bar = ['.progress-container .progress-bar', '.progress-bar', '#playback-progress']
    .map(selector => document.querySelector<HTMLElement>(selector))
    .find(Boolean);
  // A bar without a parent, or in a parent that isn't laid out, has no width to divide by, so the
  // answer is then 0.
  const whole = bar?.parentElement?.offsetWidth;
  return whole ? (bar.offsetWidth / whole) * 100 : 0;
}

function startHeight(): number {
  const bar = document.querySelector('.progress-container');
  // A computed "auto" parses to NaN and a missing bar gives null; both fall back to START_HEIGHT,
  // and so does a bar that sits at exactly 0px.
  return (bar && Number.parseFloat(getComputedStyle(bar).bottom)) || START_HEIGHT;
}

export function generateSingleLight(manager: DivineModeManager, baseColor: string): void {
  // A hidden page would only pile them up.
  if (document.hidden || wantsStillness()) return;
  const colour = DivineModeUtils.lightenColor(baseColor, 0.3);
  // Beside the short lyrics they start from the progress bar.
  const short = manager.getLyricsContainer() !== null && !window.isLongMode;
  const heard = short ? progress() : 0;
  const left = short ? clamp(heard + between(-1, 1), 5, 95) : between(20, 80);
  // Zero degrees is straight up and negative leans left. Beside the short lyrics the lean follows
  // the progress: -30 at the start, -15 at half, 0 at the end, each then spread by up to 30 either
  // way.
  const degrees = (short ? -30 + 0.3 * heard : between(-15, 15)) + between(-30, 30);
  const angle = (degrees * Math.PI) / 180;
  const travel = 0.9 * innerHeight;
  // The page's y axis points down, so a rise is negative. Sideways drift is cut to 0.15: on a page
  // 800px high travel is 720, and -45 degrees gives about -76px across and -509px up.
  const [dx, dy] = [Math.sin(angle) * travel * 0.15, -Math.cos(angle) * travel];
  const size = between(3, 15);

  const light = Object.assign(document.createElement('div'), { className: 'divine-light-point' });
  light.dataset['initialMode'] = short ? 'short' : 'long';
  light.style.cssText = `position: absolute; left: ${left}%; bottom: ${startHeight()}px; width: ${size}px;
    height: ${size}px; border-radius: 50%; background: ${colour}; box-shadow: 0 0 ${between(5, 15)}px ${colour}`;
  manager.divineLightPointsContainer?.append(light);
  const stops = [
    { offset: 0, transform: 'translate(0, 0) scale(1)', opacity: 0 },
    { offset: 0.1, opacity: 0.6 },
    { offset: 0.5, transform: `translate(${dx / 2}px, ${dy / 2}px) scale(1.1)`, opacity: 0.7 },
    { offset: 0.9, opacity: 0.3 },
    { offset: 1, transform: `translate(${dx}px, ${dy}px) scale(0.8)`, opacity: 0 },
  ].map(stop => ({ ...stop, easing: 'ease-out' }));
  // The fill holds the last, invisible frame until the finish handler takes the element out;
  // without that removal the layer would grow with every light.
  light.animate(stops, { duration: between(20_000, 35_000), fill: 'forwards' }).onfinish = () =>
    light.remove();
}

/** While they rise already, only the colour of the next ones changes. */
export function createFloatingLightPoints(manager: DivineModeManager, baseColor: string): void {
  if (!manager.divineLightPointsContainer?.isConnected) {
    const layer = Object.assign(document.createElement('div'), { id: LAYER_ID });
    layer.style.overflow = 'hidden';
    manager.divineLightPointsContainer = window.mountDivineLayer!(layer, 1);
  }
  // Stored ahead of the timer check, because a chain that already runs reads this field for each
  // new light.
  manager.divineBaseColor = baseColor;
  if (manager.timers[TIMER]) return;
  // Each light books the next one under a single timer name. Once the page has left divine mode,
  // the chain clears that name instead; otherwise the check above would still find an id and a
  // later start would do nothing.
  const rise = () => {
    generateSingleLight(manager, manager.divineBaseColor || baseColor);
    const next = () => (isDivine() ? rise() : manager.clearTimer(TIMER));
    manager.setTimer(TIMER, window.setTimeout(next, between(1000, 6000)));
  };
  rise();
}

export function removeFloatingLightPoints(manager: DivineModeManager): void {
  const layer = manager.divineLightPointsContainer;
  // Cancelling fires no finish event, so these lights don't remove themselves; they leave the page
  // together with the layer.
  for (const animation of layer?.getAnimations({ subtree: true }) ?? []) animation.cancel();
  layer?.remove();
  manager.divineLightPointsContainer = null;
  manager.clearTimer(TIMER);
  manager.clearTimer('lightPositionIntervals');
}
