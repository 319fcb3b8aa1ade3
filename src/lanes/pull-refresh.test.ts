/*
 * Drives the pull with made-up wheel and touch events on a panel 200 pixels high with 900 pixels
 * of content. What counts is how often the area's refresh runs and where the ball ends up. Letting
 * go, gliding and reloading take real time, so the tests wait for the outcome.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createPullRefresh } from './pull-refresh';

const ball = () => document.getElementById('lmr-ptr-host')!;
const atRest = () => vi.waitFor(() => expect(ball().style.transform).toBe('translateY(0px)'), 2000);
/**
 * A negative `deltaY` is a pull down. The event must bubble from the panel, since the listeners
 * sit on the document.
 */
const turn = (deltaY: number, target: Element = document.body) =>
  target.dispatchEvent(new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true }));

beforeEach(() => {
  document.body.className = '';
  document.body.innerHTML =
    '<section id="panel-home" style="height: 200px; overflow: auto"><p style="height: 900px">…</p></section>';
});

test('a pull past the trigger reloads the area, a shorter one and a scrolled list do not', async () => {
  const pull = createPullRefresh();
  pull.bind();
  const panel = document.getElementById('panel-home')!;
  // The reload lasts until the test calls this, which leaves time for a turn in the middle of it.
  let done = () => {};
  const refresh = vi.fn(() => new Promise<void>(resolve => (done = resolve)));
  pull.register({ id: 'home', root: panel, active: () => !panel.hidden, refresh });

  // In a window 800 pixels high the trigger is 40, so 20 falls short and 200 goes past it.
  turn(-20, panel);
  await atRest();
  expect(refresh).not.toHaveBeenCalled();

  panel.scrollTop = 50;
  turn(-200, panel);
  panel.scrollTop = 0;
  document.body.className = 'lmr-search-open';
  turn(-200, panel);
  expect(ball().style.opacity).toBe('0');

  document.body.className = '';
  turn(-200, panel);
  await vi.waitFor(() => expect(refresh).toHaveBeenCalledTimes(1), 2000);
  expect(ball().querySelector<SVGElement>('#lmr-ptr-arc')!.style.animation).toContain('lmr-ptr-spin');
  // A turn during the reload is dropped, which is why the count stays at one.
  turn(-200, panel);
  done();
  await atRest();
  expect(refresh).toHaveBeenCalledTimes(1);
});

/** A finger from the middle of the page along the points, and off it. */
function drag(target: Element, ...points: [x: number, y: number][]): void {
  const tell = (type: string, [x, y]: [number, number]) => {
    const touch = new Touch({ identifier: 1, target, clientX: x, clientY: y });
    const touches = type === 'touchend' ? [] : [touch];
    target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
  };
  tell('touchstart', points[0]!);
  for (const point of points) tell('touchmove', point);
  tell('touchend', points.at(-1)!);
}

test('in the shell a finger pulls down; one that pushes a strip sideways does not', async () => {
  // `bind` asks whether this is the shell when it picks its listeners, so the bridge may go only
  // after that.
  window.LumoraBridge = { isNative: () => true };
  const pull = createPullRefresh();
  pull.bind();
  delete window.LumoraBridge;
  const panel = document.getElementById('panel-home')!;
  const refresh = vi.fn();
  pull.register({ id: 'home', root: panel, refresh });

  // The second point is 20 aside and 8 down, which ends the gesture; the 80 down at the last point
  // no longer counts.
  drag(panel, [200, 100], [180, 108], [100, 140], [20, 180]);
  // A pull that was taken reloads only after the ball has glided to its place.
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(refresh).not.toHaveBeenCalled();
  // Here 12 down against 3 aside makes it a pull, and the later 60 aside can't undo that.
  drag(panel, [200, 100], [203, 112], [260, 180]);
  await vi.waitFor(() => expect(refresh).toHaveBeenCalledTimes(1), 2000);
});
