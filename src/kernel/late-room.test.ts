/*
 * Checks when a room's script comes and what becomes of a tap made before it. A test opens a fresh
 * page, asks for a room and reads `window.taps`, which grows only when a click reaches a bound
 * handler. Each room needs a name of its own, because `loadScript` remembers addresses for as long
 * as the page lives and would not run the same one twice.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { lateRoom } from './late-room';
import { emitPageEvent, onPageEvent } from './page-events';

/** The script of a room whose one key counts its taps. */
const SCRIPT = `document.querySelector('#room button').addEventListener('click', () => window.taps.push('room'))`;

const scriptAt = (base: string) => Object.assign(window, { LMR_CONTENT_CONFIG: { contentScriptBase: base } });
// One address for all tests: a room of an earlier one that loads in an idle moment finds its script loaded.
const address = URL.createObjectURL(new Blob([SCRIPT], { type: 'text/javascript' }));
/**
 * The room's name lands behind the `#`, as in `#twice.js`: a new address to `loadScript`, but the
 * same blob to the browser.
 */
const serveScript = () => scriptAt(`${address}#`);

function openPage(): HTMLElement {
  document.body.innerHTML = '<div id="room"><button>设置</button></div>';
  Object.assign(window, { taps: [] });
  return document.querySelector('button')!;
}

const taps = () => (window as unknown as { taps: string[] }).taps;

test('a tap that comes before the script is made once, when the script is there', async () => {
  serveScript();
  const button = openPage();
  const load = lateRoom('room', '#room');
  button.click();
  await vi.waitFor(() => expect(taps()).toEqual(['room']));
  await load();
  button.click();
  expect(taps()).toEqual(['room', 'room']);
});

test('who taps twice means it once', async () => {
  serveScript();
  const button = openPage();
  const load = lateRoom('twice', '#room');
  button.click();
  button.click();
  await load();
  await vi.waitFor(() => expect(taps()).toEqual(['room']));
});

test('a room of members comes once a guest has become one', async () => {
  serveScript();
  openPage();
  onTestFinished(() => void vi.unstubAllGlobals());
  const hasCome = (room: string) => document.querySelector(`script[src$="#${room}.js"]`) !== null;
  void lateRoom('of-members', '#room', { ofMembers: true });
  void lateRoom('of-all', '#room');
  // The members' room was asked for first, so when this one is there, it is the guest's status
  // that holds the other back.
  await vi.waitFor(() => expect(hasCome('of-all')).toBe(true), 10_000);
  expect(hasCome('of-members')).toBe(false);
  vi.stubGlobal('LumoraNativeApp', { currentUser: () => ({ logged_in: true, id: 1 }) });
  emitPageEvent('lmr-account-changed', { from: 0, to: 1 });
  await vi.waitFor(() => expect(hasCome('of-members')).toBe(true), 10_000);
});

// `userEvent` makes a trusted click, which counts as the user going on. `click()` makes an
// untrusted one, like a room's repeated tap, and leaves the waiting tap valid.
test.each([
  ['is dropped when the user has gone on', () => userEvent.click(document.querySelector('#elsewhere')!), []],
  [
    'stays when another room has made an older one again',
    () => document.getElementById('elsewhere')!.click(),
    ['room'],
  ],
])('a tap that waits %s', async (_, tapElsewhere, made) => {
  serveScript();
  const button = openPage();
  document.body.insertAdjacentHTML('beforeend', '<button id="elsewhere">首页</button>');
  let arrive = () => {};
  const name = `gone-on-${made.length}`;
  // A pending promise under the room's address makes `loadScript` wait for `arrive` and add no
  // script element. The map itself exists since earlier tests loaded rooms.
  window.__lmrScripts!.set(`${address}#${name}.js`, new Promise(resolve => (arrive = resolve)));
  const load = lateRoom(name, '#room');
  button.click();
  await tapElsewhere();
  // No script runs here, so the test binds the handler itself, before the tap is made again.
  button.onclick = () => taps().push('room');
  arrive();
  await load();
  // Lets the promise chain behind the kept tap finish; otherwise an empty list would prove
  // nothing.
  await new Promise(resolve => setTimeout(resolve));
  expect(taps()).toEqual(made);
});

test('who has gone on to another room that is late means only that one', async () => {
  serveScript();
  const button = openPage();
  document.body.append(document.createElement('nav'));
  // Both rooms draw on one shared `taps`, so the tap on `nav` outdates the one that waits for
  // `left`.
  lateRoom('other', 'nav');
  const load = lateRoom('left', '#room');
  button.click();
  document.querySelector('nav')!.click();
  await load();
  expect(taps()).toEqual([]);
});

test('the script comes by itself', async () => {
  serveScript();
  const button = openPage();
  lateRoom('self', '#room');
  await vi.waitFor(() => {
    button.click();
    expect(taps()).toContain('room');
  });
});

test('a failure is told to whoever has tapped, and the next tap asks again', async () => {
  scriptAt('blob:nothing#');
  const button = openPage();
  const told = vi.fn();
  onPageEvent('lmr-toast', told);
  lateRoom('missing', '#room');
  button.click();
  await vi.waitFor(() => expect(told).toHaveBeenCalled());
  // The base is read at each load, and the click listener goes only after a success, so the next
  // tap tries the new address.
  serveScript();
  button.click();
  await vi.waitFor(() => expect(taps()).toEqual(['room']));
});

test('a script that did not come by itself comes when the network is back', async () => {
  scriptAt('blob:nothing#');
  const button = openPage();
  // Error events of elements don't bubble, so the window hears them only while capturing.
  const failed = new Promise(resolve => addEventListener('error', resolve, { capture: true, once: true }));
  lateRoom('offline');
  await failed;
  serveScript();
  // The room starts to listen for `online` only after the error has been handled, so the event is
  // sent again at each try. Without `pages` the click itself loads nothing.
  await vi.waitFor(() => {
    dispatchEvent(new Event('online'));
    button.click();
    expect(taps()).toContain('room');
  });
});
