import { beforeEach, expect, test, vi } from 'vitest';
import { createPullRefresh } from './pull-refresh';

const ball = () => document.getElementById('lmr-ptr-host')!;
const atRest = () => vi.waitFor(() => expect(ball().style.transform).toBe('translateY(0px)'), 2000);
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
  let done = () => {};
  const refresh = vi.fn(() => new Promise<void>(resolve => (done = resolve)));
  pull.register({ id: 'home', root: panel, active: () => !panel.hidden, refresh });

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
  turn(-200, panel);
  done();
  await atRest();
  expect(refresh).toHaveBeenCalledTimes(1);
});
