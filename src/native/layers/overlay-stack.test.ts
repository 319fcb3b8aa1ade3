/*
 * Runs the overlay stack against the browser's own history, with a stub in place of the native
 * bridge so that the tests can press the phone's Back button. One stack serves the whole run, so
 * each test closes or discards what it has opened. A step in the history comes about later than
 * the call that asks for it, hence the wait for rest or popstate before the state is looked at.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { installHistorySteps, onceHistoryRests } from '../../kernel/history/history-steps';
import { installLayers, type OverlayStack } from './overlay-stack';

let pressBack: (event: { canGoBack: boolean }) => void;
let stack: OverlayStack;
let closed: string[] = [];

const open = (key: string) => stack.push(key, () => closed.push(key));
const rest = () => new Promise<void>(done => onceHistoryRests(done));

async function pop(): Promise<void> {
  // The listener is there before the step is asked for. It was added after the stack's own, so the
  // layer has closed by the time this resolves.
  const popped = new Promise(done => window.addEventListener('popstate', done, { once: true }));
  history.back();
  await popped;
}

beforeAll(async () => {
  const lifecycle = { addListener: (_: string, listener: typeof pressBack) => void (pressBack = listener) };
  window.LumoraBridge = { isNative: () => true, plugins: { Lifecycle: lifecycle } };
  installHistorySteps();
  installLayers();
  stack = window.LmrOverlayStack!;
  await Promise.resolve();
});
beforeEach(() => {
  closed = [];
  history.pushState({ page: 1 }, '');
});
afterEach(() => {
  document.body.className = '';
});

test('three layers go one by one, by the button and by the history', async () => {
  for (const key of ['player', 'sheet', 'dialog']) open(key);
  pressBack({ canGoBack: true });
  await rest();
  await pop();
  expect(closed).toEqual(['dialog', 'sheet']);
  expect(history.state).toEqual({ lmrOverlay: 'player' });
  // With canGoBack false the layer closes as if its entry were gone already, so no step is made
  // and the state of player stays.
  pressBack({ canGoBack: false });
  await rest();
  expect(closed).toEqual(['dialog', 'sheet', 'player']);
  expect(history.state).toEqual({ lmrOverlay: 'player' });
});

test('a layer that replaces another leaves exactly one step back', async () => {
  open('player');
  open('modes');
  stack.closeTop();
  open('preview');
  await rest();
  await pop();
  expect(closed).toEqual(['modes', 'preview']);
  expect(history.state).toEqual({ lmrOverlay: 'player' });
  stack.closeTop();
  await rest();
  expect(history.state).toEqual({ page: 1 });
});

test('closing down to a layer takes the topmost of that key and what lies above it', async () => {
  for (const key of ['a', 'b', 'a', 'c']) open(key);
  // Of a, b, a, c this closes c and the upper a. The second call closes b and the lower a, which
  // leads back to the page.
  expect(stack.closeUntil('a')).toBe(true);
  await rest();
  expect(closed).toEqual(['c', 'a']);
  expect(history.state).toEqual({ lmrOverlay: 'b' });
  stack.closeUntil('a');
  await rest();
  expect(history.state).toEqual({ page: 1 });
});

test('a layer that opens while Back is on its way takes no step too many', async () => {
  // Compared by identity, for the state with page 1 is the same in each test and would not show a
  // step too many.
  const page = window.navigation.currentEntry;
  open('a');
  await rest();
  const popped = pop();
  // The step back has been asked for by now, but popstate has not come yet.
  open('b');
  await popped;
  stack.closeTop();
  await rest();
  expect(stack.isOpen()).toBe(false);
  expect(window.navigation.currentEntry).toBe(page);
});

test('a closer that fails closes its layer all the same', async () => {
  open('a');
  const failure = new Promise<ErrorEvent>(heard => {
    window.addEventListener('error', heard, { once: true });
  });
  stack.push('b', () => {
    throw new Error('closer');
  });
  expect(stack.closeTop()).toBe(true);
  await rest();
  expect(history.state).toEqual({ lmrOverlay: 'a' });
  expect((await failure).message).toContain('closer');
  stack.discard('a');
});

test('one Back closes one layer, also when the history is full', async () => {
  // Chromium keeps 50 entries for a tab, so after 60 the history no longer grows with a push.
  for (let page = 0; page < 60; page++) history.pushState({ page }, '');
  const pushed = () => new Promise(done => setTimeout(done, 100));
  await pushed();
  for (const key of ['player', 'sheet']) {
    open(key);
    await pushed();
  }
  await pop();
  expect(closed).toEqual(['sheet']);
  stack.closeTop();
  await rest();
});

test('Escape closes one layer for each press, unless something else has answered it', async () => {
  for (const key of ['player', 'sheet', 'dialog', 'menu']) open(key);
  const press = (more: KeyboardEventInit = {}) => {
    const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true, ...more });
    return document.body.dispatchEvent(event);
  };
  press();
  press({ repeat: true });
  // Only the word that is being chosen goes.
  press({ isComposing: true });
  press({ keyCode: 229 });
  await rest();
  expect(closed).toEqual(['menu']);

  // On its way down the key has noted dialog as its aim. This listener closes dialog, so sheet is
  // on top when the key reaches the window again, and it stays.
  document.body.addEventListener('keydown', () => stack.closeTop(), { once: true });
  press();
  document.body.addEventListener('keydown', event => event.preventDefault(), { once: true });
  press();
  await rest();
  expect(closed).toEqual(['menu', 'dialog']);

  // What the page has used is no Back for the phone, too.
  expect([press(), press(), press()]).toEqual([false, false, true]);
  await rest();
  expect(closed).toEqual(['menu', 'dialog', 'sheet', 'player']);
  expect(history.state).toEqual({ page: 1 });
});
