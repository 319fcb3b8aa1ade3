/*
 * Checks that a list keeps its scroll place while the player covers it. Each test starts with a
 * fresh hold and a profile panel 100 px high around 2000 px of content, so a place of 400 is
 * within reach. The tests move the panel by hand to play the part of a page that loses its place.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { html, paint } from '../../kernel/html';
import { createScrollHold, type ScrollHold } from './scroll-hold';

let hold: ScrollHold;
const panel = () => document.getElementById('panel-profile')!;
const tab = () => document.querySelector<HTMLElement>('.bottom-nav-item')!;

beforeEach(() => {
  paint(
    document.body,
    html`
      <button class="bottom-nav-item is-active" data-tab="profile"></button>
      <div id="panel-profile" style="height: 100px; overflow: auto"><p style="height: 2000px"></p></div>`,
  );
  document.body.className = '';
  hold = createScrollHold();
});

test('the list below the player is back in its place before the page is painted', () => {
  panel().scrollTop = 400;
  hold.stash();
  panel().scrollTop = 0;
  // The first expect runs inside the release and proves the write before it; the last one proves
  // the write after it.
  hold.settlePin(() => {
    expect(panel().scrollTop).toBe(400);
    panel().scrollTop = 0;
  });
  expect(panel().scrollTop).toBe(400);
});

test('a place that the page loses after the player has closed is found once more, and then forgotten', async () => {
  panel().scrollTop = 400;
  hold.stash();
  hold.restore();
  panel().scrollTop = 0;
  await vi.waitFor(() => expect(panel().scrollTop).toBe(400));
  // The hold is now empty, so neither pin nor restore may move the list away from 50.
  panel().scrollTop = 50;
  expect(hold.pin()).toBe(false);
  hold.restore();
  expect(panel().scrollTop).toBe(50);
});

test('the home tab keeps its own places', () => {
  panel().scrollTop = 400;
  document.body.classList.add('lmr-tab-home');
  hold.stash();
  expect(hold.pin()).toBe(false);
  tab().remove();
});
