/*
 * Runs judgeWebPlayer on a small page and compares what it logs with the expected records, none
 * for a sound player. Each case hides at most one element and sets the panel's class. The stubbed
 * log gathers name and reason in `seen`, which is emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { judgeWebPlayer } from './web-player';

const seen: string[] = [];

beforeEach(() => {
  seen.length = 0;
  vi.stubGlobal('LumoraCrashLog', {
    accept: (name: string, { reason }: { reason: string }) => seen.push(`${name} ${reason}`),
  });
  document.body.innerHTML = `<section id="panel-player">
    <div class="full-player-shell"><div id="full-vinyl-stage"></div></div></section>`;
});
afterEach(() => {
  vi.unstubAllGlobals();
  document.body.replaceChildren();
});

test.each([
  ['a sound player', '', '', []],
  ['a player without its record', 'full-vinyl-stage', '', ['native-ui.vinyl stage-blocked']],
  ['long words instead of the record', 'full-vinyl-stage', 'is-long-lyrics', []],
  ['a closed player', 'panel-player', '', []],
])('in a browser: %s', (_, hidden, look, records) => {
  if (hidden) document.getElementById(hidden)!.hidden = true;
  document.getElementById('panel-player')!.className = look;
  judgeWebPlayer();
  expect(seen).toEqual(records);
});
