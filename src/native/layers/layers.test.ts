/*
 * Opens and closes layers against a browser's real history, focus and hit testing, and checks that
 * they leave no trace. The stack is installed once and shared, so each test starts with a new body
 * and a history entry of its own, and its layers are closed afterwards. Steps in the history take
 * effect later than the call that asks for them, hence the waits for rest before entries are
 * compared or Back is pressed. Time is real as well: the tests sleep or poll to get past the spans
 * in which a tap or a second Back doesn't count.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { installHistorySteps, onceHistoryRests } from '../../kernel/history/history-steps';
import { emitPageEvent } from '../../kernel/page-events';
import type { NativeApp } from '../native-app';
import '../../video-pager/videos.css';
import type { Layer, Layers } from './layers';
import { installModalFocusTrap } from './modal-focus-trap';
import { installLayers } from './overlay-stack';

let layers: Layers;
const $ = (id: string) => document.getElementById(id)!;
const rest = () => new Promise<void>(done => onceHistoryRests(done));
/**
 * After mockReset it returns undefined, so a closed layer is hidden at once. A promise in its
 * place would make it slide away.
 */
const hide = vi.fn();

/**
 * The key is also the id of the element. What more holds is spread last, so a test can put its own
 * hide or show in place of the shared ones.
 */
function open(key: string, kind: Layer['kind'] = 'sheet', more: Partial<Layer> = {}): void {
  layers.open({ key, kind, element: $(key), hide, ...more });
}

/**
 * Waits first, so that a step still on its way is there to be undone, and listens before it goes
 * back, so as not to miss the event. The last wait is for steps that closing brings about, such as
 * the one a demand gets again.
 */
async function back(): Promise<void> {
  await rest();
  const popped = new Promise(done => window.addEventListener('popstate', done, { once: true }));
  history.back();
  await popped;
  await rest();
}

beforeAll(() => {
  installHistorySteps();
  installLayers();
  installModalFocusTrap();
  layers = window.LmrLayers!;
});
beforeEach(() => {
  document.body.innerHTML = `
    <div id="app"><button id="opener">+</button><textarea id="field"></textarea></div>
    ${['player', 'sheet', 'other', 'page'].map(id => `<div id="${id}" hidden><button>${id}</button></div>`).join('')}`;
  hide.mockReset();
  // An entry to come back to. Pushing it also drops the forward entries that the previous test
  // left.
  history.pushState({ page: 1 }, '');
  // What has the focus when a layer opens is what gets it back later.
  $('opener').focus();
  // Else what opens would be taken for the outcome of the last test's Back.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
});
afterEach(async () => {
  // Keys that aren't open do no harm. Closing also drops an offer that still waits under its key,
  // which could otherwise turn up in the next test.
  for (const key of ['player', 'sheet', 'other', 'page']) layers.close(key);
  await rest();
  document.body.className = '';
  // Only after the rest, since a layer that has closed still asks the app to release the player's
  // screen, and does so after an await.
  window.LumoraNativeApp = undefined;
});

/**
 * The names are more than titles. The test below opens a player first for "the layer below", and
 * expects two calls of hide where a name starts with "another layer".
 */
const ROADS: Record<string, () => unknown> = {
  'its own button': () => layers.close('sheet'),
  Back: back,
  'a choice': () => layers.close('sheet', 'chosen'),
  'another layer, which is left too'() {
    // Left as replaced, the sheet gives its step back and the other layer pushes a new one.
    layers.close('sheet', 'replaced');
    open('other');
    return back();
  },
  async 'another layer, opened in its place without a step of its own'() {
    await rest();
    const step = window.navigation.currentEntry;
    // The sheet's step goes to the spare ones, and the other layer takes it from there without a
    // push. None is left to step back over, so the current entry stays the very same.
    layers.inPlace(() => {
      layers.close('sheet', 'replaced');
      open('other');
    });
    await rest();
    expect(window.navigation.currentEntry).toBe(step);
    return back();
  },
  'the layer below': () => layers.close('player'),
  'another account': () => emitPageEvent('lmr-account-changed', { from: 1, to: 0 }),
};

test.each(Object.entries(ROADS))('left by %s, a layer leaves nothing behind', async (road, leave) => {
  const page = window.navigation.currentEntry;
  const isOnPlayer = road === 'the layer below';
  // With an empty hide of its own, the player stays out of the count of calls below.
  if (isOnPlayer) open('player', 'stage', { hide() {} });
  open('sheet', 'sheet', { ofAccount: true, focus: 'button' });
  expect([$('sheet').hidden, $('app').inert]).toEqual([false, true]);
  expect(document.activeElement!.textContent).toBe('sheet');
  await leave();
  await rest();
  expect([$('sheet').hidden, $('app').inert, layers.isOpen('sheet')]).toEqual([true, false, false]);
  expect(document.activeElement!.id).toBe('opener');
  expect(hide.mock.calls.filter(([how]) => how)).toHaveLength(road.startsWith('another layer') ? 2 : 1);
  // The same entry as before, so there were as many steps back as forward.
  expect(window.navigation.currentEntry).toBe(page);
});

test('a layer that goes from between two others leaves each of them one step', async () => {
  const page = window.navigation.currentEntry;
  for (const key of ['page', 'sheet', 'other']) open(key);
  await rest();
  // Left as replaced, it doesn't take the layer above along. With steps a, b and c for the three
  // layers, it is the last one, c, that goes, and the history moves back to b. The next Back
  // closes the uppermost layer and lands on a, the one after closes the page.
  layers.close('sheet', 'replaced');
  await back();
  expect([layers.isOpen('other'), layers.isOpen('page')]).toEqual([false, true]);
  await back();
  expect(layers.isOpen('page')).toBe(false);
  expect(window.navigation.currentEntry).toBe(page);
});

test('a layer that opens again while it slides away stays', async () => {
  let settle = () => {};
  // Each call of hide puts a new function into settle, so settle ends the latest slide.
  const slide = () => new Promise<void>(done => (settle = done));
  open('sheet', 'sheet', { hide: slide });
  layers.close('sheet');
  // Meanwhile it hears no tap on what it still covers.
  expect([$('sheet').hidden, $('sheet').inert]).toEqual([false, true]);
  // Opening takes the element off the list of those that leave. When the first slide ends, its
  // closer finds that and doesn't hide the element.
  open('sheet', 'sheet', { hide: slide });
  expect($('sheet').inert).toBe(false);
  settle();
  await rest();
  expect($('sheet').hidden).toBe(false);
  // As the mini player, which comes back once the player has gone.
  $('opener').hidden = true;
  // The focus is offered to the opener within this call, while it is hidden and can't take it. It
  // is offered again after the slide, and by then the opener is back in sight.
  layers.close('sheet');
  $('opener').hidden = false;
  settle();
  await expect.poll(() => $('sheet').hidden).toBe(true);
  expect(document.activeElement!.id).toBe('opener');
});

test("the phone's own player makes room for the first layer, and gets the screen back after the last", async () => {
  const openNativeWebSheet = vi.fn((show: () => void) => show());
  const scheduleReleaseNativePlayerSheet = vi.fn();
  const app = { isNativePlayerUiOpen: () => true, openNativeWebSheet, scheduleReleaseNativePlayerSheet };
  window.LumoraNativeApp = app as unknown as NativeApp;
  open('player', 'stage', { hide() {} });
  open('sheet');
  open('other');
  expect([openNativeWebSheet.mock.calls.length, layers.coversPlayer()]).toEqual([2, true]);
  // The sheet still lies over the player, so the phone's screen must not be released yet.
  layers.close('other');
  await rest();
  expect(scheduleReleaseNativePlayerSheet).not.toHaveBeenCalled();
  layers.close('sheet');
  // Polled, since the release follows an await and hasn't happened when close returns.
  await expect.poll(() => scheduleReleaseNativePlayerSheet.mock.calls.length).toBe(1);
});

test('an offer waits for the player and for text that is not sent, and Back declines it', async () => {
  open('player', 'stage', { hide() {} });
  ($('field') as HTMLTextAreaElement).value = '今晚见';
  open('sheet', 'offer');
  await new Promise(done => setTimeout(done, 600));
  expect(layers.isOpen('sheet')).toBe(false);
  // One of the two obstacles is gone, but the text in the field still holds the offer back.
  layers.close('player');
  await new Promise(done => setTimeout(done, 600));
  expect(layers.isOpen('sheet')).toBe(false);
  // Setting the value from a script fires no event, so the offer has to notice by itself that the
  // field is empty.
  ($('field') as HTMLTextAreaElement).value = '';
  await expect.poll(() => layers.isOpen('sheet')).toBe(true);
  await back();
  expect(layers.isOpen('sheet')).toBe(false);
});

test('an offer waits for a demand, and one that fails keeps no other from coming', async () => {
  open('page', 'demand');
  const failing = () => {
    throw new Error('no such element');
  };
  open('other', 'offer', { show: failing });
  open('sheet', 'offer');
  expect(layers.top()?.key).toBe('page');
  // The failure reaches the window as an error event, not the caller of close, so the listener
  // must be there beforehand.
  const failed = new Promise<ErrorEvent>(done => window.addEventListener('error', done, { once: true }));
  layers.close('page');
  expect((await failed).message).toContain('no such element');
  await expect.poll(() => layers.top()?.key).toBe('sheet');
});

test('a layer that fails to open leaves nothing behind', async () => {
  const page = window.navigation.currentEntry;
  const failing = () => {
    throw new Error('no such element');
  };
  // Unlike an offer that has waited, a layer opened directly throws to its caller. It is closed
  // before that, which is why hide has run once and its step is undone.
  expect(() => open('sheet', 'sheet', { show: failing })).toThrow('no such element');
  await rest();
  expect([$('sheet').hidden, $('app').inert, layers.isOpen('sheet')]).toEqual([true, false, false]);
  expect(hide).toHaveBeenCalledOnce();
  expect(window.navigation.currentEntry).toBe(page);
});

test("an offer doesn't wait for the words of a search, which stay in their field", () => {
  // The new input has no id, so the next line finds it by its tag.
  $('field').outerHTML = '<input enterkeyhint="search" value="">';
  document.querySelector('input')!.value = '失眠';
  open('sheet', 'offer');
  // No poll here: with nothing to wait for, the offer opens within the call.
  expect(layers.isOpen('sheet')).toBe(true);
});

test('a page that closes layer after layer by itself comes to an end', async () => {
  open('page', 'page', { hide: () => open('sheet', 'dialog') });
  // The first call closes the page, whose hide opens the sheet. The second closes the sheet, and
  // the third finds nothing. Unlike a second press of Back, a script's call isn't held off by the
  // new question.
  const closed = [1, 2, 3].map(() => window.LmrOverlayStack!.closeTop());
  expect([closed, layers.isOpen('sheet')]).toEqual([[true, true, false], false]);
  await rest();
});

test('Back pressed twice does not answer the question that the first has opened, and a later one does', async () => {
  open('page', 'page', { hide: () => open('sheet', 'dialog') });
  await back();
  // Comes too early to answer the sheet. The browser has taken the sheet's step already, so the
  // stack pushes another for it.
  await back();
  expect([layers.isOpen('page'), layers.isOpen('sheet')]).toEqual([false, true]);
  await new Promise(done => setTimeout(done, 600));
  await back();
  expect(layers.isOpen('sheet')).toBe(false);
});

test('a demand stays, whatever the user presses and whatever closes below it', async () => {
  open('page', 'page');
  open('sheet', 'demand');
  await back();
  await back();
  // Closing takes along what lies above, except for layers that came unasked, so the demand
  // outlives the page below it.
  layers.close('page');
  expect([layers.isOpen('sheet'), layers.isOpen('page')]).toEqual([true, false]);
});

describe('a tap just after a layer has come or gone', () => {
  // Asks what lies uppermost at a point. While a shield covers the spot, that is neither the layer
  // nor what is below it.
  const isTappable = (x: number, y: number, id = 'sheet') => document.elementFromPoint(x, y) === $(id);
  // The pointerdown tells where the finger was. The click has a detail of 1, as from a pointer;
  // one from the keyboard would have 0.
  function tapAt(clientX: number, clientY: number, target: Element = document.body): void {
    const place = { clientX, clientY, bubbles: true };
    target.dispatchEvent(new PointerEvent('pointerdown', place));
    target.dispatchEvent(new MouseEvent('click', { ...place, detail: 1 }));
  }

  // Runs after the outer beforeEach and replaces its body, so there is no opener or field here.
  // Both buttons fill the window, so any point hits one of them unless something covers it.
  beforeEach(() => {
    document.body.innerHTML = `
      <button id="below" style="position: fixed; inset: 0"></button>
      <button id="sheet" hidden style="position: fixed; inset: 0"></button>`;
    document.documentElement.style.setProperty('--lmr-z-shield', '9');
  });

  test('does nothing where the tap was that has opened it, and counts elsewhere', async () => {
    tapAt(100, 100);
    open('sheet');
    // The second point is 20 across and 15 up from the tap, 25 pixels away, and still covered. The
    // third is 60 away and free.
    expect([isTappable(100, 100), isTappable(120, 85), isTappable(100, 160)]).toEqual([false, false, true]);
    // Else a field that has just got the focus would lose it, and the keyboard with it.
    const press = new MouseEvent('mousedown', { bubbles: true, cancelable: true });
    // False means that the default was prevented, so the press doesn't move the focus.
    expect(document.elementFromPoint(100, 100)!.dispatchEvent(press)).toBe(false);
    await new Promise(done => setTimeout(done, 300));
    expect(isTappable(100, 100)).toBe(false);
    await expect.poll(() => isTappable(100, 100)).toBe(true);

    // A tap in the layer leads to another of its pages.
    open('sheet');
    // The sheet was open already, so it only came to the top again, without a new step, and the
    // old spot is covered once more.
    expect(isTappable(100, 100)).toBe(false);
  });

  test('does nothing where the tap was that has closed it, and counts elsewhere', async () => {
    open('sheet');
    await expect.poll(() => isTappable(100, 100)).toBe(true);
    tapAt(100, 100);
    // The spot is covered before the layer goes, so there is no moment in which the button below
    // could get the tap.
    layers.close('sheet');
    expect([isTappable(100, 100, 'below'), isTappable(100, 160, 'below')]).toEqual([false, true]);
    await new Promise(done => setTimeout(done, 300));
    expect(isTappable(100, 100, 'below')).toBe(false);
    await expect.poll(() => isTappable(100, 100, 'below')).toBe(true);
  });

  test.each<[string, () => unknown]>([
    [
      'by Back',
      () => {
        // The tap is recent, yet Back takes the layer off without covering what is below.
        tapAt(100, 100);
        return back();
      },
    ],
    ['by itself, long after a tap', () => rest().then(() => layers.close('sheet'))],
    [
      'by a swipe',
      () => {
        // A pointerdown with no click after it, so it was no tap.
        document.body.dispatchEvent(new PointerEvent('pointerdown', { clientX: 100, clientY: 100 }));
        layers.close('sheet');
      },
    ],
  ])('counts at once when the layer went %s', async (_road, leave) => {
    open('sheet');
    await expect.poll(() => isTappable(100, 100)).toBe(true);
    tapAt(100, 100);
    // Lets the tap grow old, so that only what the case itself does can matter.
    await new Promise(done => setTimeout(done, 600));
    await leave();
    expect(isTappable(100, 100, 'below')).toBe(true);
  });

  test('does nothing there either while the phone shows a video below the page', async () => {
    $('below').id = 'lmr-video-pager';
    document.body.classList.add('lmr-video-native');
    tapAt(100, 100);
    // A stage shows its element by itself, so open leaves hidden alone, but the spot of the tap is
    // covered all the same.
    layers.open({ key: 'player', kind: 'stage', element: $('lmr-video-pager') });
    expect(isTappable(100, 100, 'lmr-video-pager')).toBe(false);
    await expect.poll(() => isTappable(100, 100, 'lmr-video-pager')).toBe(true);
  });

  test('does nothing anywhere on what comes unasked', async () => {
    tapAt(100, 100);
    open('sheet', 'offer');
    // This point is 200 pixels from the tap both ways, so here the cover isn't limited to the
    // surroundings of the tap.
    expect(isTappable(300, 300)).toBe(false);
    await expect.poll(() => isTappable(300, 300)).toBe(true);
  });

  test('does nothing on what comes under a finger that taps on and on', async () => {
    const pressed = vi.fn();
    $('sheet').addEventListener('click', pressed);
    open('sheet', 'demand');
    // Six taps, 150 ms apart, go on for 900 ms. The cover has to last as long as they follow each
    // other, and goes only after they stop.
    for (let tap = 0; tap < 6; tap++) {
      await new Promise(done => setTimeout(done, 150));
      // Aimed at whatever lies there at that moment, so the sheet would get the click as soon as
      // it were uncovered.
      tapAt(100, 100, document.elementFromPoint(100, 100)!);
    }
    expect(pressed).not.toHaveBeenCalled();
    await expect.poll(() => isTappable(100, 100)).toBe(true);
  });
});
